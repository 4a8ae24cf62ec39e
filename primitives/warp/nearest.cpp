// The warp's nearest-neighbour kernels.
#include "primitives/warp/walk.h"

namespace vantrel {
namespace {

template <class Element>
int32_t nearestIndex(double position) {
  if constexpr (!std::is_same_v<Element, double>) {
    return truncateToInt(position);  // the walk carries the half
  } else if constexpr (kRules == Rules::Sse2) {
    return truncateToInt(position + 0.5);
  } else {
    return nearestInt(position);  // the later builds send a tie of 64f to the even pixel
  }
}

template <class Element, class L>
void warpNearest(const WarpJob job) {
  const WarpImages<Element, L> images(job);
  forEachSpan(job, [&](Walk walk) {
    if constexpr (!std::is_same_v<Element, double>) {
      walk.x += 0.5;
      walk.y += 0.5;
    }
    for (; walk.remaining() > 0; walk.advance()) {
      const int32_t i = clamp(nearestIndex<Element>(walk.x), 0, job.xMax);
      const int32_t j = clamp(nearestIndex<Element>(walk.y), 0, job.yMax);
      for (int c = 0; c < images.kChannels; ++c) images.write(c, walk, images.read(c, i, j));
    }
  });
}

}  // namespace

FOR_EACH_WARP_FORMAT(DEFINE_WARP_KERNEL, Nearest)

}  // namespace vantrel
