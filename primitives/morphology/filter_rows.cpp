// The horizontal pass of the maximum and minimum filters. A window is named by its first pixel, its start.
#include "primitives/morphology/parts.h"

namespace vantrel {
namespace {

// Wider windows are joined from windows of this width.
constexpr int32_t kWidestSlide = 15;

// The extremes of the four windows of Width pixels that start at `first` and its next three pixels.
template <class Op, int Width>
__m128i fourWindows(const uint8_t* first) {
  __m128i extreme = load16(first);
  for (int i = 1; i < Width; ++i) extreme = Op::of(extreme, load16(first + 4 * i));
  return extreme;
}

// Writes the windows from start 0 on, four at a time, as far as the row allows, and returns their number. A window is
// some quads of pixels and a rest of 1 to 4. Each step moves on by one quad, so only one is new: four loads serve any
// width.
template <class Op, int Width>
ptrdiff_t slideInVectors(const uint8_t* src, ptrdiff_t width, uint8_t* dst) {
  constexpr int kQuads = (Width - 1) / 4, kRest = Width - 4 * kQuads;
  constexpr int kPixelsRead = kQuads ? 4 * kQuads + 7 : Width + 3;
  if (width < kPixelsRead) return 0;

  __m128i quads[kQuads + 1];
  for (int i = 0; i < kQuads; ++i) quads[i] = fourWindows<Op, 4>(src + 16 * i);
  const ptrdiff_t count = roundUp(width - kPixelsRead + 1, 4);
#pragma GCC unroll 4
  for (ptrdiff_t start = 0; start < count; start += 4) {
    const uint8_t* rest = src + 4 * start + 16 * kQuads;
    __m128i extreme = fourWindows<Op, kRest>(rest);
    if constexpr (kQuads > 0) quads[kQuads] = fourWindows<Op, 4>(rest);
    for (int i = 0; i < kQuads; ++i) {
      extreme = Op::of(extreme, quads[i]);
      quads[i] = quads[i + 1];
    }
    store16(dst + 4 * start, extreme);
  }
  return count;
}

using Slide = ptrdiff_t(const uint8_t* src, ptrdiff_t width, uint8_t* dst);

template <class Op>
constexpr Slide* kSlides[kWidestSlide] = {slideInVectors<Op, 1>,  slideInVectors<Op, 2>,  slideInVectors<Op, 3>,
                                          slideInVectors<Op, 4>,  slideInVectors<Op, 5>,  slideInVectors<Op, 6>,
                                          slideInVectors<Op, 7>,  slideInVectors<Op, 8>,  slideInVectors<Op, 9>,
                                          slideInVectors<Op, 10>, slideInVectors<Op, 11>, slideInVectors<Op, 12>,
                                          slideInVectors<Op, 13>, slideInVectors<Op, 14>, slideInVectors<Op, 15>};

// Writes the windows of the starts 0 … count - 1, cut at the row's end. `count` includes all that are not cut.
template <class Op>
void slide(const uint8_t* src, ptrdiff_t width, int32_t maskW, uint8_t* dst, ptrdiff_t count) {
  for (ptrdiff_t start = kSlides<Op>[maskW - 1](src, width, dst); start < count; ++start) {
    __m128i extreme = load4(src + 4 * start);
    for (ptrdiff_t x = start + 1; x < minOf(start + maskW, width); ++x) extreme = Op::of(extreme, load4(src + 4 * x));
    store4(dst + 4 * start, extreme);
  }
}

// Writes the windows of all starts. Two windows that touch or overlap make a wider one: each pass doubles the width.
template <class Op>
void slideAndDouble(const uint8_t* src, ptrdiff_t width, int32_t maskW, uint8_t* dst) {
  slide<Op>(src, width, kWidestSlide, dst, width);
  for (ptrdiff_t covered = kWidestSlide; covered < minOf<ptrdiff_t>(maskW, width); covered *= 2) {
    const ptrdiff_t shift = minOf(covered, maskW - covered);
    combineRows<Op>(dst, width - shift, dst, dst + 4 * shift);
  }
}

// Writes `count` windows that are cut at the row's beginning: the first ends with pixel `last`, each next one later.
template <class Op>
void growFromLeft(const uint8_t* src, ptrdiff_t width, ptrdiff_t last, uint8_t* dst, ptrdiff_t count) {
  __m128i extreme = neutralPixels<Op>();
  for (ptrdiff_t x = 0, next = 0; x < count; ++x) {
    for (; next < minOf(last + x + 1, width); ++next) extreme = Op::of(extreme, load4(src + 4 * next));
    store4(dst + 4 * x, extreme);
  }
}

template <class Op>
[[gnu::noinline]] void filterRow(const uint8_t* src, uint8_t* dst, int32_t width, int32_t maskW, int32_t anchorX) {
  const ptrdiff_t cut = minOf(anchorX, width);  // the outputs before the one of start 0
  if (maskW <= kWidestSlide) {
    slide<Op>(src, width, maskW, dst + 4 * cut, width - cut);
  } else {
    slideAndDouble<Op>(src, width, maskW, dst);
    memmove(dst + 4 * cut, dst, 4 * (width - cut));
  }
  growFromLeft<Op>(src, width, maskW - 1 - anchorX, dst, cut);
}

}  // namespace

// filterRow finds the best loop for a width by itself, so it is behind all names.
#define DEFINE_KERNEL(Op, side)                                                                                    \
  void IN_BUILD(MaxMinRow##Op##side##_8u_C4)(const uint8_t* srcRow, uint8_t* dstRow, int32_t width, int32_t maskW, \
                                             int32_t anchorX) {                                                    \
    filterRow<Op>(srcRow, dstRow, width, maskW, anchorX);                                                          \
  }
#define DEFINE_KERNELS(side) DEFINE_KERNEL(Max, side) DEFINE_KERNEL(Min, side)
FOR_EACH_MAX_MIN_WIDTH(DEFINE_KERNELS)

}  // namespace vantrel
