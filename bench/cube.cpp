// The cube at several angles: a new object shows only the first moments of its turn.
#include "effects/cube.h"

#include "bench/copies.h"

namespace {

constexpr uint32_t kMillisecondsPerTurn = 18850;
uint32_t gNow;

[[maybe_unused]] const bool kAdded = [] {
  for (const uint32_t degrees : {20, 45, 80}) {
    AddBenchmark("Cube at " + std::to_string(degrees) + " degrees", [degrees](benchmark::State& state) {
      vantrel::CCube cube([] { return gNow; });
      gNow = 0;
      MeasureInCopies(state, 60, [&](Picture& frame) {
        cube.Proc(frame.pixels.data(), frame.width, frame.height);
        gNow = degrees * kMillisecondsPerTurn / 360;
      });
    });
  }
  return true;
}();

}  // namespace
