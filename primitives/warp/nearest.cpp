// The warp's nearest-neighbour kernels.
#include "primitives/warp/walk.h"

namespace vantrel {
namespace {

// Halves round up. The half is added once per span, and the walk carries it along.
template <class Element>
[[gnu::noinline]] void warpNearest(const WarpJob<Element>& job) {
  forEachSpan(job, [&](Walk walk) {
    walk.x += 0.5;
    walk.y += 0.5;
    samplePixels(job, walk, walk.remaining(), [](const auto& src, double x, double y, auto dst) {
      copyPixel(src, truncateToInt(x), truncateToInt(y), dst);
    });
  });
}

// 64f rounds each point by itself: halves up in the SSE2 build, to even in the later ones.
[[gnu::noinline]] void warpNearest(const WarpJob<double>& job) {
  const auto nearest = [](double coord) { return kSse2Rules ? truncateToInt(coord + 0.5) : nearestInt(coord); };
  sampleAllPixels(job,
                  [=](const auto& src, double x, double y, auto dst) { copyPixel(src, nearest(x), nearest(y), dst); });
}

}  // namespace

FOR_EACH_WARP_FORMAT(DEFINE_WARP_KERNEL, Nearest)

}  // namespace vantrel
