// The arithmetic that the resize's stages share: strides, whole pixels, two ways to store a sum, and filters.
#pragma once

#include <cstddef>

#include "primitives/core/modes.h"
#include "primitives/core/numbers.h"

namespace vantrel {
namespace {

// Only three-channel pixels have a stride that isn't known beforehand.
template <int Channels>
constexpr ptrdiff_t strideOf(int32_t stride) {
  return Channels == 3 ? stride : Channels;
}

// The pixels that lie wholly between two mapped edges. An edge within 1e-10 of a pixel's border counts as on it.
inline double wholePixelsBegin(double edge) { return __builtin_ceil(edge - 1e-10); }
inline double wholePixelsEnd(double edge) { return __builtin_floor(edge + 1e-10); }

// Both stores round halves away from zero with a little more than a half, so that a sum just short of one still
// counts. They saturate, keep floats as they are, and disagree on five values per sign only, such as 1.49999988.

// Adds 0.5000001 in double precision.
template <class Element>
constexpr Element roundInDouble(double value) {
  if constexpr (std::is_floating_point_v<Element>) return Element(value);
  return saturate<Element>(std::is_unsigned_v<Element> || value > 0 ? value + 0.5000001 : (value - 1e-7) - 0.5);
}

// Adds 0.50000012 in single precision.
template <class Element>
constexpr Element roundInFloat(float value) {
  constexpr float kHalf = 0.50000012f;
  if constexpr (std::is_floating_point_v<Element>) return Element(value);
  return saturate<Element>(value + (std::is_signed_v<Element> && value < 0 ? -kHalf : kHalf));
}

// How far a mode's filter reaches from a position, in pixels: half its taps. 0 for a mode without a filter.
constexpr int32_t filterRadius(int32_t mode) {
  if (mode >= InterpolationCubic && mode <= InterpolationCubicBC) return 2;
  return mode == InterpolationLinear ? 1 : mode == InterpolationLanczos3 ? 3 : 0;
}

// The weight of a tap at the distance t >= 0 in one of the four cubic modes: one cubic below 1, another below 2.
constexpr double cubicWeight(int32_t mode, double t) {
  if (t >= 2) return 0;
  switch (mode) {
    case InterpolationCubic: return t < 1 ? (0.5 * t * t - t - 0.5) * t + 1 : (-1.0 / 6 * t * t + t - 11.0 / 6) * t + 1;
    case InterpolationBSpline:
      return t < 1 ? (0.5 * t * t - t) * t + 2.0 / 3 : (-1.0 / 6 * t * t + t) * t + (4.0 / 3 - t - t);
    case InterpolationCatmullRom: return t < 1 ? (1.5 * t - 2.5) * t * t + 1 : ((-0.5 * t + 2.5) * t - 4) * t + 2;
    default: return t < 1 ? (0.95 * t - 1.7) * t * t + 5.0 / 6 : ((-23.0 / 60 * t + 2) * t - 3.4) * t + 28.0 / 15;
  }
}

}  // namespace
}  // namespace vantrel
