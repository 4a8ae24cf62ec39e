// The Rand effect.
#include "effects/rand.h"

#include <atomic>

#include "platform/clock.h"
#include "primitives/point/point.h"

namespace vantrel {
namespace {

// One chain of seeds for all objects, started from the clock. Frames on two threads at once may share their noise.
constexpr int64_t kNoSeed = -1;
constinit std::atomic<int64_t> gRandSeed = kNoSeed;

}  // namespace

int32_t CRand::SetEffectArgs(const int32_t* args) {
  noiseFlag = args[0] != 0;
  mean = saturate<uint8_t>(args[1]);
  deviation = saturate<uint8_t>(args[2]);
  return 0;
}

int32_t CRand::GetEffectArgs(int32_t* args) {
  args[0] = noiseFlag;
  args[1] = mean;
  args[2] = deviation;
  return 0;
}

void CRand::ProcessFrame(Frame frame) {
  const int64_t last = gRandSeed.load(std::memory_order_relaxed);
  uint32_t seed = last == kNoSeed ? TickCount() : uint32_t(last);
  AddNoiseGauss(frame.pixels, frame.step(), frame.width, frame.height, mean, deviation, &seed);
  gRandSeed.store(seed, std::memory_order_relaxed);
}

}  // namespace vantrel
