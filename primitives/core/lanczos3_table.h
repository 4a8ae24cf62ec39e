// The Lanczos-3 kernel, sinc(x) sinc(x / 3), which remap and resize compute or look up.
#pragma once

#include "primitives/core/numbers.h"

namespace vantrel {

// The kernel at x = i / 100. From entry 300 on it is 0, so that interpolation may read past a distance of 3.
extern const float kLanczos3Table[304];

namespace {

constexpr double kPi = 3.141592653589793;

// sinc(x) is this at the angle pi x.
inline double sineOverAngle(double angle) { return angle == 0 ? 1 : __builtin_sin(angle) / angle; }

// The kernel at a distance, linear between the two nearest entries of such a table.
inline float lookUpLanczos3(const float* table, float distance) {
  const float hundredths = minOf(3.0f, __builtin_fabsf(distance)) * 100;
  const int32_t entry = int32_t(hundredths);
  return (hundredths - entry) * (table[entry + 1] - table[entry]) + table[entry];
}

}  // namespace
}  // namespace vantrel
