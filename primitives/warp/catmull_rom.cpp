// The warp's Catmull-Rom kernels.
#include "primitives/remap/catmull_rom.h"

#include "primitives/warp/walk.h"

namespace vantrel {
namespace {

// The fraction has the precision of a remap's coordinates. The later builds go to single precision before they
// subtract, nudge included, so that their fractions get coarser as the coordinates grow.
template <class Element, class Real = RemapCoordinate<Element>>
TapPosition<Real> positionOf(double coord) {
  const auto [base, fraction] = nudgedPosition<double>(coord);
  if constexpr (!kSse2Rules && std::is_same_v<Real, float>) return {base, float(coord + 1e-7) - float(base)};
  return {base, Real(fraction)};
}

template <class Element>
void sample(const SampleSource<Element>& src, double x, double y, PixelView<Element> dst) {
  sampleCatmullRomAt(src, positionOf<Element>(x), positionOf<Element>(y), dst);
}

// As at the source's edge, wherever the point lies.
template <class Element>
void sampleInDouble(const SampleSource<Element>& src, double x, double y, PixelView<Element> dst) {
  const auto column = positionOf<Element>(x), row = positionOf<Element>(y);
  weighCatmullRomInDouble(windowAround<4>(src, column.base, row.base), column.fraction, row.fraction, dst);
}

// Pairs are counted from a span's first pixel. If one window of a pair overhangs the source, both count as doing so.
template <class Element>
void warpInPairs(const WarpJob<Element>& job) {
  const auto fits = [&](double x, double y) {
    return windowFits<4>(job.src, positionOf<Element>(x).base, positionOf<Element>(y).base);
  };
  forEachSpan(job, [&](Walk walk) {
    while (walk.remaining() > 0) {
      const bool allFit = fits(walk.x, walk.y) && (walk.remaining() == 1 || fits(walk.x + walk.dx, walk.y + walk.dy));
      samplePixels(job, walk, 2, allFit ? sample<Element> : sampleInDouble<Element>);
    }
  });
}

template <class Element>
[[gnu::noinline]] void warpCatmullRom(const WarpJob<Element>& job) {
  // Only the AVX build's 32f kernels decide by pairs.
  if constexpr (kRules == Rules::Avx && std::is_same_v<Element, float>) {
    warpInPairs(job);
  } else {
    sampleAllPixels(job, sample<Element>);
  }
}

}  // namespace

FOR_EACH_WARP_FORMAT(DEFINE_WARP_KERNEL, CatmullRom)

}  // namespace vantrel
