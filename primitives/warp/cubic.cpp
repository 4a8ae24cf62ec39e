// The warp's cubic (Lagrange) kernels.
#include "primitives/remap/cubic.h"

#include "primitives/warp/walk.h"

namespace vantrel {
namespace {

// 8u, 16u and 32f: each span becomes a row of two coordinate maps, for the remap's row kernel of the same format.
template <class Element>
[[gnu::noinline]] void warpCubic(const WarpJob<Element>& job, RemapRowKernel* remapRow) {
  const auto& src = job.src.pixels;
  const int32_t maxX = job.src.maxX, maxY = job.src.maxY;
  forEachSpan(job, [&](Walk walk) {
    const PixelView<Element> first = job.dst.at(walk.column, walk.row);
    Element* planes[4] = {};
    for (int32_t k = 0; k < first.shape.channels; ++k) planes[k] = first.address(k);
    void* const dstRow = first.shape.planar ? static_cast<void*>(planes) : planes[0];

    const int32_t count = int32_t(walk.remaining());
    float *xRow = job.scratch, *yRow = xRow + count;
    for (int32_t i = 0; i < count; ++i, walk.advance()) {
      xRow[i] = float(walk.x);
      yRow[i] = float(walk.y);
    }
    remapRow(src.origin, int32_t(src.step), dstRow, xRow, yRow, count, -1, -1, maxX + 1, maxY + 1, maxX, maxY);
  });
}

// The SSE2 build nudges a coordinate before it places the window; the later ones skip a point more than a pixel
// outside the source.
void sampleDoubles(const SampleSource<double>& src, double x, double y, PixelView<double> dst) {
  if (!kSse2Rules && !(x >= -1 && x <= src.maxX + 1.0 && y >= -1 && y <= src.maxY + 1.0)) return;
  const auto position = [](double coord, int32_t max) {
    return cubicPosition(coord, kSse2Rules ? nudgedPosition<double>(coord).base : truncateToInt(coord), max);
  };
  constexpr auto weigh = kSse2Rules ? weighCubicInDouble<double, double> : weighCubicInLanes<double, double>;
  const TapPosition<double> column = position(x, src.maxX), row = position(y, src.maxY);
  weigh(windowAround<4>(src, column.base, row.base), column.fraction, row.fraction, dst);
}

[[gnu::noinline]] void warpCubic(const WarpJob<double>& job) { sampleAllPixels(job, sampleDoubles); }

}  // namespace

#define DEFINE_BY_REMAP(type, layout) DEFINE_WARP_KERNEL(Cubic, type, layout, IN_BUILD(RemapCubicRow_##type##_##layout))
FOR_EACH_LAYOUT(DEFINE_BY_REMAP, 8u)
FOR_EACH_LAYOUT(DEFINE_BY_REMAP, 16u)
FOR_EACH_LAYOUT(DEFINE_BY_REMAP, 32f)
FOR_EACH_LAYOUT(DEFINE_WARP_KERNEL, Cubic, 64f)

}  // namespace vantrel
