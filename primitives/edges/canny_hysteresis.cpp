// The Canny detector's last stage: a flood from the strong pixels through the candidates. A pixel becomes an edge as it
// is pushed, so none is pushed twice. On noise no branch on a pixel can be predicted, so the flood avoids them: it
// takes the stack a batch at a time, and its lists always write their next entry but count it only if it is wanted.
#include "primitives/core/numbers.h"
#include "primitives/core/pixels.h"
#include "primitives/edges/canny_kernels.h"

namespace vantrel {
namespace {

// The 3 x 3 pixels around an edge. Bit 8 i + j of `open` says that (left + i, top + j) is a candidate but no edge yet.
struct Surroundings {
  int32_t left, top;
  uint32_t open;
};

template <class Coordinate>
class Flood {
 public:
  Flood(const uint8_t* map, Coordinate* stack, int32_t count, int32_t width, uint8_t* dst, int32_t dstStep)
      : width(width),
        mapStep(ptrdiff_t(width) + 2),
        dstStep(dstStep),
        map(map + mapStep + 1),
        dst(dst),
        stackBegin(stack),
        stackEnd(stack + count) {}

  void run() {
    Surroundings pending[8 * kBatch + 1];  // an entry for each open neighbour in turn, and one that isn't counted
    while (stackEnd > stackBegin) takeOpenPixels(pending, popBatch(pending));
  }

 private:
  static constexpr ptrdiff_t kBatch = 128;

  // Pops a batch of edges, lists those that have open neighbours, and returns the end of the list.
  Surroundings* popBatch(Surroundings* end) {
    const Coordinate* batchBegin = stackEnd - minOf(stackEnd - stackBegin, 2 * kBatch);
    for (; stackEnd > batchBegin; stackEnd -= 2) {
      const ptrdiff_t top = ptrdiff_t(stackEnd[-2]) - 1, left = ptrdiff_t(stackEnd[-1]) - 1;
      const bool isInside = left >= 0 && left + 4 <= width && top >= 0 && top + 3 <= knownRows;
      const uint32_t open = __builtin_expect(isInside, true) ? openInside(left, top) : openAnywhere(left, top);
      *end = {int32_t(left), int32_t(top), open};
      end += open != 0;
    }
    return end;
  }

  // A word per row, so three rows of four pixels must be inside the image.
  uint32_t openInside(ptrdiff_t left, ptrdiff_t top) const {
    const uint8_t *marks = rowAt(map, mapStep, top) + left, *edges = rowAt(dst, dstStep, top) + left;
    uint32_t open = 0;
    for (int j = 0; j < 3; ++j, marks += mapStep, edges += dstStep) {
      open |= (load<uint32_t>(marks) & ~load<uint32_t>(edges) & (kCannyCandidate * 0x010101)) >> (7 - j);
    }
    return open;
  }

  // The map's border keeps it from reading outside the image.
  uint32_t openAnywhere(ptrdiff_t left, ptrdiff_t top) {
    knownRows = maxOf(knownRows, top + 2);
    uint32_t open = 0;
#pragma GCC unroll 1  // rare, and unrolled it would crowd the common case out of the registers
    for (int n = 0; n < 9; ++n) {
      const ptrdiff_t i = n % 3, j = n / 3;
      const bool isCandidate = rowAt(map, mapStep, top + j)[left + i] & kCannyCandidate;
      if (isCandidate && !rowAt(dst, dstStep, top + j)[left + i]) open |= 1 << (8 * i + j);
    }
    return open;
  }

  // Makes an edge of one open neighbour of each entry, unless another entry has just done so, and lists the entry again
  // if it has more. The stack has room for a push that isn't counted: at least one pixel has left it for good.
  void takeOpenPixels(const Surroundings* entry, Surroundings* end) {
    for (; entry < end; ++entry) {
      const auto [left, top, open] = *entry;
      const uint32_t bit = __builtin_ctz(open), others = open & (open - 1);
      const int32_t x = left + bit / 8, y = top + bit % 8;
      uint8_t& pixel = rowAt(dst, dstStep, y)[x];
      stackEnd[0] = Coordinate(y);
      stackEnd[1] = Coordinate(x);
      stackEnd += 2 * (pixel == 0);
      pixel = kCannyEdge;
      *end = {left, top, others};
      end += others != 0;
    }
  }

  const ptrdiff_t width, mapStep, dstStep;
  const uint8_t* const map;  // at the image's first pixel
  uint8_t* const dst;
  Coordinate *const stackBegin, *stackEnd;
  ptrdiff_t knownRows = 0;  // the height isn't given, but the image reaches down to the lowest edge seen
};

}  // namespace

void CannyHysteresis16_Sse2(const uint8_t* map, uint16_t* stack, int32_t count, int32_t width, uint8_t* dst,
                            int32_t dstStep) {
  Flood(map, stack, count, width, dst, dstStep).run();
}

void CannyHysteresis32_Sse2(const uint8_t* map, uint32_t* stack, int32_t count, int32_t width, uint8_t* dst,
                            int32_t dstStep) {
  Flood(map, stack, count, width, dst, dstStep).run();
}

}  // namespace vantrel
