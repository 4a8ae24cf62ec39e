// Builds the tap tables. All builds make the same ones, to the last bit.
#include "primitives/resize/antialias/taps.h"

#include "primitives/core/pixels.h"
#include "primitives/resize/arithmetic.h"

namespace vantrel {
namespace {

constexpr double kPi = 3.141592653589793;

double sinc(double angle) { return angle == 0 ? 1 : __builtin_sin(angle) / angle; }

// The filter of a mode at the distance t >= 0.
double filterWeight(int32_t mode, double t) {
  switch (mode) {
    case InterpolationLinear: return t < 1 ? 1 - t : 0;
    case InterpolationLanczos3: return t < 3 ? sinc(kPi * t) * sinc(t / 3 * kPi) : 0;
    default: return cubicWeight(mode, t);
  }
}

// The source positions under the filter of one destination position, not yet clamped.
struct Window {
  int64_t first, last;
  double centre;
};

// The first position is rounded away from zero, so a window that starts left of the image gains a tap of weight 0.
Window windowOf(const AntialiasAxis& axis, int32_t position) {
  const double mapped = (0.5 + axis.dstFirst + position) * axis.invFactor;
  const double low = mapped + (axis.offset - axis.support), high = mapped + (axis.offset + axis.support);
  return {int64_t(low < 0 ? __builtin_floor(low) : __builtin_ceil(low)), int64_t(high), mapped + axis.offset};
}

template <class Real>
void fillSlots(int32_t mode, const AntialiasAxis& axis, const Window& window, int32_t* index, Real* weights) {
  // Rounding can make a window that starts left of the image one position too wide. Its first then lies beyond the
  // filter and is left out.
  const bool tooWide = window.first < 0 && window.last - window.first >= axis.taps;
  const int64_t first = window.first + tooWide, count = minOf<int64_t>(window.last - first + 1, axis.taps);
  double sum = 0;
  for (int64_t k = 0; k < count; ++k) {
    const double weight = filterWeight(mode, __builtin_fabs((window.centre - (first + k)) * axis.scale)) * axis.scale;
    index[k] = int32_t(clamp(first + k, 0, axis.srcCount - 1) * axis.stride);
    weights[k] = Real(weight);
    sum += weight;
  }
  for (int64_t k = 0; k < count; ++k) weights[k] = Real(weights[k] / sum);
  for (int64_t k = maxOf<int64_t>(count, 0); k < axis.taps; ++k) {
    index[k] = 0;
    weights[k] = 0;
  }
}

// Not inlined, so that the builders of all modes share it.
template <class Real>
[[gnu::noinline]] void buildTable(int32_t mode, const AntialiasAxis& axis, AntialiasTapTable<Real>& table) {
  const ptrdiff_t taps = axis.taps;
  table.taps = axis.taps;
  table.lowBandCount = table.highBandCount = 0;
  for (int32_t position = 0; position < axis.dstCount; ++position) {
    const Window window = windowOf(axis, position);
    fillSlots(mode, axis, window, table.index + position * taps, table.weights + position * taps);
    table.lowBandCount += window.first < 0;
    table.highBandCount += window.first > axis.srcCount - taps;
  }
}

}  // namespace

#define DEFINE(filter)                                                                                            \
  void IN_BUILD(ResizeAntialiasTaps##filter)(const AntialiasAxis& axis, AntialiasTapTable<float>& table) {        \
    buildTable(Interpolation##filter, axis, table);                                                               \
  }                                                                                                               \
  void IN_BUILD(ResizeAntialiasTaps##filter##_64f)(const AntialiasAxis& axis, AntialiasTapTable<double>& table) { \
    buildTable(Interpolation##filter, axis, table);                                                               \
  }
FOR_EACH_ANTIALIAS_FILTER(DEFINE)

void IN_BUILD(ResizeAntialiasTaps)(int32_t mode, const AntialiasAxis& axis, AntialiasTapTable<float>& table) {
#define FLOAT_CASE(filter) \
  case Interpolation##filter: return IN_BUILD(ResizeAntialiasTaps##filter)(axis, table);
  switch (mode) { FOR_EACH_ANTIALIAS_FILTER(FLOAT_CASE) }
}

void IN_BUILD(ResizeAntialiasTaps_64f)(int32_t mode, const AntialiasAxis& axis, AntialiasTapTable<double>& table) {
#define DOUBLE_CASE(filter) \
  case Interpolation##filter: return IN_BUILD(ResizeAntialiasTaps##filter##_64f)(axis, table);
  switch (mode) { FOR_EACH_ANTIALIAS_FILTER(DOUBLE_CASE) }
}

}  // namespace vantrel
