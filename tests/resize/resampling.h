// What every way of resizing should come close to: a separable filter in double precision, with clamped taps.
#pragma once

#include <algorithm>
#include <cmath>
#include <numbers>

#include "primitives/resize/resize.h"
#include "tests/support/images.h"

namespace vantrel {

// A mode's filter at the distance t, from its textbook form.
inline double FilterAt(int32_t mode, double t) {
  t = std::abs(t);
  if (mode == InterpolationLinear) return std::max(0.0, 1 - t);
  if (mode == InterpolationLanczos3) {
    // At t = 0 the quotient would be 0 / 0, so that case is set to its limit of 1. At t = 1.5 the
    // result is 3 x -1 x 1 / 22.2 = -0.135.
    const double x = std::numbers::pi * t;
    return t == 0 ? 1 : t < 3 ? 3 * std::sin(x) * std::sin(x / 3) / (x * x) : 0;
  }
  if (t >= 2) return 0;
  if (mode == InterpolationCubic) return (t - 1) * (t - 2) * (t < 1 ? (t + 1) / 2 : (3 - t) / 6);
  // The remaining modes share one cubic with two parameters. At t = 0 it gives 2/3 for B-spline, 1
  // for Catmull-Rom and 5/6 for the rest, so only Catmull-Rom reproduces a pixel at its own place.
  const double b = mode == InterpolationBSpline ? 1 : mode == InterpolationCatmullRom ? 0 : 0.5;
  const double c = mode == InterpolationBSpline ? 0 : mode == InterpolationCatmullRom ? 0.5 : 0.3;
  if (t < 1) return ((12 - 9 * b - 6 * c) * t * t * t + (12 * b + 6 * c - 18) * t * t + 6 - 2 * b) / 6;
  return ((-b - 6 * c) * t * t * t + (6 * b + 30 * c) * t * t - (12 * b + 48 * c) * t + 8 * b + 24 * c) / 6;
}

// The share of each of the source's columns in destination column d.
inline std::vector<double> SharesOf(int32_t d, double invFactor, double offset, int32_t srcCount, int32_t mode,
                                    bool antialias) {
  const double centre = (d + 0.5) * invFactor + offset, widening = std::max(1.0, invFactor);
  const auto weightOf = [&](int32_t i) -> double {
    // The small step back sends a centre on a border to the lower pixel: at 2.0 the pixel is 1.
    if (mode == InterpolationNearest) return i == int32_t(centre - 1e-10);
    if (mode == InterpolationSuper) {
      // The length of pixel i that the footprint covers. At a ratio of 2.5 and no offset, column 0
      // covers 0 to 2.5, which gives 1, 1 and 0.5, or 0.4, 0.4 and 0.2 after the division.
      return std::max(0.0, std::min(i + 1.0, centre + invFactor / 2) - std::max(i + 0.0, centre - invFactor / 2));
    }
    // With antialias pixel i sits at i, otherwise at i + 0.5, so the same alignment needs an
    // offset lower by one half with it.
    return FilterAt(mode, antialias ? (centre - i) / widening : centre - (i + 0.5));
  };
  std::vector<double> shares(srcCount);
  double total = 0;
  // Three is the radius of the widest filter, and the extra 2 leaves room for the cast's
  // truncation.
  for (int32_t i = int32_t(centre - 3 * widening) - 2; i < centre + 3 * widening + 2; ++i) {
    // Pixels off the source add to the edge pixel's share, which repeats the edges. They count in
    // the total too, so the shares add up to 1.
    shares[std::clamp(i, 0, srcCount - 1)] += weightOf(i);
    total += weightOf(i);
  }
  for (double& share : shares) share /= total;
  return shares;
}

// Calls visit(x, y, valueOf) for each pixel of the context's rectangle. valueOf(sample) is that pixel's value for a
// source of sample(column, row).
template <class Visit>
void Resample(ImageSize srcSize, const ResizeContext& c, Visit visit) {
  // Column shares don't depend on the row, so they are computed once. valueOf refers to them and
  // to the current row's shares, so it must not be kept after visit returns.
  std::vector<std::vector<double>> columns;
  for (int32_t x = c.dstX; x < c.dstX + c.dstWidth; ++x) {
    columns.push_back(SharesOf(x, c.xInvFactor, c.xOffset, srcSize.width, c.mode, c.antialias));
  }
  for (int32_t y = c.dstY; y < c.dstY + c.dstHeight; ++y) {
    const std::vector<double> rows = SharesOf(y, c.yInvFactor, c.yOffset, srcSize.height, c.mode, c.antialias);
    for (int32_t x = c.dstX; x < c.dstX + c.dstWidth; ++x) {
      visit(x, y, [&, &across = columns[x - c.dstX]](const auto& sample) {
        double sum = 0;
        for (int32_t j = 0; j < srcSize.height; ++j) {
          for (int32_t i = 0; rows[j] != 0 && i < srcSize.width; ++i) {
            if (across[i] != 0) sum += rows[j] * across[i] * sample(i, j);
          }
        }
        return sum;
      });
    }
  }
}

// The arguments of ResizeImage that aren't memory.
struct ResizeCall {
  ImageSize srcSize = {10, 10};
  // Taken from srcSize, which must stay declared first. A call that sets only srcSize then covers
  // the whole source.
  ImageRect srcRoi = {0, 0, srcSize.width, srcSize.height};
  ImageRect dstRoi = {0, 0, 40, 40};
  double xFactor = 1, yFactor = 1, xShift = 0, yShift = 0;
  int32_t interpolation = InterpolationLinear;

