// Bilinear blending of eight four-byte pixels at once. It gives the bytes of mixBytes in linear.cpp.
#pragma once

#include "primitives/core/simd.h"

namespace vantrel {
namespace {

constexpr int kWeightBits = 14, kWeightOne = 1 << kWeightBits;
constexpr ptrdiff_t kGroupPixels = 8;

// The upper left one of each pixel's four samples, as an offset in pixels.
using GroupPlaces = ptrdiff_t[kGroupPixels];

// The weights of the right and of the lower samples, doubled, in 16-bit lanes. They stay below one: the full weight
// here blends to the same byte as the weight 0 at the next pixel.
struct GroupWeights {
  __m128i x, y;
};

// The left and right samples of a group in one source row. Each vector has two channels of all eight pixels.
struct Samples {
  __m128i left[2], right[2];
};

inline Samples gather(const uint8_t* row, const GroupPlaces& places) {
  const auto two = [&](int k) {
    return _mm_unpacklo_epi16(load8(row + 4 * places[k]), load8(row + 4 * places[k + 1]));
  };
  const __m128i a = two(0), b = two(2), c = two(4), d = two(6);
  const __m128i leftAB = _mm_unpacklo_epi32(a, b), rightAB = _mm_unpackhi_epi32(a, b);
  const __m128i leftCD = _mm_unpacklo_epi32(c, d), rightCD = _mm_unpackhi_epi32(c, d);
  return {{_mm_unpacklo_epi64(leftAB, leftCD), _mm_unpackhi_epi64(leftAB, leftCD)},
          {_mm_unpacklo_epi64(rightAB, rightCD), _mm_unpackhi_epi64(rightAB, rightCD)}};
}

// (a (16384 - w) + b w) >> 8 is 64 a + ((b - a) w >> 8).
template <int Channel>
__m128i blendAlongRow(const Samples& samples, __m128i doubledWeights) {
  const auto bytes = [](__m128i pairs) {
    return Channel % 2 ? _mm_srli_epi16(pairs, 8) : pairs & _mm_set1_epi16(0xFF);
  };
  const __m128i a = bytes(samples.left[Channel / 2]), b = bytes(samples.right[Channel / 2]);
  return _mm_add_epi16(_mm_slli_epi16(a, 6), _mm_mulhi_epi16(_mm_slli_epi16(_mm_sub_epi16(b, a), 7), doubledWeights));
}

// (top (16384 - w) + bottom w + 2^19) >> 20 is (top + ((bottom - top) w >> 14) + 32) >> 6.
template <int Channel>
__m128i blendChannel(const Samples& upper, const Samples& lower, GroupWeights weights) {
  const __m128i top = blendAlongRow<Channel>(upper, weights.x);
  const __m128i rise = _mm_sub_epi16(blendAlongRow<Channel>(lower, weights.x), top);
  const __m128i part = _mm_mulhi_epi16(_mm_add_epi16(rise, rise), weights.y);
  return _mm_srli_epi16(_mm_add_epi16(_mm_add_epi16(top, _mm_set1_epi16(32)), part), 6);
}

template <class L>
void blendGroup(const Samples& upper, const Samples& lower, GroupWeights weights, uint8_t* to) {
  // The first and the second half of each pixel.
  const __m128i first =
      blendChannel<0>(upper, lower, weights) | _mm_slli_epi16(blendChannel<1>(upper, lower, weights), 8);
  __m128i second = blendChannel<2>(upper, lower, weights);
  if constexpr (!L::kKeepsFourth) second |= _mm_slli_epi16(blendChannel<3>(upper, lower, weights), 8);
  const __m128i kept = fourPixels(L::kKeepsFourth ? ~kColorBytes : 0);
  store16(to, _mm_unpacklo_epi16(first, second) | (load16(to) & kept));
  store16(to + 16, _mm_unpackhi_epi16(first, second) | (load16(to + 16) & kept));
}

}  // namespace
}  // namespace vantrel
