// The Canny detector's last stage: a flood from the strong pixels through the candidates. A pixel becomes an edge as it
// is pushed, so none is pushed twice. Call a candidate that isn't an edge yet open.
#include "primitives/core/pixels.h"
#include "primitives/edges/canny_kernels.h"

namespace vantrel {
namespace {

struct Images {
  const uint8_t* map;
  int32_t width;
  uint8_t* dst;
  int32_t dstStep;

  const uint8_t* mapAt(ptrdiff_t x, ptrdiff_t y) const { return rowAt(map, ptrdiff_t(width) + 2, y + 1) + x + 1; }
  uint8_t* dstAt(ptrdiff_t x, ptrdiff_t y) const { return rowAt(dst, dstStep, y) + x; }
};

// Both functions look at the 3 x 3 pixels from (left, top) on, and set bit 8 i + j if (left + i, top + j) is open.

// Anywhere: the map's border keeps it from reading outside the image.
uint32_t openPixels(const Images& images, ptrdiff_t left, ptrdiff_t top) {
  uint32_t open = 0;
  for (int j = 0; j < 3; ++j) {
    for (int i = 0; i < 3; ++i) {
      const bool isCandidate = *images.mapAt(left + i, top + j) & kCannyCandidate;
      if (isCandidate && !*images.dstAt(left + i, top + j)) open |= 1 << (8 * i + j);
    }
  }
  return open;
}

// Where four columns from `left` on are inside the image: a word per row, and no branch that noise could upset.
uint32_t openPixelsInside(const Images& images, ptrdiff_t left, ptrdiff_t top) {
  uint32_t open = 0;
  for (int j = 0; j < 3; ++j) {
    const uint32_t candidates = load<uint32_t>(images.mapAt(left, top + j)) & (kCannyCandidate * 0x010101);
    // A row without candidates may lie outside the image; the middle row stands in for it.
    const ptrdiff_t y = top + 1 + (j - 1) * (candidates != 0);
    open |= (candidates & ~load<uint32_t>(images.dstAt(left, y))) >> (7 - j);
  }
  return open;
}

template <class Coordinate>
void spreadEdges(const Images images, Coordinate* stack, ptrdiff_t count) {
  while (count > 0) {
    const ptrdiff_t left = ptrdiff_t(stack[--count]) - 1;
    const ptrdiff_t top = ptrdiff_t(stack[--count]) - 1;
    const bool isInside = left >= 0 && left + 4 <= images.width;
    uint32_t open = isInside ? openPixelsInside(images, left, top) : openPixels(images, left, top);
    for (; open; open &= open - 1) {
      const int bit = __builtin_ctz(open);
      const ptrdiff_t x = left + bit / 8, y = top + bit % 8;
      *images.dstAt(x, y) = kCannyEdge;
      stack[count++] = Coordinate(y);
      stack[count++] = Coordinate(x);
    }
  }
}

}  // namespace

void CannyHysteresis16_Sse2(const uint8_t* map, uint16_t* stack, int32_t count, int32_t width, uint8_t* dst,
                            int32_t dstStep) {
  spreadEdges({map, width, dst, dstStep}, stack, count);
}

void CannyHysteresis32_Sse2(const uint8_t* map, uint32_t* stack, int32_t count, int32_t width, uint8_t* dst,
                            int32_t dstStep) {
  spreadEdges({map, width, dst, dstStep}, stack, count);
}

}  // namespace vantrel
