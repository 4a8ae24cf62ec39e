// What all row kernels share: the walk of the source point over the spans. Their pixel arithmetic is the remap's.
#pragma once

#include "primitives/remap/window.h"
#include "primitives/warp/kernels.h"

namespace vantrel {
namespace {

// What a row kernel is given. Row 0 of `dst` is firstRow.
template <class Element>
struct WarpJob {
  SampleSource<Element> src;
  PixelView<Element> dst;
  int32_t firstRow, lastRow;
  const WarpRowSpan* spans;
  AffineCoeffs inverse;
  float* scratch;
};

// Defines the kernel Warp<mode>_<type>_<layout> as a call of warp<mode>(job, ...).
#define DEFINE_WARP_KERNEL(mode, type, layout, ...)                                                               \
  void IN_BUILD(Warp##mode##_##type##_##layout)(WARP_KERNEL_PARAMS) {                                             \
    const PixelShape shape = kShapeOf<layout>;                                                                    \
    const WarpJob<Element_##type> job = {                                                                         \
        {{src, srcStep, shape}, xMax, yMax}, {dst, dstStep, shape}, firstRow, lastRow, spans, *inverse, scratch}; \
    warp##mode(job __VA_OPT__(, ) __VA_ARGS__);                                                                   \
  }

// What is left of a span: pixels `column` to `last` of a row of the job's `dst`. The source point (x, y) advances by
// additions and is never computed anew from the position; their rounding is part of the result.
struct Walk {
  ptrdiff_t row, column, last;
  double x, y, dx, dy;

  ptrdiff_t remaining() const { return last - column + 1; }
  void advance() {
    ++column;
    x += dx;
    y += dy;
  }
};

// Calls visit(walk) for each span that is not empty.
template <class Element, class Visit>
void forEachSpan(const WarpJob<Element>& job, Visit visit) {
  const AffineCoeffs m = job.inverse;
  double rowX = m.c01 * job.firstRow + m.c02, rowY = m.c11 * job.firstRow + m.c12;
  for (ptrdiff_t row = 0; row <= ptrdiff_t(job.lastRow) - job.firstRow; ++row) {
    const auto [first, last] = job.spans[row];
    if (first <= last) visit(Walk{row, first, last, m.c00 * first + rowX, m.c10 * first + rowY, m.c00, m.c10});
    rowX += m.c01;
    rowY += m.c11;
  }
}

// Calls sample(src, x, y, dstPixel) for the walk's next pixels, at most `count`, and moves it past them.
template <class Element, class Sample>
void samplePixels(const WarpJob<Element>& job, Walk& walk, ptrdiff_t count, Sample sample) {
  for (count = minOf(count, walk.remaining()); count > 0; --count, walk.advance()) {
    sample(job.src, walk.x, walk.y, job.dst.at(walk.column, walk.row));
  }
}

template <class Element, class Sample>
void sampleAllPixels(const WarpJob<Element>& job, Sample sample) {
  forEachSpan(job, [&](Walk walk) { samplePixels(job, walk, walk.remaining(), sample); });
}

}  // namespace
}  // namespace vantrel
