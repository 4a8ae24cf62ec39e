// What the family's sources share: the two operations, and folds of vectors and rows with them. For per-build sources.
#pragma once

#include "primitives/core/memory.h"
#include "primitives/core/numbers.h"
#include "primitives/core/simd.h"
#include "primitives/morphology/kernels.h"

// Some functions exist for SSE2 and SSSE3 only; the later builds use the SSE2 ones.
#define IS_BASE_BUILD (BUILD_IS(Sse2) || BUILD_IS(Ssse3))
#if IS_BASE_BUILD
#define IN_BASE_BUILD(name) IN_BUILD(name)
#else
#define IN_BASE_BUILD(name) name##_Sse2
#endif

namespace vantrel {
namespace {

// The operations, byte by byte. kNeutral never wins; masked() gives it for a cell whose table entry leaves it out.
struct Max {
  static constexpr uint8_t kNeutral = 0;
  static __m128i of(__m128i a, __m128i b) { return _mm_max_epu8(a, b); }
  static __m128i masked(__m128i pixels, __m128i entry) { return pixels & entry; }
};

struct Min {
  static constexpr uint8_t kNeutral = 255;
  static __m128i of(__m128i a, __m128i b) { return _mm_min_epu8(a, b); }
  static __m128i masked(__m128i pixels, __m128i entry) { return pixels | entry; }
};

template <class Op>
__m128i neutralPixels() {
  return _mm_set1_epi8(char(Op::kNeutral));
}

template <class Op, class... Vector>
__m128i extremeOf(__m128i first, Vector... others) {
  ((first = Op::of(first, others)), ...);
  return first;
}

// dst = the extreme of the rows. Each is dst itself, starts behind it, or lies elsewhere.
template <class Op, class... Byte>
void combineRows(uint8_t* dst, ptrdiff_t width, const Byte*... rows) {
  const auto combine = [](__m128i /*old*/, auto... pixels) { return extremeOf<Op>(pixels...); };
  mapPixels(dst, width, combine, rows...);
}

// The step of rows in work memory.
inline ptrdiff_t bufferStep(int32_t width) { return roundUp(4 * ptrdiff_t(width), kBlockAlignment); }

inline bool rowsFitSteps(int32_t width, int32_t srcStep, int32_t dstStep) {
  return 4 * int64_t(width) <= minOf(srcStep, dstStep);
}

inline bool isInside(int32_t anchor, int32_t side) { return anchor >= 0 && anchor < side; }

// A mask's side has an entry of its own in a kernel table if the image is at least twice as long that way.
template <class Kernel, int32_t Entries>
Kernel* kernelFor(Kernel* const (&table)[Entries], int32_t side, int32_t length) {
  return table[side < Entries && 2 * side <= length ? side : 0];
}

inline int32_t pixelBytesOf(int32_t dataType, int32_t channels) {
  return dataType == MorphData32f ? 4 * channels : channels;
}

}  // namespace
}  // namespace vantrel
