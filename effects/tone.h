// The arithmetic of the effects that change a pixel's tone, for four pixels at a time.
#pragma once

#include "primitives/core/simd.h"

namespace vantrel {
namespace {

// Four pixels as pairs of signed 16-bit lanes, for values that may leave 0 to 255 for a while.
struct WidePixels {
  __m128i blueAndRed, greenAndFourth;
};

inline WidePixels widen(__m128i pixels) { return {pixels & fourPixels(0x00FF00FF), _mm_srli_epi16(pixels, 8)}; }

inline __m128i narrow(WidePixels pixels) {
  const __m128i bytes = _mm_packus_epi16(pixels.blueAndRed, pixels.greenAndFourth);
  return _mm_unpacklo_epi8(bytes, _mm_unpackhi_epi64(bytes, bytes));
}

// (blue + green + red) / 3 of each pixel, rounded down, in its first lane; the second is 0.
inline __m128i colorMeans(WidePixels pixels) {
  const __m128i sums = _mm_add_epi16(_mm_madd_epi16(pixels.blueAndRed, _mm_set1_epi16(1)), pixels.greenAndFourth);
  return _mm_mulhi_epu16(sums, fourPixels(65536 / 3 + 1));
}

// Each pixel's first lane in both of its lanes. The second must be 0.
inline __m128i inBothLanes(__m128i values) { return values | _mm_slli_epi32(values, 16); }

// Every colour byte becomes the mean of the three.
inline __m128i grayPixels(__m128i pixels) {
  const __m128i colors = _mm_mullo_epi16(inBothLanes(colorMeans(widen(pixels))), fourPixels(0x010101));
  return colors | onlyFourth(pixels);
}

// x' = scale(x) + m - scale(m) for each colour of a pixel of mean m, where scale(v) = ((255 + 2 level) v) >> 8.
class SaturationRule {
 public:
  explicit SaturationRule(int32_t level)
      : twiceFactor(_mm_set1_epi16(2 * (255 + 2 * level))),
        twiceFactorForGreen(_mm_unpacklo_epi16(twiceFactor, _mm_set1_epi16(2 * 256))) {}

  WidePixels operator()(WidePixels pixels) const {
    const __m128i means = colorMeans(pixels), offsets = _mm_sub_epi16(means, scale(means, twiceFactor));
    return {_mm_add_epi16(scale(pixels.blueAndRed, twiceFactor), inBothLanes(offsets)),
            _mm_add_epi16(scale(pixels.greenAndFourth, twiceFactorForGreen), offsets)};
  }

 private:
  static __m128i scale(__m128i values, __m128i twiceFactors) {
    return _mm_mulhi_epi16(_mm_slli_epi16(values, 7), twiceFactors);
  }

  __m128i twiceFactor, twiceFactorForGreen;
};

// x' = x + 2 contrast (x - 127) / 255 for each colour, the quotient truncated toward zero. The ratio is a millionth too
// large: enough that no whole quotient falls short in single precision, too little to lift any other to the next.
class ContrastRule {
 public:
  explicit ContrastRule(int32_t contrast) : ratio(2 * contrast / 255.0 * 1.000001) {}

  WidePixels operator()(WidePixels pixels) const {
    const __m128i middle = _mm_set1_epi16(127), firstLanes = fourPixels(0xFFFF);
    const __m128i blueAndRed = _mm_sub_epi16(pixels.blueAndRed, middle);
    const __m128i greenAndFourth = _mm_sub_epi16(pixels.greenAndFourth, middle);
    const __m128i blue = quotients(_mm_slli_epi32(blueAndRed, 16)), red = quotients(blueAndRed & ~firstLanes);
    const __m128i green = quotients(_mm_slli_epi32(greenAndFourth, 16));
    return {_mm_add_epi16(pixels.blueAndRed, (blue & firstLanes) | _mm_slli_epi32(red, 16)),
            _mm_add_epi16(pixels.greenAndFourth, green & firstLanes)};
  }

 private:
  // From x - 127 in the upper half of each 32-bit word.
  __m128i quotients(__m128i distances) const { return _mm_cvttps_epi32(_mm_cvtepi32_ps(distances) * (ratio / 65536)); }

  float ratio;
};

}  // namespace
}  // namespace vantrel