  Status check(ResizeContext* context, ResizeCheck* body = ResizeCheckAndClip_Sse2) const {
    // The call's own address serves as all three pointers, so `body` must not read or write
    // through them.
    return body(this, srcSize, srcRoi, this, dstRoi, xFactor, yFactor, xShift, yShift, interpolation, this, context);
  }

  ResizeContext context() const {
    ResizeContext filled{};
    EXPECT_EQ(check(&filled), StatusOk);
    return filled;
  }

  // A work buffer of exactly the reported size, at an odd place.
  Guarded<> buffer(Rules rules, int32_t channels = 4) const {
    int32_t size = 0;
    ALL_BUILDS(GetResizeBufferSize)[int(rules)].call(srcRoi, dstRoi, channels, interpolation, &size);
    return Guarded<>(size, RandomInt(0, 63));
  }

  Status run(const Build<ResizeImageSignature>& build, const TestFrame& src, TestFrame& dst) const {
    // `to` starts as a copy of dst, so pixels that the call leaves alone keep their values.
    const Guarded<Pixel> from(src.pixels), to(dst.pixels);
    const Status status =
        build.call(from[0].data(), srcSize, 4 * src.width, srcRoi, to[0].data(), 4 * dst.width, dstRoi, xFactor,
                   yFactor, xShift, yShift, interpolation, buffer(build.rules).data());
    dst.pixels = to.contents();
    return status;
  }
};

// A call that writes something, within 40 x 40 pixels. It favours tiny sources, round factors and whole regions.
inline ResizeCall RandomCall(int32_t interpolation) {
  const auto side = [] { return RandomInt(1, RandomInt(0, 1) ? 7 : 33); };
  const auto shift = [] { return RandomInt(0, 1) ? RandomInt(-4, 8) * RandomInt(0, 1) / 2.0 : RandomReal(-3, 6); };
  const auto factor = [] {
    constexpr double kRound[] = {0.25, 1.0 / 3, 0.5, 1, 2, 3};
    return RandomInt(0, 1) ? kRound[RandomInt(0, 5)] : RandomReal(0.15, 3);
  };
  for (;;) {
    ResizeCall call = {.srcSize = {side(), side()},
                       .xFactor = factor(),
                       .yFactor = factor(),
                       .xShift = shift(),
                       .yShift = shift(),
                       .interpolation = interpolation};
    if (RandomInt(0, 2) == 0) call.srcRoi = {RandomInt(0, 5), RandomInt(0, 5), side(), side()};
    // A start of at most 7 and a side of at most 33 keep the region within 40.
    if (RandomInt(0, 2) == 0) call.dstRoi = {RandomInt(0, 7), RandomInt(0, 7), side(), side()};
    if (ResizeContext context; call.check(&context) == StatusOk) return call;
  }
}

}  // namespace vantrel
