// The Saturation effect.
#include "effects/saturation.h"

#include "effects/tone.h"

namespace vantrel {

// Widens four pixels at a time to 16-bit lanes, applies one rule to them and packs them back,
// clamped to bytes.
void Saturation::ProcessFrame(Frame frame) {
  // The rule is not exact at 0: with colour bytes 255, 0 and 0 the mean is 85, and each 0 would
  // become 1.
  if (level == 0) return;
  const SaturationRule rule(level);
  mapPixels(frame.pixels, frame.pixelCount(), [=](__m128i pixels) { return narrow(rule(widen(pixels))); });
}

}  // namespace vantrel
