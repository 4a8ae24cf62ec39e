// The Old Film effect.
#include "effects/old_film.h"

#include "effects/tone.h"

namespace vantrel {

void OldFilm::ProcessFrame(Frame frame) {
  constexpr uint32_t kRedLift = 35 << 16, kGreenLift = 15 << 8, kBlueCut = 20;
  mapPixels(frame.pixels, frame.pixelCount(), [](__m128i pixels) {
    const __m128i lifted = _mm_adds_epu8(grayPixels(pixels), fourPixels(kRedLift | kGreenLift));
    return _mm_subs_epu8(lifted, fourPixels(kBlueCut));
  });
}

}  // namespace vantrel
