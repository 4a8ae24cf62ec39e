// Small arithmetic, and the ways a number becomes an element. All of it is defined for every input, NaN included.
#pragma once

#include <emmintrin.h>

#include <cstdint>
#include <limits>
#include <type_traits>

namespace vantrel {
namespace {

template <class T>
constexpr T minOf(T a, T b) {
  return b < a ? b : a;
}

template <class T>
constexpr T maxOf(T a, T b) {
  return a < b ? b : a;
}

template <class T>
constexpr T clamp(T value, std::type_identity_t<T> low, std::type_identity_t<T> high) {
  return minOf(maxOf(value, low), high);
}

template <class T>
constexpr T roundUp(T value, std::type_identity_t<T> multiple) {
  return (value + multiple - 1) / multiple * multiple;
}

// How many of `count` items fill whole groups, and so where the rest starts: never before item 0.
template <int Size, class T>
constexpr T inWholeGroups(T count) {
  static_assert((Size & (Size - 1)) == 0);
  return count > 0 ? count & -Size : 0;
}

constexpr bool fitsInt32(int64_t value) { return value >= INT32_MIN && value <= INT32_MAX; }

// Linear interpolation of bytes has integer weights, with this as their 1.
constexpr int kWeightBits = 14;
constexpr int32_t kWeightOne = 1 << kWeightBits;

// The processor's own conversions. NaN and what lies outside int32_t give INT32_MIN.
inline int32_t truncateToInt(float value) { return _mm_cvttss_si32(_mm_set_ss(value)); }
inline int32_t truncateToInt(double value) { return _mm_cvttsd_si32(_mm_set_sd(value)); }
inline int32_t nearestInt(float value) { return _mm_cvtss_si32(_mm_set_ss(value)); }
inline int32_t nearestInt(double value) { return _mm_cvtsd_si32(_mm_set_sd(value)); }

// Limits a number to the range of an 8- or 16-bit element, keeping its type. NaN becomes 0.
template <class Element, class Number>
constexpr Number limitTo(Number value) {
  static_assert(sizeof(Element) <= 2 && std::is_signed_v<Number>);
  constexpr Number kLow = std::numeric_limits<Element>::min(), kHigh = std::numeric_limits<Element>::max();
  if constexpr (kLow < 0) value = value == value ? value : 0;
  value = value > kLow ? value : kLow;
  return value < kHigh ? value : kHigh;
}

// The conversions below saturate when Element is an integer, and store the value as it is when Element is a float.

// Integers as they are; floats toward zero.
template <class Element, class Number>
constexpr Element saturate(Number value) {
  if constexpr (std::is_floating_point_v<Element>) {
    return Element(value);
  } else {
    return Element(limitTo<Element>(value));
  }
}

template <class Element, class Real>
constexpr Element towardZero(Real value) {
  return saturate<Element>(value);
}

// By the thread's rounding mode: to nearest with ties to even, unless the host has changed it. Loops over it vectorise.
template <class Element, class Real>
Element nearestEven(Real value) {
  if constexpr (std::is_floating_point_v<Element>) {
    return Element(value);
  } else {
    const Real limited = limitTo<Element>(value);
#if __has_builtin(__builtin_irintf)
    return Element(std::is_same_v<Real, float> ? __builtin_irintf(limited) : __builtin_irint(limited));
#else
    return Element(nearestInt(limited));
#endif
  }
}

// Adds a half, in the value's own precision, and truncates.
template <class Element, class Real>
constexpr Element halfUp(Real value) {
  return saturate<Element>(std::is_floating_point_v<Element> ? value : value + Real(0.5));
}

// The same with the half taking the value's sign: 2.5 gives 3, -2.5 gives -3.
template <class Element, class Real>
constexpr Element halfAway(Real value) {
  return saturate<Element>(std::is_floating_point_v<Element> ? value : value + Real(value < 0 ? -0.5 : 0.5));
}

}  // namespace
}  // namespace vantrel
