// Finding the source points of a run of pixels without walking to them, eight at a time.
//
// The walk's points differ from a straight line only by the rounding of its additions, its drift, which is far below
// a weight's last bit. So a point is predicted, in fixed point, as the run's first point plus an offset from a pattern
// that all runs share. Where the drift could make a weight round the other way, the prediction says that it is in
// doubt. That happens to about one group in a thousand; all others get exactly the weights of the walk.
#pragma once

#include <cmath>

#include "primitives/warp/linear_groups.h"
#include "primitives/warp/walk.h"

namespace vantrel {
namespace {

// A coordinate in fixed point: whole pixels, the 14 bits of a weight, and 16 guard bits below them.
struct Fixed {
  static constexpr int kGuardBits = 16, kFractionBits = kWeightBits + kGuardBits;
  static constexpr int64_t kWeightStep = 1 << kGuardBits, kOne = 1 << kFractionBits;

  static Fixed below(double coord) { return {int64_t(floor(coord * kOne))}; }
  ptrdiff_t whole() const { return units >> kFractionBits; }
  int16_t doubledWeight() const { return int16_t(2 * ((units >> kGuardBits) & (kWeightOne - 1))); }
  int16_t guard() const { return int16_t(units); }

  int64_t units;
};

// How far the walk of a span can get from a prediction, in the units of Fixed. Each of its additions, and each of the
// few operations of a prediction, is off by at most half a last bit of the largest coordinate.
inline double driftOf(const Walk& span) {
  const double pixels = double(span.remaining());
  const double largest = maxOf(fabs(span.x) + pixels * fabs(span.dx), fabs(span.y) + pixels * fabs(span.dy));
  return (pixels + 4) * largest * 0x1p-53 * Fixed::kOne;
}

// How far the points of one group lie from the first point of their run.
struct GroupPattern {
  struct alignas(16) Fractions {
    int16_t weights[kGroupPixels], guards[kGroupPixels];
  };

  void set(ptrdiff_t pixel, Fixed dx, Fixed dy, ptrdiff_t rowPixels) {
    x.weights[pixel] = dx.doubledWeight();
    x.guards[pixel] = dx.guard();
    y.weights[pixel] = dy.doubledWeight();
    y.guards[pixel] = dy.guard();
    whole[pixel] = dy.whole() * rowPixels + dx.whole();
  }

  Fractions x, y;
  ptrdiff_t whole[kGroupPixels];  // columns and rows, as one offset in pixels
};

// What the fractions of a group's points come to.
struct GroupPrediction {
  GroupWeights weights;
  uint16_t carries[kGroupPixels];  // to be added to the pattern's offsets: a pixel, a row, both or neither
  int32_t inDoubt;
};

// One coordinate of a run's first point.
class RunOrigin {
 public:
  // Half a step makes the weights round to nearest. Taking the drift off puts all error on one side: with the two
  // roundings down to fixed point, a prediction is too low by less than 2 drift + 2.
  RunOrigin(double coord, int32_t drift)
      : start{Fixed::below(coord).units + Fixed::kWeightStep / 2 - drift},
        weight(_mm_set1_epi16(int16_t(start.doubledWeight() + 1))),
        guard(_mm_set1_epi16(int16_t(start.guard() + INT16_MIN))) {}

  ptrdiff_t whole() const { return start.whole(); }

  // A group's guard bits, moved to the range of signed lanes: INT16_MAX is just below the next weight.
  __m128i guards(const GroupPattern::Fractions& offsets) const {
    return _mm_add_epi16(guard, load<__m128i>(offsets.guards));
  }

  // Its doubled weights in bits 1 to 14, and in bit 15 their carry into the next pixel. Bit 0 of `weight` is set, so
  // that it passes on a carry from the guard bits.
  __m128i weights(const GroupPattern::Fractions& offsets) const {
    const __m128i guardsWrapped = _mm_cmpgt_epi16(guard, guards(offsets));
    return _mm_sub_epi16(_mm_add_epi16(weight, load<__m128i>(offsets.weights)), guardsWrapped);
  }

 private:
  Fixed start;
  __m128i weight, guard;
};

// Predicts the groups of one run.
class RunPredictor {
 public:
  // (x, y) is the run's first point on the straight line.
  RunPredictor(double x, double y, int32_t drift, ptrdiff_t rowPixels)
      : x(x, drift),
        y(y, drift),
        lastSureGuard(_mm_set1_epi16(int16_t(INT16_MAX - (2 * drift + 1)))),
        rowPixels(rowPixels) {}

  // Where the pattern's offsets count from, in pixels from the source's origin.
  ptrdiff_t firstPixel() const { return y.whole() * rowPixels + x.whole(); }

  void predict(const GroupPattern& pattern, GroupPrediction& group) const {
    const __m128i weightBits = _mm_set1_epi16(2 * (kWeightOne - 1)), oneRow = _mm_set1_epi16(int16_t(rowPixels));
    const __m128i xSums = x.weights(pattern.x), ySums = y.weights(pattern.y);
    const __m128i highestGuards = _mm_max_epi16(x.guards(pattern.x), y.guards(pattern.y));
    group.weights = {xSums & weightBits, ySums & weightBits};
    store16(group.carries, _mm_add_epi16(_mm_srli_epi16(xSums, 15), _mm_srai_epi16(ySums, 15) & oneRow));
    group.inDoubt = _mm_movemask_epi8(_mm_cmpgt_epi16(highestGuards, lastSureGuard));
  }

 private:
  RunOrigin x, y;
  __m128i lastSureGuard;
  ptrdiff_t rowPixels;
};

}  // namespace
}  // namespace vantrel
