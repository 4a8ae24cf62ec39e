// Brightness: adds one signed value to every colour byte.
#pragma once

#include "effects/effect.h"

namespace vantrel {

// Adds -255 to 255 to the colour bytes of a run of pixels, saturating.
void ShiftBrightness(Frame run, int32_t amount);

class Brightness final : public Effect<Brightness> {
 public:
  static constexpr const char* kLogName = "Brightness";

  // Refuses a value beyond -255 to 255.
  int32_t SetEffectArgs(const int32_t* args) override;
  int32_t GetEffectArgs(int32_t* args) override { return Effect_GetFirstArg(brightness, args); }
  void ProcessFrame(Frame frame);

 private:
  int32_t brightness = -50;
};

}  // namespace vantrel
