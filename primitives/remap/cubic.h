// The arithmetic of cubic (Lagrange) sampling: the polynomial through four taps, in four forms that round differently.
// `t` is the point's distance behind tap 1.
#pragma once

#include "primitives/remap/window.h"

namespace vantrel {
namespace {

// The window never overhangs the source: at an edge it shifts inward, and t runs from -1 or up to 2.
inline int32_t cubicBase(int32_t whole, int32_t max) { return clamp(whole, 1, max - 2); }

// The SSE2 build nudges a coordinate before it places the window. That matters only to doubles.
template <class Real>
TapPosition<Real> cubicPosition(Real coord, int32_t max) {
  const int32_t base = cubicBase(kSse2Rules ? nudgedPosition<double>(coord).base : truncateToInt(coord), max);
  return {base, (coord - Real(base - 1)) - 1};
}

// Bytes: weights in 16384ths from the table, for a point `distance` behind tap 0.
template <class Real>
PerTap<int32_t, 4> cubicTableWeights(Real distance) {
  const RemapCubicWeightTable& table = IN_BUILD(kRemapCubicWeightTable);
  const int32_t position = clamp(nearestInt(distance * table.positionScale[0]), 0, table.kLastPosition);
  const int16_t *front = table.pairs[position], *back = table.pairs[table.kLastPosition - position];
  return {front[0], front[1], back[1], back[0]};
}

// Row values are carried in 64ths of a level; halves round up.
template <class Real>
void weighCubicByTable(const TapWindow<uint8_t, 4>& window, Real distanceX, Real distanceY, PixelView<uint8_t> dst) {
  weighWindow(
      window, cubicTableWeights(distanceX), cubicTableWeights(distanceY), dst,
      [](const PerTap<int32_t, 4>& taps) { return sumInOrder(taps) >> 8; },
      [](const PerTap<int32_t, 4>& rows) { return saturate<uint8_t>((sumInOrder(rows) + (1 << 19)) >> 20); });
}

// Single precision, from the table's coefficients.
inline PerTap<float, 4> cubicCoefficientWeights(float t) {
  const auto& byPower = IN_BUILD(kRemapCubicWeightTable).coefficients;
  const float t2 = t * t, t3 = t * t2;
  PerTap<float, 4> weights;
  for (int i = 0; i < 4; ++i) {
    weights[3 - i] = (t3 * byPower[3][i] + t2 * byPower[2][i]) + (t * byPower[1][i] + byPower[0][i]);
  }
  return weights;
}

template <class Element>
void weighCubicByCoefficients(const TapWindow<Element, 4>& window, float tx, float ty, PixelView<Element> dst) {
  weighWindow(window, cubicCoefficientWeights(tx), cubicCoefficientWeights(ty), dst, sumAdjacentPairs,
              [](const PerTap<float, 4>& rows) { return nearestEven<Element>(sumAlternatePairs(rows)); });
}

// Double precision. A float position is squared as a float in one term.
template <class Real>
PerTap<double, 4> cubicDoubleWeights(Real position) {
  const double t = position, cubeLessT = (t * t) * t - t;
  const double w1 = std::is_same_v<Real, float> ? 0.5 * cubeLessT + (1 - double(position * position))
                                                : (((0.5 * t) * t - t) - 0.5) * t + 1;
  return {((-1.0 / 6 * t + 0.5) * t - 1.0 / 3) * t, w1, ((-0.5 * t + 0.5) * t) * t + t, cubeLessT * (1.0 / 6)};
}

template <class Element, class Real>
void weighCubicInDouble(const TapWindow<Element, 4>& window, Real tx, Real ty, PixelView<Element> dst) {
  weighInDouble(window, cubicDoubleWeights(tx), cubicDoubleWeights(ty), dst);
}

// The later builds' factored form, in the precision of the position.
template <class Real>
PerTap<Real, 4> cubicFactoredWeights(Real t) {
  const Real t2 = t * t, half = t * Real(0.5), third = t * (Real(1) / 3), sixth = t * (Real(1) / 6);
  return {(Real(0.5) - sixth) * t2 - third, (half - 1) * (t2 - 1), half * (t - t2) + t, (t2 - 1) * sixth};
}

template <class Element, class Real>
void weighCubicInLanes(const TapWindow<Element, 4>& window, Real tx, Real ty, PixelView<Element> dst) {
  weighInLanes(window, cubicFactoredWeights(tx), cubicFactoredWeights(ty), dst);
}

}  // namespace
}  // namespace vantrel
