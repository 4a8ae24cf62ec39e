// The three stages of the Canny detector: magnitudes, suppression of all but their peaks, and hysteresis. None checks
// anything. A threshold is passed as four equal values; the float kernels serve float derivatives.
#pragma once

#include "primitives/core/build.h"

namespace vantrel {

constexpr uint8_t kCannyCandidate = 0x80;  // in the candidate map
constexpr uint8_t kCannyEdge = 255;        // in the output

// |dx| + |dy|, at most 65535, or 0 unless that is above `low`; in groups of eight that start at or before `last`.
using CannyMagnitudeRow16s = void(const int16_t* dx, const int16_t* dy, int32_t* magnitudes, const int32_t* low,
                                  int32_t last);
PER_BUILD(CannyMagnitudeRow16s, CannyMagnitudeRow_16s);

// |dx| + |dy|, or 0 if that is below `low`.
using CannyMagnitudeRow32f = void(const float* dx, const float* dy, float* magnitudes, const float* low, int32_t width);
PER_BUILD(CannyMagnitudeRow32f, CannyMagnitudeRow_32f);

// Suppression of row y. Peaks become candidates in `map`; those above `high` also become edges in `dst` and are pushed
// on the stack as (y, x), where *count counts coordinates. A group of four without a magnitude is left alone.
//
// The integer kernels take width - 4 as `extent` and do whole groups of four; the float kernels take the width and do
// all of it. Rows of magnitudes have a 0 at either end and lie width + 2 entries apart in a ring. That is layout A;
// where the ring wraps, the row above (layout B) or below (layout C) is passed as `wrapped`.
template <class Derivative, class Magnitude, class Coordinate>
using CannyNonMaxRow = void(const Derivative* dx, const Derivative* dy, const Magnitude* magnitudes, uint8_t* map,
                            Coordinate* stack, int32_t* count, const Magnitude* high, uint8_t* dst, int32_t extent,
                            int32_t y);
template <class Derivative, class Magnitude, class Coordinate>
using CannyNonMaxRowWrapped = void(const Derivative* dx, const Derivative* dy, const Magnitude* magnitudes,
                                   const Magnitude* wrapped, uint8_t* map, Coordinate* stack, int32_t* count,
                                   const Magnitude* high, uint8_t* dst, int32_t extent, int32_t y);

// X(name without its layout, Derivative, Magnitude, Coordinate)
#define FOR_EACH_CANNY_NON_MAX_ROW(X)              \
  X(CannyNonMaxRow16, int16_t, int32_t, uint16_t)  \
  X(CannyNonMaxRow32, int16_t, int32_t, uint32_t)  \
  X(CannyNonMaxRowFloat16, float, float, uint16_t) \
  X(CannyNonMaxRowFloat32, float, float, uint32_t)
#define DECLARE_LAYOUTS(name, ...)                          \
  using name##InRing = CannyNonMaxRow<__VA_ARGS__>;         \
  using name##Wrapped = CannyNonMaxRowWrapped<__VA_ARGS__>; \
  PER_BUILD(name##InRing, name##A);                         \
  PER_BUILD(name##Wrapped, name##B);                        \
  PER_BUILD(name##Wrapped, name##C);
FOR_EACH_CANNY_NON_MAX_ROW(DECLARE_LAYOUTS)
#undef DECLARE_LAYOUTS

// What the suppression kernels sort gradients by.
struct alignas(16) CannyConstants {
  float tan22[4], tan67[4];  // of 22.5 and 67.5 degrees
  uint32_t allButSign[4];
};
extern const CannyConstants kCannyConstants_Sse2, kCannyConstants_Ssse3, kCannyConstants_Sse41, kCannyConstants_Avx;

// Spreads the edges on the stack to all candidates that they touch, directly or through others. The map has a border of
// one zero byte all round, and the stack has room for every pixel. All builds share these two.
template <class Coordinate>
using CannyHysteresis = void(const uint8_t* map, Coordinate* stack, int32_t count, int32_t width, uint8_t* dst,
                             int32_t dstStep);
CannyHysteresis<uint16_t> CannyHysteresis16_Sse2;
CannyHysteresis<uint32_t> CannyHysteresis32_Sse2;

namespace {

// Whether the stack of an image holds 32-bit coordinates instead of 16-bit ones.
constexpr bool needsWideCoordinates(int32_t width, int32_t height) { return width >= 65533 || height >= 65533; }

}  // namespace
}  // namespace vantrel
