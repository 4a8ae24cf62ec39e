// The Gray effect.
#include "effects/gray.h"

#include "effects/tone.h"

namespace vantrel {

void Gray::ProcessFrame(Frame frame) {
  mapPixels(frame.pixels, frame.pixelCount(), [](__m128i pixels) { return grayPixels(pixels); });
}

}  // namespace vantrel
