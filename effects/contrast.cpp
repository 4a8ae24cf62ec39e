// The Contrast effect.
#include "effects/contrast.h"

#include "effects/tone.h"

namespace vantrel {

void Contrast::ProcessFrame(Frame frame) {
  // Zero leaves the frame untouched. Otherwise one rule, built here, serves all pixels.
  if (contrast == 0) return;
  const ContrastRule rule(contrast);
  mapPixels(frame.pixels, frame.pixelCount(), [=](__m128i pixels) { return narrow(rule(widen(pixels))); });
}

}  // namespace vantrel
