// What all row kernels share: the walk of the source point over the spans, and access to the channels of any layout.
#pragma once

#include "primitives/core/numbers.h"
#include "primitives/warp/kernels.h"

namespace vantrel {
namespace {

// The arguments of a WarpRowKernel.
struct WarpJob {
  const void* src;
  void* dst;
  int32_t srcStep, dstStep, firstRow, lastRow;
  const WarpRowSpan* spans;
  AffineCoeffs inverse;
  int32_t xMax, yMax;
  float* scratch;
};

// Defines the kernel Warp<mode>_<type>_<layout> by the template warp<mode><Element, Layout>(job).
#define DEFINE_WARP_KERNEL(mode, type, layout)                                                  \
  void IN_BUILD(Warp##mode##_##type##_##layout)(WARP_KERNEL_PARAMS) {                           \
    warp##mode<Element_##type, layout>(                                                         \
        {src, dst, srcStep, dstStep, firstRow, lastRow, spans, *inverse, xMax, yMax, scratch}); \
  }

// What is left of a span: destination pixels `column` to `last` of `row`, which is counted from the job's first row.
// The source point (x, y) of the first of them advances by additions and is never computed anew from the position;
// their rounding is part of the result.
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
template <class Visit>
void forEachSpan(const WarpJob& job, Visit visit) {
  const AffineCoeffs m = job.inverse;
  double rowX = m.c01 * job.firstRow + m.c02, rowY = m.c11 * job.firstRow + m.c12;
  for (ptrdiff_t row = 0; row <= ptrdiff_t(job.lastRow) - job.firstRow; ++row) {
    const auto [first, last] = job.spans[row];
    if (first <= last) visit(Walk{row, first, last, m.c00 * first + rowX, m.c10 * first + rowY, m.c00, m.c10});
    rowX += m.c01;
    rowY += m.c11;
  }
}

// Calls visit(walk) with the walk at each pixel of the spans.
template <class Visit>
void forEachPixel(const WarpJob& job, Visit visit) {
  forEachSpan(job, [&](Walk walk) {
    for (; walk.remaining() > 0; walk.advance()) visit(walk);
  });
}

// A job's two images by channel: the written elements of an interleaved pixel, or the planes.
template <class Element, class L>
class WarpImages {
 public:
  static constexpr int kChannels = L::kChannels * L::kPlanes;

  explicit WarpImages(const WarpJob& job) : srcStep(job.srcStep), dstStep(job.dstStep) {
    for (int k = 0; k < L::kPlanes; ++k) {
      src[k] = static_cast<const char*>(L::kPlanar ? static_cast<const void* const*>(job.src)[k] : job.src);
      dst[k] = static_cast<char*>(L::kPlanar ? static_cast<void* const*>(job.dst)[k] : job.dst);
    }
  }

  Element read(int channel, ptrdiff_t i, ptrdiff_t j) const { return load<Element>(at(src, srcStep, channel, i, j)); }
  void write(int channel, const Walk& pixel, Element value) const {
    store(at(dst, dstStep, channel, pixel.column, pixel.row), value);
  }

 private:
  template <class Byte>
  static Byte* at(Byte* const* planes, ptrdiff_t step, int channel, ptrdiff_t column, ptrdiff_t row) {
    const ptrdiff_t element = column * L::kStride + (L::kPlanar ? 0 : channel);
    return rowAt(planes[L::kPlanar ? channel : 0], step, row) + element * ptrdiff_t(sizeof(Element));
  }

  const char* src[L::kPlanes];
  char* dst[L::kPlanes];
  ptrdiff_t srcStep, dstStep;
};

// Added before truncating, so that a point a hair below a whole number counts as on it.
constexpr double kIndexNudge = 1e-7;

}  // namespace
}  // namespace vantrel
