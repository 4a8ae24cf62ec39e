// Bilinear row kernels.
#include "primitives/remap/linear.h"

#include "primitives/remap/linear_ac4.h"
#include "primitives/remap/walk.h"

namespace vantrel {
namespace {

// The samplers that differ by build. Their window ends at the image's edge, not at the bounds.

// SSE2: double precision; integers are truncated.
template <class Element, class Real = RemapCoordinate<Element>>
void sampleInDouble(const SampleSource<Element>& src, Real x, Real y, PixelView<Element> dst) {
  const TapPosition<double> column = nudgedLinearPosition(x, src.maxX), row = nudgedLinearPosition(y, src.maxY);
  mixCorners<double>(src, column.base, row.base, dst, [=](Corners<double> corners) {
    return towardZero<Element>(mixByDifferences(corners, column.fraction, row.fraction));
  });
}

// SSE2, bytes with edge smoothing: fractions in 65536ths, values in 64ths of a level; halves round up.
[[maybe_unused]] void sampleBytesRounded(const SampleSource<uint8_t>& src, float x, float y, PixelView<uint8_t> dst) {
  const TapPosition<float> column = linearPosition(x, src.maxX), row = linearPosition(y, src.maxY);
  const int64_t fx = truncateToInt(column.fraction * 65536), fy = truncateToInt(row.fraction * 65536);
  const auto mix = [](int64_t from, int64_t to, int64_t fraction) { return from + ((to - from) * fraction >> 16); };
  mixCorners<int64_t>(src, column.base, row.base, dst, [=](Corners<int64_t> p) {
    const int64_t top = mix(64 * p.topLeft, 64 * p.topRight, fx);
    const int64_t bottom = mix(64 * p.bottomLeft, 64 * p.bottomRight, fx);
    return uint8_t((mix(top, bottom, fy) + 32) >> 6);
  });
}

// The later builds: the precision of the map; ties round to even.
template <class Element, class Real = RemapCoordinate<Element>>
void sampleInMapPrecision(const SampleSource<Element>& src, Real x, Real y, PixelView<Element> dst) {
  const TapPosition<Real> column = linearPosition(x, src.maxX), row = linearPosition(y, src.maxY);
  mixCorners<Real>(src, column.base, row.base, dst, [=](Corners<Real> corners) {
    return nearestEven<Element>(mixByDifferences(corners, column.fraction, row.fraction));
  });
}

template <class Element>
void sampleByBuildsRule(const MapRow<Element>& row) {
  if constexpr (!kSse2Rules) {
    sampleInside<Element, sampleInMapPrecision<Element>>(row);
  } else if constexpr (std::is_same_v<Element, uint8_t>) {
    sampleInside<Element, sampleBytesRounded>(row);
  } else {
    sampleInside<Element, sampleInDouble<Element>>(row);
  }
}

// Without edge smoothing, 8u, 16u and 32f are the same in every build and read nothing past the bounds' far edges.
template <class Element>
void plainRow(const MapRow<Element>& row) {
  if constexpr (std::is_same_v<Element, uint8_t>) {
    const int32_t done = row.dst.shape == kShapeOf<AC4> ? sampleFourAtATime(row) : 0;
    sampleInside<Element, sampleLinearBytes>(row.from(done).withinBounds());
  } else if constexpr (std::is_same_v<Element, uint16_t> || std::is_same_v<Element, float>) {
    sampleInside<Element, sampleLinearFloats<Element>>(row.withinBounds());
  } else {
    sampleByBuildsRule(row);
  }
}

template <class Element>
void smoothRow(const MapRow<Element>& row) {
  sampleByBuildsRule(row);
  blendBand(row);
}

}  // namespace

FOR_EACH_FORMAT(DEFINE_REMAP_ROW, RemapLinearRow, plainRow)
FOR_EACH_FORMAT(DEFINE_REMAP_ROW, RemapSmoothLinearRow, smoothRow)

}  // namespace vantrel
