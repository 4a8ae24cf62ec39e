// The Film Color effect.
#include "effects/film_color.h"

#include "primitives/core/simd.h"

namespace vantrel {

void CFilmColor::ProcessFrame(Frame frame) {
  mapPixels(frame.pixels, frame.pixelCount(), [](__m128i pixels) { return pixels ^ fourPixels(kColorBytes); });
}

}  // namespace vantrel
