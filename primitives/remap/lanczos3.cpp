// Lanczos-3 row and pixel kernels. A tap at distance d weighs sinc(d) sinc(d / 3); the six of an axis are then scaled
// to sum to 1. `first` is how far tap 0 lies behind the point: between -3 and -2.
#include "primitives/core/lanczos3_table.h"
#include "primitives/remap/pixel_kernels.h"
#include "primitives/remap/walk.h"

namespace vantrel {

#if BUILD_IS(Avx)
constinit const float (&kRemapLanczos3Table_Avx)[304] = kLanczos3Table;
#elif !BUILD_IS(Sse2)
constinit const float (&IN_BUILD(kRemapLanczos3WeightTable))[304] = kLanczos3Table;
#endif

namespace {

template <class Real, class Sum>
PerTap<Real, 6> normalized(PerTap<Real, 6> weights, Sum sum) {
  const Real total = sum(weights);
  for (Real& weight : weights.values) weight /= total;
  return weights;
}

// By the sine, in double precision. Distances stay in the precision of the map.

double sinc(double distance) { return sineOverAngle(distance * kPi); }

template <class Real>
double Lanczos3ExactWeight(Real distance) {
  return distance > -3 && distance < 3 ? sinc(distance) * sinc(distance / 3) : 0;
}

template <class Real>
PerTap<double, 6> sineWeights(Real first) {
  PerTap<double, 6> weights;
  Real distance = first;
  for (double& weight : weights.values) {
    weight = Lanczos3ExactWeight(distance);
    distance += 1;
  }
  return normalized(weights, sumInOrder);
}

template <class Element, class Real>
[[gnu::noinline]] void weighBySine(const TapWindow<Element, 6>& window, Real firstX, Real firstY,
                                   PixelView<Element> dst) {
  weighInDouble(window, sineWeights(firstX), sineWeights(firstY), dst);
}

// By the table, in single precision.

using SixFloats = PerTap<float, 6>;

inline float Lanczos3TableWeight(float distance) { return lookUpLanczos3(kLanczos3Table, distance); }

[[maybe_unused]] inline SixFloats tableWeights(float first) {
  SixFloats weights;
  for (int k = 0; k < 6; ++k) weights[k] = Lanczos3TableWeight(first + float(k));
  return weights;
}

// Each sum has the order in which four vector lanes would form it; see weighInLanes.
template <class Element>
void weighByTable(const TapWindow<Element, 6>& window, float firstX, float firstY, PixelView<Element> dst) {
  const auto sumX = [](const SixFloats& w) { return ((w[0] + w[4]) + (w[1] + w[5])) + (w[2] + w[3]); };
  const auto sumY = [](const SixFloats& w) { return ((w[0] + w[2]) + (w[1] + w[3])) + (w[4] + w[5]); };
  const bool adjacentTaps = dst.shape.stride == 1;
  const auto sumRow = [=](const SixFloats& p) {
    return adjacentTaps ? ((p[0] + p[1]) + p[4]) + ((p[2] + p[3]) + p[5]) : sumAdjacentPairs(p);
  };
  const auto finish = [=](const SixFloats& r) {
    return nearestEven<Element>(adjacentTaps ? ((r[0] + r[4]) + r[2]) + ((r[1] + r[5]) + r[3]) : sumAdjacentPairs(r));
  };
  weighWindow(window, normalized(tableWeights(firstX), sumX), normalized(tableWeights(firstY), sumY), dst, sumRow,
              finish);
}

// The later builds use the table for every type but 64f, wherever the window fits the source.
template <class Element>
constexpr bool kUsesTable = !kSse2Rules && !std::is_same_v<Element, double>;

template <class Element, class Real = RemapCoordinate<Element>>
void sample(const SampleSource<Element>& src, Real x, Real y, PixelView<Element> dst) {
  using Sum = BuildPrecision<Real>;
  const TapPosition<Real> column = nudgedPosition<Sum>(x), row = nudgedPosition<Sum>(y);
  const TapWindow<Element, 6> window = windowAround<6>(src, column.base, row.base);
  const Real firstX = -2 - column.fraction, firstY = -2 - row.fraction;
  if constexpr (kUsesTable<Element>) {
    if (windowFits<6>(src, column.base, row.base)) return weighByTable(window, firstX, firstY, dst);
  }
  weighBySine(window, firstX, firstY, dst);
}

// Kernels that don't use the table also follow the SSE2 build in skipping NaN and in blending the band.

template <class Element>
void plainRow(const MapRow<Element>& row) {
  sampleInside<Element, sample<Element>>(row);
  if constexpr (kUsesTable<Element>) markUndefinedPoints(row);
}

template <class Element>
void smoothRow(const MapRow<Element>& row) {
  sampleInside<Element, sample<Element>>(row);
  blendBand<Element, kUsesTable<Element> ? BandBlend::Difference : BandBlend::Weighted>(row);
}

}  // namespace

FOR_EACH_FORMAT(DEFINE_REMAP_ROW, RemapLanczos3Row, plainRow)
FOR_EACH_FORMAT(DEFINE_REMAP_ROW, RemapSmoothLanczos3Row, smoothRow)
FOR_EACH_TYPE(DEFINE_PIXEL_KERNELS, DIRECT, RemapLanczos3Pixel, weighBySine, 6)
FOR_EACH_TYPE(DEFINE_PIXEL_KERNELS, CLAMPED, RemapLanczos3PixelClamped, weighBySine, 6)

void IN_BUILD(RemapClampIndices6)(double coord, int32_t size, int32_t* taps) {
  store(taps, tapsAround<6>(nudgedPosition<double>(coord).base, size - 1));
}

}  // namespace vantrel
