// The Gamma effect. Its steps are taken on a ramp of 256 pixels, which gives a table for one pass over the frame.
#include "effects/gamma.h"

#include <cstdlib>

#include "primitives/point/point.h"

namespace vantrel {

void Gamma::ProcessFrame(Frame frame) {
  if (steps == 0) return;
  uint8_t ramp[4 * 256] = {}, table[256];
  for (int i = 0; i < 256; ++i) ramp[4 * i] = i;
  const auto& takeStep = steps > 0 ? GammaForward : GammaInverse;
  for (int32_t i = 0; i < std::abs(steps); ++i) takeStep(ramp, sizeof ramp, 256, 1);
  for (int i = 0; i < 256; ++i) table[i] = ramp[4 * i];
  LookUpColorBytes(table, frame.pixels, frame.pixelCount());
}

}  // namespace vantrel
