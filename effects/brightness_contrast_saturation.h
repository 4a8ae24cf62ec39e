// Three adjustments in one pass: brightness, then saturation, then contrast.
#pragma once

#include "effects/effect.h"

namespace vantrel {

class BrightnessAndContrastAndSaturation final : public Effect<BrightnessAndContrastAndSaturation> {
 public:
  static constexpr const char* kLogName = "BrightnessAndContrastAndSaturation";

  int32_t SetEffectArgs(const int32_t* args) override;
  int32_t GetEffectArgs(int32_t* args) override;
  void ProcessFrame(Frame frame);

 private:
  int32_t brightness = 0, contrast = 0, saturation = 0;
};

}  // namespace vantrel
