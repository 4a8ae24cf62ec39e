// The warp's bilinear kernels. p00 and p10 are the upper two samples around the source point, p01 and p11 the lower.
#include "primitives/warp/linear_runs.h"
#include "primitives/warp/walk.h"

namespace vantrel {
namespace {

// Along one axis: the first of the two samples, and how far the point lies behind it.
template <class Real>
struct Tap {
  int32_t index;
  Real fraction;
};

template <class Real>
Tap<Real> tapAt(Real position, int32_t last) {
  const int32_t index = clamp(truncateToInt(position), 0, last - 1);
  return {index, position - Real(index)};
}

Tap<double> nudgedTapAt(double position, int32_t last) {
  const int32_t index = maxOf(truncateToInt(position + kIndexNudge), 0);
  return index < last ? Tap<double>{index, position - index} : Tap<double>{last - 1, 1.0};
}

// The rows are blended first and lose 8 bits; the result is rounded half up.
uint8_t blendFixed(int p00, int p10, int p01, int p11, double fx, double fy) {
  const int wx = clamp(nearestInt(fx * kWeightOne), 0, kWeightOne);
  const int wy = clamp(nearestInt(fy * kWeightOne), 0, kWeightOne);
  const int top = (p00 * (kWeightOne - wx) + p10 * wx) >> 8, bottom = (p01 * (kWeightOne - wx) + p11 * wx) >> 8;
  return uint8_t((top * (kWeightOne - wy) + bottom * wy + (1 << 19)) >> 20);
}

template <class Real>
Real blendByDifferences(Real p00, Real p10, Real p01, Real p11, Real fx, Real fy) {
  const Real top = (p10 - p00) * fx + p00, bottom = (p11 - p01) * fx + p01;
  return (bottom - top) * fy + top;
}

float blendByWeights(float p00, float p10, float p01, float p11, float fx, float fy) {
  return (p00 * (1 - fx) + p10 * fx) * (1 - fy) + (p01 * (1 - fx) + p11 * fx) * fy;
}

template <class Element, class L>
Element blend(Element p00, Element p10, Element p01, Element p11, double fx, double fy) {
  if constexpr (std::is_same_v<Element, uint8_t>) {
    return blendFixed(p00, p10, p01, p11, fx, fy);
  } else if constexpr (std::is_same_v<Element, double>) {
    return blendByDifferences(p00, p10, p01, p11, fx, fy);
  } else if constexpr (!std::is_same_v<L, C1>) {
    return nearestEven<Element>(blendByDifferences<float>(p00, p10, p01, p11, float(fx), float(fy)));
  } else if constexpr (std::is_same_v<Element, float>) {
    return blendByWeights(p00, p10, p01, p11, float(fx), float(fy));
  } else {  // 16u C1 blends the columns first
    return nearestEven<Element>(blendByWeights(p00, p01, p10, p11, float(fy), float(fx)));
  }
}

template <class Element, class L>
void blendPixel(const WarpJob& job, const WarpImages<Element, L>& images, const Walk& pixel) {
  // Only 64f in the SSE2 build nudges its indices.
  constexpr auto kTapAt = std::is_same_v<Element, double> && kRules == Rules::Sse2 ? nudgedTapAt : tapAt<double>;
  const auto [i, fx] = kTapAt(pixel.x, job.xMax);
  const auto [j, fy] = kTapAt(pixel.y, job.yMax);
  for (int c = 0; c < images.kChannels; ++c) {
    images.write(c, pixel,
                 blend<Element, L>(images.read(c, i, j), images.read(c, i + 1, j), images.read(c, i, j + 1),
                                   images.read(c, i + 1, j + 1), fx, fy));
  }
}

// 8u C1 in single precision. The even and the odd pixels of a span each have their own walk, with twice the stride.
void warpGrayInSingles(const WarpJob& job) {
  const WarpImages<uint8_t, C1> images(job);
  const auto blendEveryOther = [&](Walk walk) {
    for (; walk.remaining() > 0; walk.column += 2, walk.x += 2 * walk.dx, walk.y += 2 * walk.dy) {
      const auto [i, fx] = tapAt(float(walk.x), job.xMax);
      const auto [j, fy] = tapAt(float(walk.y), job.yMax);
      const float value = blendByDifferences<float>(images.read(0, i, j), images.read(0, i + 1, j),
                                                    images.read(0, i, j + 1), images.read(0, i + 1, j + 1), fx, fy);
      images.write(0, walk, halfUp<uint8_t>(value));
    }
  };
  forEachSpan(job, [&](Walk walk) {
    blendEveryOther(walk);
    walk.advance();
    blendEveryOther(walk);
  });
}

// 8u AC4 and C4: run by run, in vectors where they may be used.
template <class L>
void warpFourBytePixels(const WarpJob& job) {
  const WarpImages<uint8_t, L> images(job);
  const bool inGroups = suitsGroups(job);
  forEachSpan(job, [&](Walk walk) {
    while (walk.remaining() > 0) {
      if (inGroups && blendRun<L>(job, walk)) continue;
      for (int i = 0; i < kGroupPixels && walk.remaining() > 0; ++i, walk.advance()) blendPixel(job, images, walk);
    }
  });
}

template <class Element, class L>
void warpLinear(const WarpJob job) {
  // SSE4.1 and AVX leave fixed point for one-channel bytes.
  if constexpr (std::is_same_v<Element, uint8_t> && std::is_same_v<L, C1> && kRules >= Rules::Sse41) {
    warpGrayInSingles(job);
  } else if constexpr (std::is_same_v<Element, uint8_t> && L::kStride == 4) {
    warpFourBytePixels<L>(job);
  } else {
    const WarpImages<Element, L> images(job);
    forEachPixel(job, [&](const Walk& pixel) { blendPixel(job, images, pixel); });
  }
}

}  // namespace

FOR_EACH_WARP_FORMAT(DEFINE_WARP_KERNEL, Linear)

}  // namespace vantrel
