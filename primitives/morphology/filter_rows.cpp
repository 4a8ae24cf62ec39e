// The horizontal pass of the maximum and minimum filters. A window is named by its first pixel, its start.
#include "primitives/morphology/parts.h"

namespace vantrel {
namespace {

// Wider windows are joined from windows of this width.
constexpr int32_t kWidestSlide = 15;

// Pixels First and First + 1 of `a`, then pixels Second and Second + 1 of `b`.
template <int First, int Second>
__m128i joinPairs(__m128i a, __m128i b) {
  constexpr int kOrder = _MM_SHUFFLE(Second + 1, Second, First + 1, First);
  return _mm_castps_si128(_mm_shuffle_ps(_mm_castsi128_ps(a), _mm_castsi128_ps(b), kOrder));
}

// Of eight pixels in two vectors, the extremes of the windows of 1 to 4 pixels that start at the first four. Shuffles
// stand in for loads, which are what limits the speed of the filters.
template <class Op, int Width>
__m128i fourWindows(__m128i from0, __m128i from4) {
  const __m128i from2 = joinPairs<2, 0>(from0, from4);
  const __m128i from[4] = {from0, joinPairs<1, 1>(from0, from2), from2, joinPairs<1, 1>(from2, from4)};
  __m128i extreme = from0;
  for (int i = 1; i < Width; ++i) extreme = Op::of(extreme, from[i]);
  return extreme;
}

// Writes the windows from start 0 on, four at a time, as far as the row allows, and returns their number. A window is
// some quads of pixels and a rest of 1 to 4. Each step moves on by one quad, so one load a step serves any width.
template <class Op, int Width>
ptrdiff_t slideInVectors(const uint8_t* src, ptrdiff_t width, uint8_t* dst) {
  constexpr int kQuads = (Width - 1) / 4, kRest = Width - 4 * kQuads;
  const ptrdiff_t steps = width / 4 - kQuads - 1;
  if (steps < 1) return 0;

  const auto pixels = [src](ptrdiff_t quad) { return load16(src + 16 * quad); };
  __m128i quads[kQuads + 1], current = pixels(kQuads);
  for (int i = 0; i < kQuads; ++i) quads[i] = fourWindows<Op, 4>(pixels(i), pixels(i + 1));
#pragma GCC unroll 4
  for (ptrdiff_t step = 0; step < steps; ++step) {
    const __m128i next = pixels(step + kQuads + 1);
    __m128i extreme = fourWindows<Op, kRest>(current, next);
    quads[kQuads] = fourWindows<Op, 4>(current, next);
    for (int i = 0; i < kQuads; ++i) {
      extreme = Op::of(extreme, quads[i]);
      quads[i] = quads[i + 1];
    }
    store16(dst + 16 * step, extreme);
    current = next;
  }
  return 4 * steps;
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
