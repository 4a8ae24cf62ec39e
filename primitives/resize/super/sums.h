// What the supersampling kernels share: adding rows to the row of sums, adding along it, and storing a mean.
#pragma once

#include "primitives/core/numbers.h"
#include "primitives/core/simd.h"
#include "primitives/resize/super/kernels.h"

namespace vantrel {
namespace {

// What whole rows of an element type are added up in.
template <class Element>
using ColumnSum = std::conditional_t<std::is_floating_point_v<Element>, float,
                                     std::conditional_t<std::is_signed_v<Element>, int32_t, uint32_t>>;

// Only three-channel pixels have a stride that isn't known beforehand.
template <int Channels>
ptrdiff_t strideOf(const ResizeSuperJob& job) {
  return Channels == 3 ? job.pixelStride : Channels;
}

// The covered row `position`, counted from the first, or the image's edge row in its place.
template <class Element>
const Element* coveredRow(const ResizeSuperJob& job, int32_t position) {
  return rowAt(static_cast<const Element*>(job.src), job.srcStep, clamp(position - job.topCount, 0, job.srcRows - 1));
}

template <class Element, class Sum>
void addRow(const Element* row, Sum* __restrict sums, ptrdiff_t count) {
  for (ptrdiff_t i = 0; i < count; ++i) sums[i] += Sum(load<Element>(row + i));
}

// One number per channel.
template <class Number, int Channels>
struct PixelSum {
  Number of[Channels];

  template <class Sum>
  void add(const Sum* pixel) {
    for (int c = 0; c < Channels; ++c) of[c] += pixel[c];
  }
  PixelSum operator+(const PixelSum& other) const {
    PixelSum sum = *this;
    sum.add(other.of);
    return sum;
  }
};

// Four floats are one vector.
template <>
struct PixelSum<float, 4> {
  __m128 of;

  void add(const float* pixel) { of += _mm_loadu_ps(pixel); }
  PixelSum operator+(const PixelSum& other) const { return {of + other.of}; }
};

// The order in which floats are added along a row, which decides the last bit and differs by build. Whole groups of
// `group` values are dealt out to `lanes` partial sums. These are folded in halves down to four, which are added as
// (0 + 1) + (2 + 3), or `crossed` as (0 + 2) + (1 + 3). The values left over follow one by one.
struct SumOrder {
  int lanes, group;
  bool crossed = false;
};

constexpr SumOrder orderByBuild(SumOrder sse2, SumOrder ssse3, SumOrder sse41, SumOrder avx) {
  return kRules == Rules::Sse2 ? sse2 : kRules == Rules::Ssse3 ? ssse3 : kRules == Rules::Sse41 ? sse41 : avx;
}

template <int Lanes, bool Crossed, class Value>
Value foldLanes(Value* lane) {
  if constexpr (Lanes > 4) {
    for (int i = 0; i < Lanes / 2; ++i) lane[i] = lane[i] + lane[i + Lanes / 2];
    return foldLanes<Lanes / 2, Crossed>(lane);
  } else if constexpr (Lanes == 4) {
    return Crossed ? (lane[0] + lane[2]) + (lane[1] + lane[3]) : (lane[0] + lane[1]) + (lane[2] + lane[3]);
  } else {
    return lane[0] + lane[1];
  }
}

// `sum` plus a run of pixels, one by one.
template <class Value, class Sum>
Value addInTurn(Value sum, const Sum* run, ptrdiff_t stride, int32_t count) {
  for (ptrdiff_t i = 0; i < count; ++i) sum.add(run + i * stride);
  return sum;
}

// The same in the given order. `sum` opens the first lane.
template <SumOrder Order, class Value>
Value addInLanes(Value sum, const float* run, ptrdiff_t stride, int32_t count) {
  if (count >= Order.group) {
    Value lane[Order.lanes] = {sum};
    for (; count >= Order.group; count -= Order.group, run += Order.group * stride) {
      for (int i = 0; i < Order.group; ++i) lane[i % Order.lanes].add(run + i * stride);
    }
    sum = foldLanes<Order.lanes, Order.crossed>(lane);
  }
  return addInTurn(sum, run, stride, count);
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
