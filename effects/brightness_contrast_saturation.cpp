// The BrightnessAndContrastAndSaturation effect.
#include "effects/brightness_contrast_saturation.h"

#include "effects/brightness.h"
#include "effects/tone.h"

namespace vantrel {

// Clamps where Brightness refuses: 250 becomes 200. This also keeps the brightness within the -255
// to 255 that ShiftBrightness can take.
int32_t BrightnessAndContrastAndSaturation::SetEffectArgs(const int32_t* args) {
  brightness = clamp(args[0], -200, 200);
  contrast = clamp(args[1], -200, 200);
  saturation = clamp(args[2], -200, 200);
  return 0;
}

int32_t BrightnessAndContrastAndSaturation::GetEffectArgs(int32_t* args) {
  args[0] = brightness;
  args[1] = contrast;
  args[2] = saturation;
  return 0;
}

void BrightnessAndContrastAndSaturation::ProcessFrame(Frame frame) {
  const bool saturates = saturation != 0;
  // Both rules are built once per frame and held by the lambda, not rebuilt for each group of
  // pixels.
  const auto adjust = [saturates, saturate = SaturationRule(saturation),
                       stretch = ContrastRule(contrast)](__m128i pixels) {
    // The contrast works on saturated values that are not below 0 but may still be above 255.
    const WidePixels values = saturates ? saturate(widen(pixels)) : widen(pixels);
    const __m128i zero = _mm_setzero_si128();
    return narrow(stretch({_mm_max_epi16(values.blueAndRed, zero), _mm_max_epi16(values.greenAndFourth, zero)}));
  };
  frame.forEachRun([&](Frame run) {
    // The brightness is written back as saturated bytes before adjust reads them, so the order
    // matters. Going run by run lets the second step find its pixels still in the cache.
    ShiftBrightness(run, brightness);
    if (saturates || contrast != 0) mapPixels(run.pixels, run.width, adjust);
  });
}

}  // namespace vantrel
