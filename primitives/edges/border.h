// The one rule for what lies beyond the ends of a line, be it a row or a column.
#pragma once

#include <cstddef>

#include "primitives/core/modes.h"

namespace vantrel {
namespace {

constexpr int32_t kBorderRuleBits = 0x0F;

// What borderIndex() answers where the border value stands in.
constexpr ptrdiff_t kUseBorderValue = PTRDIFF_MIN;

struct LineBorder {
  int32_t rule;  // an unknown one counts as BorderConst
  bool memoryBefore = false, memoryAfter = false;
};

constexpr LineBorder borderAcross(int32_t type) {
  return {type & kBorderRuleBits, bool(type & BorderFlagLeftInMemory), bool(type & BorderFlagRightInMemory)};
}

constexpr LineBorder borderDown(int32_t type) {
  return {type & kBorderRuleBits, bool(type & BorderFlagTopInMemory), bool(type & BorderFlagBottomInMemory)};
}

// Where to read position i of a line: inside it, or beyond an end that is real memory. On a short line a mirror can
// overshoot the far end; what holds there then applies in turn.
constexpr ptrdiff_t borderIndex(ptrdiff_t i, ptrdiff_t length, LineBorder border) {
  while ((i < 0 && !border.memoryBefore) || (i >= length && !border.memoryAfter)) {
    switch (border.rule) {
      case BorderReplicate: return i < 0 ? 0 : length - 1;
      case BorderWrap: return (i % length + length) % length;
      case BorderMirror:
        if (length == 1 && !border.memoryBefore && !border.memoryAfter) return 0;
        i = i < 0 ? -i : 2 * (length - 1) - i;
        break;
      case BorderMirrorEdge: i = i < 0 ? -1 - i : 2 * length - 1 - i; break;
      default: return kUseBorderValue;
    }
  }
  return i;
}

// A row that can be read beyond its ends.
template <class Element>
struct BorderedRow {
  const Element* pixels;
  ptrdiff_t width;
  LineBorder border;
  Element borderValue;

  Element operator[](ptrdiff_t x) const {
    const ptrdiff_t index = borderIndex(x, width, border);
    return index == kUseBorderValue ? borderValue : pixels[index];
  }
};

}  // namespace
}  // namespace vantrel
