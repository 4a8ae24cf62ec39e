// The arithmetic of bilinear sampling: where the 2 x 2 window lies, and the formulas that mix its four pixels.
#pragma once

#include "primitives/remap/window.h"

namespace vantrel {
namespace {

// The window ends at `max`: a point on the last pixel has the fraction 1. With a `max` of 0 the base is -1, for which
// windowAround reads pixel 0.
template <class Real>
TapPosition<Real> linearPosition(Real coord, int32_t max) {
  const int32_t base = minOf(maxOf(truncateToInt(coord), 0), max - 1);
  return {base, coord - Real(base)};
}

inline TapPosition<double> nudgedLinearPosition(double coord, int32_t max) {
  const TapPosition<double> position = nudgedPosition<double>(coord);
  return position.base < max ? position : TapPosition<double>{max - 1, 1};
}

// One channel of the window.
template <class Number>
struct Corners {
  Number topLeft, topRight, bottomLeft, bottomRight;

  Corners transposed() const { return {topLeft, bottomLeft, topRight, bottomRight}; }
};

// Sets each channel of `dst` to what `mix` makes of its corners.
template <class Number, class Element, class Mix>
void mixCorners(const SampleSource<Element>& src, int32_t baseX, int32_t baseY, PixelView<Element> dst, Mix mix) {
  const TapWindow<Element, 2> window = windowAround<2>(src, baseX, baseY);
  for (int32_t channel = 0; channel < dst.shape.channels; ++channel) {
    const auto tap = [&](int column, int row) { return Number(window.tap(channel, column, row)); };
    dst.set(channel, mix(Corners<Number>{tap(0, 0), tap(1, 0), tap(0, 1), tap(1, 1)}));
  }
}

template <class Real>
Real mixByDifferences(Corners<Real> p, Real fx, Real fy) {
  const Real top = p.topLeft + (p.topRight - p.topLeft) * fx;
  const Real bottom = p.bottomLeft + (p.bottomRight - p.bottomLeft) * fx;
  return top + (bottom - top) * fy;
}

template <class Real>
Real mixByWeights(Corners<Real> p, Real fx, Real fy) {
  const Real top = p.topLeft * (1 - fx) + p.topRight * fx;
  const Real bottom = p.bottomLeft * (1 - fx) + p.bottomRight * fx;
  return top * (1 - fy) + bottom * fy;
}

// Bytes in fixed point. Weights are in 16384ths, the two row values in 64ths of a level, and a level of the sum is
// 2^20. The remap's bias is far less than half of that: its result is in effect rounded down.
constexpr int32_t kLinearBias = 33;

inline int32_t linearWeight(float fraction) {
  return clamp(nearestInt(fraction * kWeightOne), -kWeightOne, kWeightOne);
}

inline int32_t mixInFixedPoint(Corners<int32_t> p, int32_t wx, int32_t wy, int32_t bias) {
  const int32_t top = (p.topLeft * (kWeightOne - wx) + p.topRight * wx) >> 8;
  const int32_t bottom = (p.bottomLeft * (kWeightOne - wx) + p.bottomRight * wx) >> 8;
  return (top * (kWeightOne - wy) + bottom * wy + bias) >> 20;
}

// The samplers that all builds share, for 8u, 16u and 32f. Only a point outside the source can give a value outside
// the element's range: it saturates in 8u C4, and keeps its low bits elsewhere.

inline void sampleLinearBytes(const SampleSource<uint8_t>& src, float x, float y, PixelView<uint8_t> dst) {
  const TapPosition<float> column = linearPosition(x, src.maxX), row = linearPosition(y, src.maxY);
  const int32_t wx = linearWeight(column.fraction), wy = linearWeight(row.fraction);
  const bool saturates = !dst.shape.planar && dst.shape.channels == 4;
  mixCorners<int32_t>(src, column.base, row.base, dst, [=](Corners<int32_t> corners) {
    const int32_t value = mixInFixedPoint(corners, wx, wy, kLinearBias);
    return saturates ? saturate<uint8_t>(value) : uint8_t(value);
  });
}

// One channel is mixed by weights, along x first unless told otherwise; several channels by differences.
template <class Element, bool yFirst = false>
void sampleLinearFloats(const SampleSource<Element>& src, float x, float y, PixelView<Element> dst) {
  const TapPosition<float> column = linearPosition(x, src.maxX), row = linearPosition(y, src.maxY);
  const auto mix = [&, fx = column.fraction, fy = row.fraction](Corners<float> corners) {
    if (dst.shape.channels > 1) return mixByDifferences(corners, fx, fy);
    return yFirst ? mixByWeights(corners.transposed(), fy, fx) : mixByWeights(corners, fx, fy);
  };
  mixCorners<float>(src, column.base, row.base, dst, [&](Corners<float> corners) {
    const float value = mix(corners);
    return std::is_same_v<Element, float> ? Element(value) : Element(nearestInt(value));
  });
}

}  // namespace
}  // namespace vantrel
