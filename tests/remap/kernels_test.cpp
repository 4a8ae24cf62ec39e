// Every kernel of both tables: against the textbook formulas, and in the values that tell the builds' rules apart.
#include <numbers>
#include <optional>

#include "tests/remap/images.h"

namespace vantrel {
namespace {

constexpr Mode kNearest = {RemapColumnNearest}, kLinear = {RemapColumnLinear}, kCubic = {RemapColumnCubic},
               kCatmullRom = {RemapColumnCatmullRom}, kLanczos3 = {RemapColumnLanczos3};
constexpr Mode smooth(Mode mode) { return {mode.column, true}; }

double sinc(double d) { return d == 0 ? 1 : std::sin(std::numbers::pi * d) / (std::numbers::pi * d); }

double kernelAt(RemapModeColumn column, double distance) {
  const double d = std::abs(distance);
  switch (column) {
    // The distance is signed and the interval half open, so a tie goes to the higher pixel: for
    // 2.5, pixel 3 is at 0.5 and counts, pixel 2 is at -0.5 and doesn't.
    case RemapColumnNearest: return distance > -0.5 && distance <= 0.5;
    case RemapColumnLinear: return std::max(1 - d, 0.0);
    case RemapColumnCatmullRom:
      return d < 1 ? (1.5 * d - 2.5) * d * d + 1 : d < 2 ? (2 - d) * (2 - d) * (1 - d) / 2 : 0;
    // This is Lanczos3. Cubic must not come here, as its weights depend on where the window lies
    // and not just on the distance.
    default: return d < 3 ? sinc(d) * sinc(d / 3) : 0;
  }
}

// The weight of each pixel of an axis.
std::vector<double> referenceWeights(RemapModeColumn column, double at, int32_t length) {
  std::vector<double> weights(length);
  if (column == RemapColumnCubic) {
    // Cubic moves its window inside the source instead of repeating the edge. With 9 pixels, the
    // point 8 uses 5 to 8 rather than 7 to 10. The axis needs at least four pixels, or the limits
    // of the clamp would cross.
    const int32_t first = std::clamp(int32_t(at) - 1, 0, length - 4);
    for (int32_t i = first; i < first + 4; ++i) {
      weights[i] = 1;
      // The Lagrange polynomial that is 1 at pixel i and 0 at the other three.
      for (int32_t other = first; other < first + 4; ++other) weights[i] *= other == i ? 1 : (at - other) / (i - other);
    }
    return weights;
  }
  double sum = 0;
  for (int32_t i = -3; i < length + 3; ++i) {
    // Taps beyond an end add their weight to the edge pixel. Three extra positions on each side
    // are enough for the widest kernel.
    weights[std::clamp(i, 0, length - 1)] += kernelAt(column, i - at);
    sum += kernelAt(column, i - at);
  }
  // The six Lanczos weights don't add up to exactly 1, and without this a flat image would change
  // its value.
  for (double& weight : weights) weight /= sum;
  return weights;
}

// Nothing where the element must keep its value.
std::optional<double> reference(Mode mode, const Image& src, Bounds bounds, Point p, int32_t e, double old) {
  // The point of the bounds nearest to p. The distance to it tells inside (0) from the band of one
  // pixel around the bounds, which only the smooth modes write.
  const Point edge = {std::clamp<double>(p.x, bounds.xMin, bounds.xMax),
                      std::clamp<double>(p.y, bounds.yMin, bounds.yMax)};
  const double dx = std::abs(p.x - edge.x), dy = std::abs(p.y - edge.y), reach = mode.smooth ? 1 : 0;
  if (!src.format.writes(e) || dx > reach || dy > reach) return std::nullopt;
  // In the band the edge pixel is blended over the old value and not interpolated, whatever the
  // mode. Half a pixel out along one axis it counts 0.5, half a pixel out along both 0.25.
  if (dx > 0 || dy > 0) return std::lerp(old, src.at(int32_t(edge.x), int32_t(edge.y), e), (1 - dx) * (1 - dy));

  // Weights span the whole source, not the bounds: the bounds choose which points are computed,
  // but taps may read past them.
  const std::vector<double> xWeights = referenceWeights(mode.column, p.x, src.size.width);
  const std::vector<double> yWeights = referenceWeights(mode.column, p.y, src.size.height);
  double sum = 0;
  for (int32_t y = 0; y < src.size.height; ++y) {
    for (int32_t x = 0; x < src.size.width; ++x) sum += src.at(x, y, e) * xWeights[x] * yWeights[y];
  }
  // Cubic and Lanczos overshoot, so integers are limited to their range. The sum isn't rounded,
  // which is why the tolerances of integer formats are about 1 and more.
  return src.format.isInteger() ? std::clamp(sum, src.format.lowest(), src.format.highest()) : sum;
}

double tolerance(Rules rules, Format format, Mode mode) {
  if (format.type == Type_64f) return 1e-8;
  if (format.type == Type_8u) return mode.column == RemapColumnCubic ? 1.5 : 1.05;
  const bool tableWeights = mode.column == RemapColumnLanczos3 && rules != Rules::Sse2;
  // Noise in these formats spans 65536 values, so the 20 granted to Lanczos in the later builds is
  // still a small error.
  return tableWeights ? 20 : format.isInteger() ? 1.01 : 0.05;
}

// All builds against the reference; the later ones must also agree to the bit.
void checkKernel(Format format, Mode mode, Bounds bounds) {
  const ImageSize dstSize = {19, 6};
  const Image src = noiseImage(format, {9, 8}, 1), old = noiseImage(format, dstSize, 2);
  std::vector<Point> points = pointsAround(bounds, dstSize.width * dstSize.height);
  // Fixed points replace the first five random ones: infinities, a coordinate far beyond int32_t,
  // and the first and last pixel of the source.
  std::ranges::copy(std::vector<Point>{{INFINITY, 0}, {0, -INFINITY}, {0x1p40, 0}, {0, 0}, {8, 7}}, points.begin());
  const Maps maps(old, points);
  std::vector<std::optional<double>> expected;
  const std::vector<double> before = old.values();
  for (size_t i = 0; i < before.size(); ++i) {
    // Values are listed pixel by pixel, so i divided by the elements per pixel is the point, and
    // the remainder is the element.
    expected.push_back(reference(mode, src, bounds, points[i / format.elements()], i % format.elements(), before[i]));
  }

  std::vector<double> previous;
  for (const auto& build : ALL_BUILDS(RemapImage)) {
    const Image dst = noiseImage(format, dstSize, 2);
    run(kernelOf(build.rules, format, mode), src, bounds, maps, dst);
    const std::vector<double> actual = dst.values();
    for (size_t i = 0; i < actual.size(); ++i) {
      const Point point = points[i / format.elements()];
      // An element without a reference value must be exactly what it was, hence the tolerance of
      // 0.
      ASSERT_NEAR(actual[i], expected[i].value_or(before[i]), expected[i] ? tolerance(build.rules, format, mode) : 0)
          << build.name << " at " << point.x << ", " << point.y;
    }
    // SSE2 and SSSE3 are exempt, the first because it follows other rules, the second because it
    // is the first to be compared with. SSE4.1 is then held to SSSE3, and AVX to SSE4.1.
    ASSERT_TRUE(build.rules <= Rules::Ssse3 || actual == previous) << build.name;
    previous = actual;
  }
}

class EveryRemapMode : public testing::TestWithParam<std::tuple<int, bool>> {
 protected:
  const Mode mode = {RemapModeColumn(std::get<0>(GetParam())), std::get<1>(GetParam())};
};

TEST_P(EveryRemapMode, FollowsItsFormulaAndWritesNothingElse) {
  for (const Format& format : kFormats) {
    SCOPED_TRACE(format.name);
    // The whole source, a part of its inside, a single column and a single row.
    for (const Bounds bounds : {Bounds{0, 0, 8, 7}, {2, 1, 5, 4}, {0, 0, 0, 7}, {0, 0, 8, 0}}) {
      checkKernel(format, mode, bounds);
    }
  }
}

TEST_P(EveryRemapMode, SkipsNanUnlessItsBuildMarksIt) {
  for (const Format& format : kFormats) {
    for (const auto& build : ALL_BUILDS(RemapImage)) {
      SCOPED_TRACE(std::string(build.name) + " " + format.name);
      // In these kernels a NaN passes for a point inside, and the result is written: 0 for
      // integers, NaN for floats.
      const bool marks =
          build.rules != Rules::Sse2 && !mode.smooth &&
          (mode.column == RemapColumnCatmullRom || (mode.column == RemapColumnLanczos3 && format.type != Type_64f));
      const Image src = flatImage(format, {6, 6}, 9), dst = flatImage(format, {5, 1}, 7);
      const Maps maps(dst, {{NAN, 2}, {2, NAN}, {NAN, NAN}, {NAN, 5.5}, {-0.5, NAN}});
      run(kernelOf(build.rules, format, mode), src, whole(src), maps, dst);
      for (int32_t i = 0; i < 5; ++i) {
        // The last two points have their other coordinate outside the bounds, so they are skipped
        // in every build.
        const double expected = !marks || i >= 3 ? 7 : format.isInteger() ? 0 : NAN;
        EXPECT_TRUE(std::isnan(expected) ? std::isnan(dst.at(i)) : dst.at(i) == expected) << i;
      }
    }
  }
}

// The end of the range is exclusive: columns 0 to 4, each plain and smooth.
INSTANTIATE_TEST_SUITE_P(Column, EveryRemapMode, testing::Combine(testing::Range(0, 5), testing::Bool()));

TEST(RemapKernels, RoundAsTheirBuildDoes) {
  struct Case {
    Format format;
    Mode mode;
    std::vector<double> columns;
    Point point;
    // The result of the SSE2 build, and the one shared by SSSE3, SSE4.1 and AVX.
    double sse2, later;
    double old = 0;
  };
  // The largest floats below 0.5, 1 and 2. Adding 0.5 to the first gives 1 in single precision,
  // which is how nearest can land on column 1.
  const double belowHalf = 0x1.fffffep-2, belowOne = 0x1.fffffep-1, belowTwo = 0x1.fffffep0;
  // 2^-130 is subnormal as a float, so it shows where a build flushes such values to 0.
  const std::vector<double> ramp = {0, 10, 20, 30, 40, 50}, fives(6, 5), tiny(6, 0x1p-130), minus100(6, -100);
  // Most cases sit on or next to a tie. The 16u C3 mix of 101 and 202 is 151.5, which SSE2 cuts to
  // 151 and the later builds round to 152. In the band, 100 blended by half over an old 101 is
  // 100.5, and it ends as 101 or 100.
  const Case cases[] = {
      {FORMAT(8u, AC4), kNearest, ramp, {2.5, 1}, 30, 30},
      {FORMAT(8u, AC4), kNearest, ramp, {belowHalf, 1}, 10, 10},
      {FORMAT(8u, AC4), smooth(kNearest), ramp, {belowHalf, 1}, 0, 10},

      {FORMAT(8u, C1), kLinear, {10, 20}, {0.25, 1}, 12, 12},
      {FORMAT(8u, C1), kLinear, {100, 101}, {0.99, 1}, 100, 100},
      {FORMAT(8u, C1), smooth(kLinear), {10, 20}, {0.25, 1}, 13, 12},
      {FORMAT(8u, C1), smooth(kLinear), {6, 1}, {0.100006103515625, 1}, 5, 5},
      {FORMAT(16u, C3), kLinear, {2, 3}, {0.5, 1}, 2, 2},
      {FORMAT(16u, C3), smooth(kLinear), {101, 202}, {0.5, 1}, 151, 152},
      {FORMAT(16s, C1), kLinear, {-4, -3}, {0.5, 1}, -3, -4},
      {FORMAT(16s, C1), kLinear, {0, 100, 200}, {belowOne, 1}, 99, 100},
      {FORMAT(32f, C1), kLinear, {1, 1e-8}, {1, 1}, 1e-8f, 1e-8f},  // by weights
      {FORMAT(32f, P3), kLinear, {1, 1e-8}, {1, 1}, 0, 0},          // by differences
      {FORMAT(64f, C1), kLinear, {1, 0, 0}, {1 - 0x1p-30, 1}, 0, 0x1p-30},

      {FORMAT(8u, AC4), kCubic, {0, 255, 0, 255}, {1.3, 1}, 185, 185},
      {FORMAT(8u, AC4), smooth(kCubic), {0, 255, 0, 255}, {1.3, 1}, 186, 186},
      {FORMAT(8u, C1), kCubic, {0, 0, 255, 255}, {1.5, 1.5}, 128, 128},
      {FORMAT(16u, C1), kCubic, {0, 4, 4, 0}, {1.5, 1}, 4, 4},
      {FORMAT(16u, C1), smooth(kCubic), {0, 4, 4, 0}, {1.5, 1}, 5, 4},
      {FORMAT(16s, C1), kCubic, {0, -4, -4, 0}, {1.5, 1}, -5, -4},
      {FORMAT(32f, C1), kCubic, {1, 0, 0, 0}, {3, 1}, -0x1p-24, -0x1p-24},
      {FORMAT(64f, C1), kCubic, {1, 0, 0, 0}, {3, 1}, 0x1p-53, 0x1p-53},

      {FORMAT(8u, AC4), kCatmullRom, {0, 100, 100, 0}, {1.5, 1}, 113, 112},
      {FORMAT(8u, AC4), kCatmullRom, {0, 200, 0, 0}, {0.5, 1}, 113, 113},
      {FORMAT(16s, C1), kCatmullRom, minus100, {0.3, 0.3}, -100, -100},
      {FORMAT(32f, C1), kCatmullRom, tiny, {2, 2}, 0, 0x1p-130},
      {FORMAT(32f, C1), kCatmullRom, tiny, {0, 2}, 0, 0},

      {FORMAT(8u, C1), kLanczos3, {0, 0, 255, 0, 0, 0}, {2.5, 2}, 156, 156},
      {FORMAT(8u, C1), kLanczos3, {0, 0, 0, 9, 9, 9}, {2.5, 2}, 4, 4},  // by the sine just below 4.5, later a tie
      {FORMAT(16s, P4), smooth(kLanczos3), minus100, {0.3, 0.3}, -100, -100},
      {FORMAT(32f, C1), kLanczos3, fives, {2.5, 2}, 5, 5},
      {FORMAT(32f, C4), kLanczos3, fives, {2.5, 2}, 5, 5.0000005f},

      // Taps and fraction must agree where the nudge in single precision reaches 2 and the one in double doesn't.
      {FORMAT(8u, C1), kCatmullRom, ramp, {belowTwo, 0.5}, 20, 20},
      {FORMAT(8u, C1), kLanczos3, ramp, {belowTwo, 0.5}, 20, 20},

      // The band.
      {FORMAT(8u, AC4), smooth(kNearest), {100, 0}, {-0.5, 1}, 101, 100, 101},
      {FORMAT(8u, C3), smooth(kLinear), {10, 0}, {-0.5, 1}, 16, 16, 21},
      {FORMAT(8u, P3), smooth(kLinear), {10, 0}, {-0.5, 1}, 16, 15, 21},
      {FORMAT(16s, P4), smooth(kLinear), {-10, 0}, {-0.5, 1}, -16, -15, -21},
      {FORMAT(64f, C1), smooth(kCatmullRom), fives, {-1, 1}, 1e-20, 0, 1e-20},
      {FORMAT(64f, C1), smooth(kLanczos3), fives, {-1, 1}, 1e-20, 1e-20, 1e-20},
  };
  for (const Case& c : cases) {
    for (const auto& build : ALL_BUILDS(RemapImage)) {
      const Image src = stripes(c.format, c.columns), dst = flatImage(c.format, {1, 1}, c.old);
      run(kernelOf(build.rules, c.format, c.mode), src, whole(src), Maps(dst, {c.point}), dst);
      EXPECT_EQ(dst.at(0), build.rules == Rules::Sse2 ? c.sse2 : c.later) << build.name << ", case " << &c - cases;
    }
  }
}

// The four rows contribute -B, 9, B and 1, where B swallows whatever is added to it.
TEST(RemapKernels, AddRowsInTheirLayoutsOrder) {
  // At y = 1.5 the weights are -1/16, 9/16, 9/16, -1/16, so B is 9 * 2^66. The result reveals the
  // order: (-B + 9) + (B + 1) is 0, adding from top to bottom gives 1, and letting the two B
  // cancel first gives 10.
  const double rows[] = {9 * 0x1p70, 16, 0x1p70, -16};
  const std::tuple<Format, double, double> cases[] = {{FORMAT(32f, C1), 0, 10}, {FORMAT(32f, C3), 0, 0},
                                                      {FORMAT(32f, P3), 1, 10}, {FORMAT(64f, C1), 0, 10},
                                                      {FORMAT(64f, C3), 0, 1},  {FORMAT(64f, P3), 1, 10}};
  for (const auto& [format, sse2, later] : cases) {
    const Image src(format, {4, 4}, [&](int32_t, int32_t y, int32_t) { return rows[y]; });
    for (const auto& build : ALL_BUILDS(RemapImage)) {
      const Image dst = flatImage(format, {1, 1}, 7);
      run(kernelOf(build.rules, format, kCatmullRom), src, whole(src), Maps(dst, {{1, 1.5}}), dst);
      EXPECT_EQ(dst.at(0), build.rules == Rules::Sse2 ? sse2 : later) << build.name << " " << format.name;
    }
  }
}

// AC4 has a vector kernel of its own; C4 runs the plain one.
TEST(RemapKernels, MixFourPixelsExactlyLikeOne) {
  const Bounds bounds = {1, 0, 30, 19};
  const ImageSize dstSize = {303, 200};
  const auto extremes = [](int32_t x, int32_t y, int32_t e) {
    // The first channel is a checkerboard of 0 and 255, the steepest change a mix can meet.
    return e == 0 ? (x + y) % 2 * 255 : (x * x * 71 + y * y * 113 * e) % 256;
  };
  // A width of 303 leaves three pixels over after groups of four.
  const Image src(FORMAT(8u, C4), {31, 20}, extremes), expected = flatImage(FORMAT(8u, C4), dstSize, 77);
  const Maps maps(expected, pointsAround(bounds, dstSize.width * dstSize.height));
  run(RemapLinear_8u_C4_Sse2, src, bounds, maps, expected);
  std::vector<double> values = expected.values();
  // The C4 kernel has written the fourth channel too, while AC4 must leave it at 77.
  for (size_t i = 3; i < values.size(); i += 4) values[i] = 77;
  for (const auto& build : ALL_BUILDS(RemapLinear_8u_AC4)) {
    const Image dst = flatImage(FORMAT(8u, C4), dstSize, 77);
    run(build.call, src, bounds, maps, dst);
    EXPECT_TRUE(dst.values() == values) << build.name;
  }
}

// As a float, the last column of this source is the one behind it.
TEST(RemapKernels, StayInsideASourceTooWideForFloats) {
  // 2^24 + 3 is odd and has no float of its own; it rounds to 2^24 + 4, one past the last column.
  const int32_t maxX = (1 << 24) + 3;
  const Guarded<> src(std::vector<uint8_t>(maxX + 1, 5));
  const float x = float(maxX), y = 0;
  for (const auto& build : ALL_BUILDS(RemapImage)) {
    for (const Mode mode : {kNearest, kLinear, smooth(kNearest), smooth(kLinear), kCubic, kCatmullRom, kLanczos3}) {
      uint8_t dst = 0;
      // The source step of 0 makes all six rows the same memory, so a single row of bytes serves
      // every window height.
      kernelOf(build.rules, FORMAT(8u, C1), mode)(src.data(), 0, &dst, 1, &x, 4, &y, 4, 1, 1, 0, 0, maxX, 5, maxX, 5);
      EXPECT_EQ(dst, 5) << build.name << ", column " << mode.column;
    }
  }
}

TEST(RemapKernels, CubicTakesBoundsBeyondTheSource) {
  for (const Format& format : kFormats) {
    for (const auto& build : ALL_BUILDS(RemapImage)) {
      const Image src = flatImage(format, {4, 4}, 200), dst = flatImage(format, {4, 1}, 0);
      // All four points are within the bounds but beyond the source, where cubic extrapolates. Its
      // weights still add up to 1, so a flat 200 stays 200, and a skipped point would show as 0.
      const Maps maps(dst, {{-1, -1}, {4, 4}, {-0.3, 3.7}, {1, -1}});
      run(kernelOf(build.rules, format, kCubic), src, {-1, -1, 4, 4}, maps, dst);
      for (int32_t i = 0; i < 4; ++i) EXPECT_NEAR(dst.at(i), 200, 0.01) << build.name << " " << format.name;
    }
  }
}

}  // namespace
}  // namespace vantrel
