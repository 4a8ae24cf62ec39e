// The arithmetic of the effects that change a pixel's tone, for four pixels at a time.
#pragma once

#include <cstdlib>

#include "primitives/core/numbers.h"
#include "primitives/core/simd.h"

namespace vantrel {
namespace {

// (blue + green + red) / 3 of each pixel, rounded down, in both 16-bit halves of its word.
inline __m128i colorMeans(__m128i pixels) {
  const __m128i blueAndRed = _mm_madd_epi16(pixels & fourPixels(0x00FF00FF), _mm_set1_epi16(1));
  const __m128i green = _mm_srli_epi16(pixels, 8) & fourPixels(0xFF);
  const __m128i means = _mm_mulhi_epu16(_mm_add_epi16(blueAndRed, green), _mm_set1_epi16(65536 / 3 + 1));
  return means | _mm_slli_epi32(means, 16);
}

// The same mean in all four bytes.
inline __m128i grayPixels(__m128i pixels) { return _mm_mullo_epi16(colorMeans(pixels), _mm_set1_epi16(0x0101)); }

// Four pixels as signed 16-bit lanes, for values that may leave 0 to 255 for a while.
struct WidePixels {
  __m128i low, high;
};

inline WidePixels widen(__m128i pixels) { return {widenLow(pixels), widenHigh(pixels)}; }
inline __m128i narrow(WidePixels pixels) { return _mm_packus_epi16(pixels.low, pixels.high); }

// x' = scale(x) + m - scale(m) for a pixel of mean m, where scale(v) = ((255 + 2 level) v) >> 8.
class SaturationRule {
 public:
  explicit SaturationRule(int32_t level) : twiceFactor(_mm_set1_epi16(2 * (255 + 2 * level))) {}

  WidePixels operator()(__m128i pixels) const {
    const __m128i means = colorMeans(pixels), offsets = _mm_sub_epi16(means, scale(means));
    return {_mm_add_epi16(scale(widenLow(pixels)), _mm_unpacklo_epi32(offsets, offsets)),
            _mm_add_epi16(scale(widenHigh(pixels)), _mm_unpackhi_epi32(offsets, offsets))};
  }

 private:
  __m128i scale(__m128i values) const { return _mm_mulhi_epi16(_mm_slli_epi16(values, 7), twiceFactor); }

  __m128i twiceFactor;
};

// x' = x + 2 contrast (x - 127) / 255, the quotient truncated toward zero, for any x from 0 up. It is computed as
// 127 + slope (x - 127) / 255, whose product needs no more than 16 bits until the result is far beyond a byte.
class ContrastRule {
 public:
  explicit ContrastRule(int32_t contrast) {
    const int32_t signedSlope = 255 + 2 * contrast;  // odd, so never 0
    slope = _mm_set1_epi16(std::abs(signedSlope));
    inverted = _mm_set1_epi16(signedSlope < 0 ? -1 : 0);
    largestDistance = _mm_set1_epi16(minOf(65000 / std::abs(signedSlope), INT16_MAX));
    rounding =
        _mm_set1_epi16(contrast < 0 && signedSlope > 0 ? 254 : 0);  // a truncated pull leaves the distance longer
  }

  WidePixels operator()(WidePixels pixels) const { return {apply(pixels.low), apply(pixels.high)}; }

 private:
  static __m128i negateWhere(__m128i mask, __m128i values) { return _mm_sub_epi16(values ^ mask, mask); }
  static __m128i divideBy255(__m128i values) {
    return _mm_srli_epi16(_mm_mulhi_epu16(values, _mm_set1_epi16(int16_t(0x8081))), 7);
  }

  __m128i apply(__m128i values) const {
    const __m128i middle = _mm_set1_epi16(127), offsets = _mm_sub_epi16(values, middle),
                  below = _mm_srai_epi16(offsets, 15);
    const __m128i distances = _mm_min_epi16(negateWhere(below, offsets), largestDistance);
    const __m128i scaled = divideBy255(_mm_add_epi16(_mm_mullo_epi16(distances, slope), rounding));
    return _mm_add_epi16(middle, negateWhere(below ^ inverted, scaled));
  }

  __m128i slope, inverted, largestDistance, rounding;
};

// Gives each of a run of pixels one gray byte as its colour.
inline void storeGrayAsColor(const uint8_t* gray, uint8_t* pixels, ptrdiff_t count) {
  ptrdiff_t i = 0;
  for (; i + 8 <= count; i += 8) {
    const __m128i bytes = load8(gray + i), pairs = _mm_unpacklo_epi8(bytes, bytes);
    uint8_t* to = pixels + 4 * i;
    store16(to, keepFourth(_mm_unpacklo_epi16(pairs, pairs), load16(to)));
    store16(to + 16, keepFourth(_mm_unpackhi_epi16(pairs, pairs), load16(to + 16)));
  }
  for (; i < count; ++i) memset(pixels + 4 * i, gray[i], 3);
}

}  // namespace
}  // namespace vantrel
