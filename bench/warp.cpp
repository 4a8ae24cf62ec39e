// The rotation of a frame into its bounding box, as the Rotate effect asks for it. The time includes clearing the box.
#include "primitives/warp/warp.h"

#include <vector>

#include "bench/copies.h"

namespace {

using namespace vantrel;

void addRotation(int angle, double goal) {
  AddBenchmark("RotateImage " + std::to_string(angle), [=](benchmark::State& state) {
    std::vector<uint8_t> turned;
    MeasureInCopies(state, goal, [&](Picture& frame) {
      const ImageRect region = {0, 0, frame.width, frame.height};
      RotateBound bound;
      GetRotateBound(region, bound, angle, 0, 0);
      const ImageRect box = {0, 0, int32_t(bound[1][0] - bound[0][0]), int32_t(bound[1][1] - bound[0][1])};
      turned.assign(size_t(4) * box.width * box.height, 0);
      RotateImage(frame.pixels.data(), {frame.width, frame.height}, 4 * frame.width, region, turned.data(),
                  4 * box.width, box, angle, -bound[0][0], -bound[0][1],
                  InterpolationLinear | InterpolationFlagSmoothEdge);
    });
  });
}

[[maybe_unused]] const bool kAdded = [] {
  addRotation(60, 22);
  addRotation(90, 6);
  addRotation(180, 4);
  addRotation(270, 6);
  return true;
}();

}  // namespace
