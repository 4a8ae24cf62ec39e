// The passes that row kernels are made of: sample the points inside the bounds, blend those in the band around them.
#pragma once

#include "primitives/remap/window.h"

namespace vantrel {
namespace {

// The inclusive bounds of the points to be sampled. They are compared in the precision of the map, and neither
// contain nor exclude a NaN.
struct MapBounds {
  int32_t xMin, yMin, xMax, yMax;

  template <class Real>
  bool contain(Real x, Real y, int64_t margin = 0) const {
    return x >= Real(xMin - margin) && x <= Real(xMax + margin) && y >= Real(yMin - margin) && y <= Real(yMax + margin);
  }

  template <class Real>
  bool exclude(Real x, Real y) const {
    return x < Real(xMin) || x > Real(xMax) || y < Real(yMin) || y > Real(yMax);
  }
};

// What a row kernel is given.
template <class Element>
struct MapRow {
  using Real = RemapCoordinate<Element>;

  SampleSource<Element> src;
  PixelView<Element> dst;
  const Real *xRow, *yRow;
  int32_t width;
  MapBounds bounds;

  // The same row with its source ending at the bounds, for samplers that read nothing beyond them.
  MapRow withinBounds() const { return {{src.pixels, bounds.xMax, bounds.yMax}, dst, xRow, yRow, width, bounds}; }
  MapRow from(int32_t first) const { return {src, dst.at(first), xRow + first, yRow + first, width - first, bounds}; }

  template <class Visit>
  void forEachPoint(Visit visit) const {
    const MapRow row = *this;  // a copy that stores to the destination can't alias
    for (int32_t i = 0; i < row.width; ++i) visit(load<Real>(row.xRow + i), load<Real>(row.yRow + i), row.dst.at(i));
  }
};

#define REMAP_ROW_ARGS src, srcStep, dstRow, xRow, yRow, width, xMin, yMin, xMax, yMax, srcMaxX, srcMaxY

template <class Element, class Real = RemapCoordinate<Element>>
MapRow<Element> makeMapRow(PixelShape shape, REMAP_ROW_PARAMS) {
  return {.src = {{src, srcStep, shape}, srcMaxX, srcMaxY},
          .dst = {dstRow, 0, shape},
          .xRow = static_cast<const Real*>(xRow),
          .yRow = static_cast<const Real*>(yRow),
          .width = width,
          .bounds = {xMin, yMin, xMax, yMax}};
}

// Defines the row kernel stem_type_layout as a call of `body`.
#define DEFINE_REMAP_ROW(stem, body, type, layout)                      \
  void IN_BUILD(stem##_##type##_##layout)(REMAP_ROW_PARAMS) {           \
    body(makeMapRow<Element_##type>(kShapeOf<layout>, REMAP_ROW_ARGS)); \
  }

// A way to give one destination pixel the source's value at (x, y).
template <class Element>
using PointSampler = void(const SampleSource<Element>& src, RemapCoordinate<Element> x, RemapCoordinate<Element> y,
                          PixelView<Element> dst);

template <class Element, PointSampler<Element>* sample>
[[gnu::noinline]] void sampleInside(const MapRow<Element>& row) {
  row.forEachPoint([src = row.src, bounds = row.bounds](auto x, auto y, PixelView<Element> dst) {
    if (bounds.contain(x, y)) sample(src, x, y, dst);
  });
}

// Gives 0, or NaN in a float image, to the pixels that only a NaN in the maps keeps from being sampled.
template <class Element>
[[gnu::noinline]] void markUndefinedPoints(const MapRow<Element>& row) {
  using Real = RemapCoordinate<Element>;
  row.forEachPoint([bounds = row.bounds](Real x, Real y, PixelView<Element> dst) {
    const bool undefined = __builtin_isnan(x) || __builtin_isnan(y);
    if (!undefined || bounds.exclude(x, y)) return;
    const Element mark = std::is_floating_point_v<Element> ? Element(x + y) : 0;
    for (int32_t channel = 0; channel < dst.shape.channels; ++channel) dst.set(channel, mark);
  });
}

// Edge smoothing

// The two ways to mix a pixel's old value with the edge pixel's.
enum class BandBlend {
  Weighted,    // old x oldWeight + edge x edgeWeight; halves round away from zero
  Difference,  // edge + (old - edge) x oldWeight; ties round to even, but planar images truncate
};
constexpr BandBlend kBandBlend = kSse2Rules ? BandBlend::Weighted : BandBlend::Difference;

template <BandBlend blend, class Element, class Real>
Element mixWithEdge(Real old, Real oldWeight, Real edge, Real edgeWeight, bool planar) {
  if constexpr (blend == BandBlend::Weighted) {
    return halfAway<Element>(double(old * oldWeight + edge * edgeWeight));
  } else {
    const Real mixed = edge + (old - edge) * oldWeight;
    return planar ? towardZero<Element>(mixed) : nearestEven<Element>(mixed);
  }
}

template <class Real>
Real distanceOutside(Real coord, int32_t min, int32_t max) {
  return maxOf(maxOf(Real(min) - coord, coord - Real(max)), Real(0));
}

// A point at most one pixel outside the bounds mixes the region's edge pixel into the destination: the less of it,
// the farther out it lies.
template <class Element, BandBlend blend = kBandBlend>
[[gnu::noinline]] void blendBand(const MapRow<Element>& row) {
  using Real = RemapCoordinate<Element>;
  row.forEachPoint([src = row.src.pixels, bounds = row.bounds](Real x, Real y, PixelView<Element> dst) {
    if (bounds.contain(x, y) || !bounds.contain(x, y, 1)) return;
    const Real dx = distanceOutside(x, bounds.xMin, bounds.xMax), dy = distanceOutside(y, bounds.yMin, bounds.yMax);
    const bool inCorner = dx > 0 && dy > 0;
    const Real edgeWeight = (1 - dx) * (1 - dy), oldWeight = inCorner ? 1 - edgeWeight : maxOf(dx, dy);
    const int32_t edgeX = clamp(truncateToInt(x), bounds.xMin, bounds.xMax);
    const int32_t edgeY = clamp(truncateToInt(y), bounds.yMin, bounds.yMax);
    const PixelView<const Element> edge = src.at(edgeX, edgeY);
    for (int32_t channel = 0; channel < dst.shape.channels; ++channel) {
      const Real oldValue = dst.get(channel), edgeValue = edge.get(channel);
      dst.set(channel, mixWithEdge<blend, Element>(oldValue, oldWeight, edgeValue, edgeWeight, dst.shape.planar));
    }
  });
}

}  // namespace
}  // namespace vantrel
