// The Emboss effect. A pixel reads only a later row, so it works in place; the last row and column stay as they are.
#include "effects/emboss.h"

#include "primitives/core/simd.h"

namespace vantrel {

void Emboss::ProcessFrame(Frame frame) {
  if (bias == 0) return;
  const __m128i lift = _mm_set1_epi8(char(maxOf(bias, 0))), cut = _mm_set1_epi8(char(maxOf(-bias, 0)));
  const auto emboss = [=](__m128i pixels, __m128i neighbours) {
    // Of each of the two pairs one member is 0, so saturating byte arithmetic gives the clamped sum.
    const __m128i rise = _mm_subs_epu8(pixels, neighbours), fall = _mm_subs_epu8(neighbours, pixels);
    return keepFourth(_mm_subs_epu8(_mm_adds_epu8(rise, lift), _mm_adds_epu8(fall, cut)), pixels);
  };
  for (int32_t y = 0; y < frame.height - 1; ++y) mapPixels(frame.row(y), frame.width - 1, emboss, frame.row(y + 1) + 4);
}

}  // namespace vantrel
