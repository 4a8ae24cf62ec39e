// The arithmetic of Catmull-Rom sampling. For a point t behind tap 1, the four weights are
//   -t^3 / 2 + t^2 - t / 2,   3 t^3 / 2 - 5 t^2 / 2 + 1,   -3 t^3 / 2 + 2 t^2 + t / 2,   t^3 / 2 - t^2 / 2.
#pragma once

#include "primitives/remap/window.h"

namespace vantrel {
namespace {

// Double precision. A float fraction is squared as a float in one term.
template <class Real>
PerTap<double, 4> catmullRomDoubleWeights(Real fraction) {
  const double t = fraction;
  const double w0 = std::is_same_v<Real, float> ? ((-0.5 * t) * t - 0.5) * t + double(fraction * fraction)
                                                : (((-0.5 * t) * t + t) - 0.5) * t;
  return {w0, ((1.5 * t - 2.5) * t) * t + 1, (((-1.5 * t) * t + 2 * t) + 0.5) * t, ((t * t - t) * t) * 0.5};
}

template <class Element, class Real>
[[gnu::noinline]] void weighCatmullRomInDouble(const TapWindow<Element, 4>& window, Real tx, Real ty,
                                               PixelView<Element> dst) {
  weighInDouble(window, catmullRomDoubleWeights(tx), catmullRomDoubleWeights(ty), dst);
}

// The later builds' factored form, in the precision of the fraction.
template <class Real>
PerTap<Real, 4> catmullRomFactoredWeights(Real t) {
  const Real half = t * Real(0.5), outer = (t - 1) * half, threeSquares = (t * t) * 3;
  return {-(outer * (t - 1)), (threeSquares - t * 5) * half + 1, ((t * 4 - threeSquares) + 1) * half, t * outer};
}

template <class Element, class Real>
void weighCatmullRomInLanes(const TapWindow<Element, 4>& window, Real tx, Real ty, PixelView<Element> dst) {
  weighInLanes(window, catmullRomFactoredWeights(tx), catmullRomFactoredWeights(ty), dst);
}

// The later builds keep double precision for windows that overhang the source; the SSE2 build uses it everywhere.
template <class Element, class Real>
void sampleCatmullRomAt(const SampleSource<Element>& src, TapPosition<Real> column, TapPosition<Real> row,
                        PixelView<Element> dst) {
  const TapWindow<Element, 4> window = windowAround<4>(src, column.base, row.base);
  if (!kSse2Rules && windowFits<4>(src, column.base, row.base)) {
    weighCatmullRomInLanes(window, column.fraction, row.fraction, dst);
  } else {
    weighCatmullRomInDouble(window, column.fraction, row.fraction, dst);
  }
}

}  // namespace
}  // namespace vantrel
