// Rows of weighted sums, for per-build sources. A kernel states its formula once, in terms of taps w[0], w[1], …, and
// gets it applied along a row: to sixteen elements at a time where the image is of bytes, otherwise one by one.
#pragma once

#include "primitives/core/numbers.h"
#include "primitives/core/simd.h"

namespace vantrel {
namespace {

template <class T>
constexpr bool kIsFloat = std::is_floating_point_v<T>;

// Eight signed 16-bit numbers that compute like one, wrapping.
struct EightWords {
  EightWords(__m128i lanes) : lanes(lanes) {}
  EightWords(int16_t each) : lanes(_mm_set1_epi16(each)) {}
  __m128i lanes;
};

#if __has_builtin(__builtin_ia32_paddw128) && __has_builtin(__builtin_ia32_pmullw128)
// These keep a formula as it is written. Given the usual intrinsics, this compiler regroups sums until it runs out of
// registers, and makes of a product with a constant a chain of shifts that takes twice as long.
inline EightWords operator+(EightWords a, EightWords b) {
  return __m128i(__builtin_ia32_paddw128(Shorts(a.lanes), Shorts(b.lanes)));
}
inline EightWords operator-(EightWords a, EightWords b) {
  return __m128i(__builtin_ia32_psubw128(Shorts(a.lanes), Shorts(b.lanes)));
}
inline EightWords operator*(EightWords a, EightWords b) {
  return __m128i(__builtin_ia32_pmullw128(Shorts(a.lanes), Shorts(b.lanes)));
}
#else
inline EightWords operator+(EightWords a, EightWords b) { return _mm_add_epi16(a.lanes, b.lanes); }
inline EightWords operator-(EightWords a, EightWords b) { return _mm_sub_epi16(a.lanes, b.lanes); }
inline EightWords operator*(EightWords a, EightWords b) { return _mm_mullo_epi16(a.lanes, b.lanes); }
#endif
inline EightWords operator&(EightWords a, EightWords b) { return a.lanes & b.lanes; }
inline EightWords operator>>(EightWords a, int bits) { return _mm_srai_epi16(a.lanes, bits); }

// Twice as many: what a vector of bytes becomes.
struct SixteenWords {
  SixteenWords(EightWords low, EightWords high) : low(low), high(high) {}
  SixteenWords(int16_t each) : low(each), high(each) {}
  EightWords low, high;
};

// Here regrouping is welcome: the two halves of a window's sum share taps.
inline SixteenWords operator+(SixteenWords a, SixteenWords b) {
  return {_mm_add_epi16(a.low.lanes, b.low.lanes), _mm_add_epi16(a.high.lanes, b.high.lanes)};
}
inline SixteenWords operator-(SixteenWords a, SixteenWords b) {
  return {_mm_sub_epi16(a.low.lanes, b.low.lanes), _mm_sub_epi16(a.high.lanes, b.high.lanes)};
}
inline SixteenWords operator&(SixteenWords a, SixteenWords b) { return {a.low & b.low, a.high & b.high}; }
inline SixteenWords operator>>(SixteenWords a, int bits) { return {a.low >> bits, a.high >> bits}; }
inline SixteenWords operator*(SixteenWords a, SixteenWords b) { return {a.low * b.low, a.high * b.high}; }

// From and to bytes; the way back saturates.
inline SixteenWords toWords(__m128i bytes) { return {widenLow(bytes), widenHigh(bytes)}; }
inline __m128i toBytes(SixteenWords words) { return _mm_packus_epi16(words.low.lanes, words.high.lanes); }

// The upper half of the product of two unsigned 16-bit numbers.
inline int32_t highProduct(int32_t a, int16_t b) { return a * b >> 16; }
inline EightWords highProduct(EightWords a, int16_t b) { return _mm_mulhi_epu16(a.lanes, _mm_set1_epi16(b)); }
inline SixteenWords highProduct(SixteenWords a, int16_t b) { return {highProduct(a.low, b), highProduct(a.high, b)}; }

// sum / 2^bits, rounded to nearest with ties to even.
template <class Number>
Number shiftToNearestEven(Number sum, int bits) {
  return (sum + ((1 << (bits - 1)) - 1) + ((sum >> bits) & 1)) >> bits;
}

// The order of a float sum depends on where it stands in its row. A row is made of blocks of eight elements, then
// perhaps a group of four, then up to three single elements.
enum class Place { FirstHalf, SecondHalf, LastGroup, Single };

// The two kinds of position in a row. A position reads and writes the rows that it is given at its own index.

struct OneElement {
  ptrdiff_t index, count;

  Place place() const {
    if (index < (count & -8)) return index % 8 < 4 ? Place::FirstHalf : Place::SecondHalf;
    return index < (count & -4) ? Place::LastGroup : Place::Single;
  }

  // An int32_t or a float.
  template <class T>
  auto read(const T* row) const {
    return +load<T>(row + index);
  }

  template <class L, class T, class Number>
  void write(L, T* row, Number value) const {
    if (L::kKeepsFourth && index % 4 == 3) return;
    if constexpr (sizeof(T) < 4) {
      store<T>(row + index, saturate<T>(+value));
    } else {
      store<T>(row + index, value);
    }
  }
};

struct SixteenElements {
  ptrdiff_t index;

  SixteenWords read(const uint8_t* row) const { return toWords(load16(row + index)); }
  SixteenWords read(const int16_t* row) const { return {load16(row + index), load16(row + index + 8)}; }
  SixteenWords read(const uint16_t* row) const { return read(reinterpret_cast<const int16_t*>(row)); }

  template <class L>
  void write(L, uint8_t* row, SixteenWords values) const {
    const __m128i bytes = toBytes(values);
    store16(row + index, L::kKeepsFourth ? keepFourth(bytes, load16(row + index)) : bytes);
  }
  void write(C1, int16_t* row, SixteenWords values) const {
    store16(row + index, values.low.lanes);
    store16(row + index + 8, values.high.lanes);
  }
  void write(C1, uint16_t* row, SixteenWords values) const { write(C1(), reinterpret_cast<int16_t*>(row), values); }
};

// Calls body(position) until `count` elements of an image of Ts are covered.
template <class T, class Body>
[[gnu::flatten]] void alongRow(ptrdiff_t count, Body body) {
  ptrdiff_t i = 0;
  if constexpr (std::is_same_v<T, uint8_t>) {
#pragma GCC unroll 2
    for (; i < (count & -16); i += 16) body(SixteenElements{i});
  }
  for (; i < count; ++i) body(OneElement{i, count});
}

// Calls body(index) until groups of Size cover `count`, which is at least Size. The last may overlap the one before it.
template <int Size, class Body>
[[gnu::flatten]] void coverWithGroups(ptrdiff_t count, Body body) {
  const ptrdiff_t last = count - Size;
  for (ptrdiff_t i = 0; i < last; i += Size) body(i);
  body(last);
}

// The values under a mask: tap k lies k x step bytes behind the first. Only the taps that are asked for are read.
template <class In, class Position>
struct Taps {
  const In* first;
  ptrdiff_t step;
  Position at;

  auto operator[](int k) const { return at.read(rowAt(first, step, k)); }
};

// dst[i] = formula(the taps that start at first[i]), for an image of Ts in the layout L.
template <class T, class L, class In, class Out, class Formula>
void applyTaps(const In* first, ptrdiff_t step, Out* dst, ptrdiff_t count, Formula formula) {
  alongRow<T>(count, [&](auto at) { at.write(L(), dst, formula(Taps<In, decltype(at)>{first, step, at})); });
}

}  // namespace
}  // namespace vantrel
