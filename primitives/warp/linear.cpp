// The warp's bilinear kernels.
#include "primitives/remap/linear.h"

#include "primitives/warp/linear_runs.h"

namespace vantrel {
namespace {

// The row values are cut to 64ths of a level; unlike the remap's, the result is rounded half up.
uint8_t mixBytes(Corners<int32_t> p, int32_t wx, int32_t wy) {
  const auto weigh = [](int32_t a, int32_t b, int32_t weight) { return a * (kWeightOne - weight) + b * weight; };
  const int32_t top = weigh(p.topLeft, p.topRight, wx) >> 8, bottom = weigh(p.bottomLeft, p.bottomRight, wx) >> 8;
  return uint8_t((weigh(top, bottom, wy) + (1 << 19)) >> 20);
}

void sampleBytes(const SampleSource<uint8_t>& src, double x, double y, PixelView<uint8_t> dst) {
  const auto weightOf = [](double fraction) { return clamp(nearestInt(fraction * kWeightOne), 0, kWeightOne); };
  const TapPosition<double> column = linearPosition(x, src.maxX), row = linearPosition(y, src.maxY);
  const int32_t wx = weightOf(column.fraction), wy = weightOf(row.fraction);
  mixCorners<int32_t>(src, column.base, row.base, dst, [=](Corners<int32_t> p) { return mixBytes(p, wx, wy); });
}

void sampleBytesAsFloats(const SampleSource<uint8_t>& src, float x, float y, PixelView<uint8_t> dst) {
  const TapPosition<float> column = linearPosition(x, src.maxX), row = linearPosition(y, src.maxY);
  mixCorners<float>(src, column.base, row.base, dst, [=](Corners<float> p) {
    return halfUp<uint8_t>(mixByDifferences(p, column.fraction, row.fraction));
  });
}

// 16u and 32f. Several channels are mixed by differences; a single one by weights, in 16u along y first.
template <class Element>
void sampleFloats(const SampleSource<Element>& src, double x, double y, PixelView<Element> dst) {
  const TapPosition<double> column = linearPosition(x, src.maxX), row = linearPosition(y, src.maxY);
  const float fx = float(column.fraction), fy = float(row.fraction);
  mixCorners<float>(src, column.base, row.base, dst, [&](Corners<float> p) {
    if (dst.shape.channels > 1) return nearestEven<Element>(mixByDifferences(p, fx, fy));
    return nearestEven<Element>(std::is_same_v<Element, float> ? mixByWeights(p, fx, fy)
                                                               : mixByWeights(p.transposed(), fy, fx));
  });
}

void sampleDoubles(const SampleSource<double>& src, double x, double y, PixelView<double> dst) {
  // Only the SSE2 build nudges a coordinate before it places the window.
  constexpr auto position = kSse2Rules ? nudgedLinearPosition : linearPosition<double>;
  const TapPosition<double> column = position(x, src.maxX), row = position(y, src.maxY);
  mixCorners<double>(src, column.base, row.base, dst,
                     [=](Corners<double> p) { return mixByDifferences(p, column.fraction, row.fraction); });
}

// The even and the odd pixels of a span each have their own walk, with twice the stride.
void warpBytesAsFloats(const WarpJob<uint8_t>& job) {
  const auto sampleEveryOther = [&](Walk walk) {
    for (; walk.remaining() > 0; walk.column += 2, walk.x += 2 * walk.dx, walk.y += 2 * walk.dy) {
      sampleBytesAsFloats(job.src, float(walk.x), float(walk.y), job.dst.at(walk.column, walk.row));
    }
  };
  forEachSpan(job, [&](Walk walk) {
    sampleEveryOther(walk);
    walk.advance();
    sampleEveryOther(walk);
  });
}

[[gnu::noinline]] void warpLinear(const WarpJob<uint8_t>& job) {
  const PixelShape shape = job.dst.shape;
  if (shape == kShapeOf<AC4> && suitsRuns(job)) return RunBlender<AC4, sampleBytes>(job).blendAll();
  if (shape == kShapeOf<C4> && suitsRuns(job)) return RunBlender<C4, sampleBytes>(job).blendAll();
  // SSE4.1 and AVX leave fixed point for a single channel.
  if (shape == kShapeOf<C1> && kRules >= Rules::Sse41) return warpBytesAsFloats(job);
  sampleAllPixels(job, sampleBytes);
}

template <class Element>
[[gnu::noinline]] void warpLinear(const WarpJob<Element>& job) {
  sampleAllPixels(job, sampleFloats<Element>);
}

[[gnu::noinline]] void warpLinear(const WarpJob<double>& job) { sampleAllPixels(job, sampleDoubles); }

}  // namespace

FOR_EACH_WARP_FORMAT(DEFINE_WARP_KERNEL, Linear)

}  // namespace vantrel
