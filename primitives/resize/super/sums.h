// What the supersampling kernels share: adding rows to the row of sums, reading pixels from it, and storing a mean.
#pragma once

#include "primitives/core/numbers.h"
#include "primitives/core/simd.h"
#include "primitives/resize/summing.h"
#include "primitives/resize/super/kernels.h"

namespace vantrel {
namespace {

// What whole rows of an element type are added up in.
template <class Element>
using ColumnSum = std::conditional_t<std::is_floating_point_v<Element>, float,
                                     std::conditional_t<std::is_signed_v<Element>, int32_t, uint32_t>>;

// The covered row `position`, counted from the first, or the image's edge row in its place.
template <class Element>
const Element* coveredRow(const ResizeSuperJob& job, int32_t position) {
  return rowAt(static_cast<const Element*>(job.src), job.srcStep, clamp(position - job.topCount, 0, job.srcRows - 1));
}

template <int Channels, class Sum>
void clearSums(Sum* sums, int32_t width, int32_t stride) {
  forEachChannel<Channels>(width, stride, [=](ptrdiff_t i) { sums[i] = 0; });
}

template <int Channels, class Element, class Sum>
void addRow(const Element* row, Sum* __restrict sums, int32_t width, int32_t stride) {
  forEachChannel<Channels>(width, stride, [=](ptrdiff_t i) { sums[i] += Sum(load<Element>(row + i)); });
}

// One number per channel.
template <class Number, int Channels>
struct PixelSum {
  Number of[Channels];

  template <class Sum>
  static PixelSum from(const Sum* pixel) {
    PixelSum sum;
    for (int c = 0; c < Channels; ++c) sum.of[c] = pixel[c];
    return sum;
  }
  PixelSum operator+(PixelSum other) const {
    for (int c = 0; c < Channels; ++c) other.of[c] += of[c];
    return other;
  }
};

// Four floats are one vector.
template <>
struct PixelSum<float, 4> {
  __m128 of;

  static PixelSum from(const float* pixel) { return {_mm_loadu_ps(pixel)}; }
  PixelSum operator+(PixelSum other) const { return {of + other.of}; }
};

// `sum` plus the pixels begin to end - 1 of the row of sums.
template <SumOrder Order, class Value, class Sum>
Value addPixels(Value sum, const Sum* sums, ptrdiff_t stride, ptrdiff_t begin, ptrdiff_t end) {
  return addTerms<Order>(sum, begin, end, [=](ptrdiff_t x) { return Value::from(sums + x * stride); });
}

// Saturates, since the rounding of a long float sum can carry a mean past the largest element.
template <class Element, class Number, int Channels>
void storeMean(Element* pixel, const PixelSum<Number, Channels>& sum, double pixelArea) {
  for (int c = 0; c < Channels; ++c) store(pixel + c, halfAway<Element>(double(sum.of[c]) * pixelArea));
}

// The same in vectors, for the pixels that ResizeImage brings.
inline void storeMean(uint8_t* pixel, const PixelSum<float, 4>& sum, double pixelArea) {
  const auto rounded = [=](__m128 pair) { return _mm_cvttpd_epi32(_mm_cvtps_pd(pair) * pixelArea + 0.5); };
  const __m128i means = _mm_unpacklo_epi64(rounded(sum.of), rounded(_mm_movehl_ps(sum.of, sum.of)));
  const __m128i words = _mm_packs_epi32(means, means);
  store4(pixel, _mm_packus_epi16(words, words));
}

}  // namespace
}  // namespace vantrel
