// The Film Mono effect: the negative of what ColorToGray gives, without a gray image in between.
#include "effects/film_mono.h"

#include "primitives/core/simd.h"
#include "primitives/point/point.h"

namespace vantrel {
namespace {

// The sum of byte x weight >> 8 over each pixel's colour: 16 times its gray.
__m128i graySums(__m128i pixels) {
  const __m128i blueAndRed =
      _mm_mulhi_epu16(_mm_slli_epi16(pixels, 8), fourPixels(kGrayWeights[0] | kGrayWeights[2] << 16));
  const __m128i green = _mm_mulhi_epu16(pixels & fourPixels(0xFF00), fourPixels(kGrayWeights[1]));
  return _mm_madd_epi16(_mm_add_epi16(blueAndRed, green), _mm_set1_epi16(1));
}

// Eight pixels by ColorToGray's rule for whole groups: 255 - ((sum + 8) >> 4), which is (4087 - sum) >> 4.
void invertGroup(uint8_t* pixels) {
  const __m128i first = load16(pixels), second = load16(pixels + 16);
  const __m128i sums = _mm_packs_epi32(graySums(first), graySums(second));
  const __m128i once = _mm_srli_epi16(_mm_sub_epi16(_mm_set1_epi16(4087), sums), 4);
  const __m128i twice = once | _mm_slli_epi16(once, 8);
  store16(pixels, _mm_unpacklo_epi16(twice, once) | onlyFourth(first));
  store16(pixels + 16, _mm_unpackhi_epi16(twice, once) | onlyFourth(second));
}

// The columns that are left over take the primitive's finer rule.
void invertRest(uint8_t* pixels, int32_t count) {
  uint8_t gray[7];
  ColorToGray(pixels, 4 * count, gray, count, count, 1);
  for (int32_t x = 0; x < count; ++x) memset(pixels + 4 * x, 255 - gray[x], 3);
}

}  // namespace

void FilmMono::ProcessFrame(Frame frame) {
  const ptrdiff_t rest = frame.width % 8, grouped = frame.width - rest;
  for (int32_t y = 0; y < frame.height; ++y) {
    uint8_t* row = frame.row(y);
    for (ptrdiff_t x = 0; x < grouped; x += 8) invertGroup(row + 4 * x);
    if (rest) invertRest(row + 4 * grouped, rest);
  }
}

}  // namespace vantrel
