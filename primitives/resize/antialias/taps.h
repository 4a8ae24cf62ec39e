// Tap tables: for each destination column, or row, the source positions that it is made of and their weights.
#pragma once

#include "primitives/core/build.h"

namespace vantrel {

// One axis of a resize, and the filter along it.
struct AntialiasAxis {
  double invFactor, offset;  // destination position d is centred on (d + 0.5) x invFactor + offset
  int32_t dstFirst, dstCount;
  int32_t srcCount;
  int32_t stride;  // what the table's indices are multiplied by
  int32_t taps;    // 2 x ceil(support) + 1
  double support;  // half the filter's width, in source pixels
  double scale;    // 1 / invFactor when shrinking, else 1
};

// Position p owns the slots p x taps to p x taps + taps - 1: its taps in ascending order, each clamped to the image,
// then unused slots of index 0 and weight 0. Its weights add up to 1. They are doubles for 64f images, else floats.
template <class Real>
struct AntialiasTapTable {
  int32_t taps;
  int32_t* index;
  Real* weights;
  // The leading and trailing positions whose `taps` source positions from the first on don't all lie in the image.
  // The two bands overlap when the image is smaller than the filter.
  int32_t lowBandCount, highBandCount;
};

// A builder fills a whole table, of which only `index` and `weights` are set.
template <class Real>
using AntialiasTapBuilder = void(const AntialiasAxis& axis, AntialiasTapTable<Real>& table);

// Each has the name and the value of an InterpolationMode.
#define FOR_EACH_ANTIALIAS_FILTER(X) X(Linear) X(Cubic) X(BSpline) X(CatmullRom) X(CubicBC) X(Lanczos3)

#define DECLARE(filter)                                               \
  PER_BUILD(AntialiasTapBuilder<float>, ResizeAntialiasTaps##filter); \
  PER_BUILD(AntialiasTapBuilder<double>, ResizeAntialiasTaps##filter##_64f);
FOR_EACH_ANTIALIAS_FILTER(DECLARE)
#undef DECLARE

// Calls the builder of a mode; does nothing for a mode without one.
template <class Real>
using AntialiasTapSwitch = void(int32_t mode, const AntialiasAxis& axis, AntialiasTapTable<Real>& table);
PER_BUILD(AntialiasTapSwitch<float>, ResizeAntialiasTaps);
PER_BUILD(AntialiasTapSwitch<double>, ResizeAntialiasTaps_64f);

}  // namespace vantrel
