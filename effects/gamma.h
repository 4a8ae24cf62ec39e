// Gamma: brightens the midtones in steps, or darkens them for a negative number of steps.
#pragma once

#include "effects/effect.h"

namespace vantrel {

class Gamma final : public Effect<Gamma> {
 public:
  static constexpr const char* kLogName = "Gamma";

  int32_t SetEffectArgs(const int32_t* args) override { return Effect_SetArgClamp(steps, args, -10, 10); }
  int32_t GetEffectArgs(int32_t* args) override { return Effect_GetFirstArg(steps, args); }
  void ProcessFrame(Frame frame);

 private:
  int32_t steps = 2;
};

}  // namespace vantrel
