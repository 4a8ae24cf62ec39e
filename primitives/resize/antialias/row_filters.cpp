// The row filters: the horizontal pass between the bands, where a column's taps are consecutive pixels.
//
// Products and sums are rounded to the working precision one by one, so the order of the additions is part of the
// result. Pixels add their taps in turn. A single channel has an order for each tap count, written out below with p(k)
// for the product of tap k. Its columns go in groups of four or two, and those left over at the end have their own.
#include "primitives/core/simd.h"
#include "primitives/resize/antialias/kernels.h"

namespace vantrel {
namespace {

// A column's place in its call.
struct Place {
  int32_t column, count;
  bool inGroupOf(int32_t size) const { return column < count - count % size; }
  bool odd() const { return column % 2 != 0; }
};

template <class Product>
float sumOfManyFloats(Product p, int32_t taps) {
  float even = p(0) + p(8), odd = p(1) + p(9);
  for (int32_t k = 17; k < taps; k += 2) {
    even += p(k);
    odd += p(k + 1);
  }
  const float lane0 = even + (p(4) + p(12)), lane2 = (p(2) + p(10)) + (p(6) + p(14));
  const float lane1 = odd + (p(5) + p(13)), lane3 = (p(3) + p(11)) + (p(7) + p(15));
  return ((lane0 + lane2) + (lane1 + lane3)) + p(16);
}

// Tap k belongs to lane k mod 4.
template <class Element, class Product>
float sumOfFloats(Product p, int32_t taps, Place place) {
  const auto crossed = [](float lane0, float lane1, float lane2, float lane3) {
    return (lane0 + lane2) + (lane1 + lane3);
  };
  // The sums of the first two, three and four taps of the lane that begins with tap k.
  const auto two = [&](int k) { return p(k) + p(k + 4); };
  const auto three = [&](int k) { return two(k) + p(k + 8); };
  const auto threeFromLast = [&](int k) { return p(k) + two(k + 4); };
  const auto four = [&](int k) { return two(k) + two(k + 8); };
  switch (taps) {
    case 3:
      // Only the integer filters of SSSE3 treat the columns left over differently.
      if (kRules == Rules::Ssse3 && std::is_integral_v<Element> && !place.inGroupOf(4)) return (p(0) + p(2)) + p(1);
      return (p(0) + p(1)) + p(2);
    case 5:
      if (place.inGroupOf(4)) return ((p(0) + p(1)) + (p(2) + p(3))) + p(4);
      return crossed(two(0), p(1), p(2), p(3));
    case 7: return crossed(two(0), two(1), two(2), p(3));
    case 9:
      if (place.inGroupOf(2)) return ((two(0) + two(1)) + p(8)) + (two(2) + two(3));
      return crossed(threeFromLast(0), two(1), two(2), two(3));
    case 11:
      if (place.inGroupOf(2)) return (three(0) + three(1)) + (three(2) + two(3));
      return crossed(threeFromLast(0), threeFromLast(1), threeFromLast(2), two(3));
    case 13: return crossed(four(0), three(1), three(2), three(3));
    case 15: return crossed(four(0), four(1), four(2), three(3));
    case 17:
      if (std::is_same_v<Element, float>) return crossed(two(0) + three(8), four(1), four(2), four(3));
  }
  return sumOfManyFloats(p, taps);
}

template <class Product>
double sumOfManyDoubles(Product p, int32_t taps) {
  double even = p(0) + p(4), odd = p(1) + p(5);
  for (int32_t k = 9; k < taps; k += 2) {
    even += p(k);
    odd += p(k + 1);
  }
  return ((even + (p(2) + p(6))) + (odd + (p(3) + p(7)))) + p(8);
}

// Tap k belongs to lane k mod 2. In a group, an even column adds its last tap last, and an odd one its first.
template <class Product>
double sumOfDoubles(Product p, int32_t taps, Place place) {
  const auto two = [&](int k) { return p(k) + p(k + 2); };
  const auto three = [&](int k) { return two(k) + p(k + 4); };
  switch (taps) {
    case 3:
      if (!place.inGroupOf(4)) return two(0) + p(1);
      return place.odd() ? (p(1) + p(2)) + p(0) : (p(0) + p(1)) + p(2);
    case 5:
      if (!place.inGroupOf(2)) return three(0) + two(1);
      return place.odd() ? (two(1) + two(2)) + p(0) : (two(0) + two(1)) + p(4);
    case 7:
      if (!place.inGroupOf(2)) return (two(0) + two(4)) + three(1);
      return place.odd() ? (three(1) + three(2)) + p(0) : (three(0) + three(1)) + p(6);
    case 9: return ((two(0) + p(8)) + two(4)) + (two(1) + two(5));
    default: return sumOfManyDoubles(p, taps);
  }
}

template <int Channels, class Element, class Real>
void filterColumn(const Element* src, Real* dst, int32_t taps, const Real* weights, Place place) {
  if constexpr (Channels == 1) {
    const auto product = [=](int32_t k) { return load<Element>(src + k) * weights[k]; };
    if constexpr (std::is_same_v<Real, double>) {
      *dst = sumOfDoubles(product, taps, place);
    } else {
      *dst = sumOfFloats<Element>(product, taps, place);
    }
  } else if constexpr (Channels == 4 && std::is_same_v<Element, uint8_t>) {
    // In vectors, for the pixels that ResizeImage brings.
    __m128 sum = _mm_cvtepi32_ps(widenPixel(src)) * weights[0];
    for (ptrdiff_t k = 1; k < taps; ++k) sum += _mm_cvtepi32_ps(widenPixel(src + 4 * k)) * weights[k];
    _mm_storeu_ps(dst, sum);
  } else {
    Real sum[Channels];
    for (int c = 0; c < Channels; ++c) sum[c] = load<Element>(src + c) * weights[0];
    for (ptrdiff_t k = 1; k < taps; ++k) {
      for (int c = 0; c < Channels; ++c) sum[c] += load<Element>(src + k * Channels + c) * weights[k];
    }
    memcpy(dst, sum, sizeof sum);
  }
}

template <int Channels, class Element, class Real>
void filterRow(const Element* src, Real* dst, int32_t taps, int32_t count, const int32_t* index, const Real* weights,
               int32_t stride) {
  if constexpr (Channels == 3) {
    if (stride != 3) return filterRow<4>(src, dst, taps, count, index, weights, 4);
  }
  for (int32_t x = 0; x < count; ++x, index += taps, weights += taps, dst += Channels) {
    filterColumn<Channels>(src + *index, dst, taps, weights, {x, count});
  }
}

}  // namespace

#define DEFINE(type, layout)                                                                      \
  void IN_BUILD(ResizeAntialiasRowFilter_##type##_##layout)(                                      \
      const Element_##type* src, AntialiasReal<Element_##type>* dst, int32_t taps, int32_t count, \
      const int32_t* index, const AntialiasReal<Element_##type>* weights, int32_t stride) {       \
    filterRow<layout::kChannels>(src, dst, taps, count, index, weights, stride);                  \
  }
FOR_EACH_ANTIALIAS_FORMAT(DEFINE)

}  // namespace vantrel
