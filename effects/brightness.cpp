// The Brightness effect.
#include "effects/brightness.h"

#include <cstdlib>

#include "primitives/point/point.h"

namespace vantrel {

void ShiftBrightness(Frame run, int32_t amount) {
  if (amount == 0) return;
  // Relies on the range that SetEffectArgs enforces: 255 still fits a byte, while 300 would wrap
  // to 44.
  const uint8_t size = std::abs(amount), constant[] = {size, size, size};
  const auto& shift = amount > 0 ? AddConstant : SubtractConstant;
  shift(constant, run.pixels, run.step(), run.width, run.height, /*scale=*/0);
}

int32_t Brightness::SetEffectArgs(const int32_t* args) {
  // Checked before anything is stored, so a refused value leaves the earlier setting in force.
  if (args[0] < -255 || args[0] > 255) return -1;
  brightness = args[0];
  return 0;
}

void Brightness::ProcessFrame(Frame frame) {
  frame.forEachRun([&](Frame run) { ShiftBrightness(run, brightness); });
}

}  // namespace vantrel
