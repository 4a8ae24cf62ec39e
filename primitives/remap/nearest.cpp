// Nearest-neighbour sampling. A point halfway between two pixels takes the right or the lower one.
#include "primitives/remap/walk.h"

namespace vantrel {
namespace {

// From 2^23 on, a float sum can round past the bounds; copyPixel limits it.
template <class Element, class Sum, class Real = RemapCoordinate<Element>>
void sampleNearest(const SampleSource<Element>& src, Real x, Real y, PixelView<Element> dst) {
  copyPixel(src, truncateToInt(x + Sum(0.5)), truncateToInt(y + Sum(0.5)), dst);
}

template <class Element>
void plainRow(const MapRow<Element>& row) {
  sampleInside<Element, sampleNearest<Element, RemapCoordinate<Element>>>(row.withinBounds());
}

template <class Element>
void smoothRow(const MapRow<Element>& row) {
  // The SSE2 build adds the half in double precision: there the largest float below 0.5 takes pixel 0, not pixel 1.
  using Sum = BuildPrecision<RemapCoordinate<Element>>;
  sampleInside<Element, sampleNearest<Element, Sum>>(row.withinBounds());
  blendBand(row);
}

}  // namespace

FOR_EACH_FORMAT(DEFINE_REMAP_ROW, RemapNearestHalfUpRow, plainRow)
FOR_EACH_FORMAT(DEFINE_REMAP_ROW, RemapSmoothNearestRow, smoothRow)

}  // namespace vantrel
