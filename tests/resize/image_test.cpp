// The pictures that ResizeImage makes, in every mode and with every flag.
#include "primitives/core/numbers.h"
#include "tests/resize/resampling.h"

namespace vantrel {
namespace {

// Tests pick from this by round % 4, so a number of rounds that is a multiple of 4 tries each flag
// equally often.
constexpr int32_t kFlags[] = {0, InterpolationFlagSmoothEdge, InterpolationFlagFadeEdge, InterpolationFlagAntialias};

// The rectangle from the reference, and around it what the edge flags ask for: a pixel's share of the mapped region.
TestFrame expectedPicture(const TestFrame& src, TestFrame dst, const ResizeContext& c) {
  // The destination came in by value, so the pixels for which Resample makes no call keep the
  // background, and the caller's copy stays as it was.
  Resample({src.width, src.height}, c, [&](int32_t x, int32_t y, const auto& valueOf) {
    for (int k = 0; k < 4; ++k) {
      dst.at(x, y)[k] = halfUp<uint8_t>(valueOf([&](int i, int j) { return src.at(i, j)[k]; }));
    }
  });
  if (!c.smoothEdge && !c.fadeEdge) return dst;
  // The length of pixel i's overlap with min..max, where a negative overlap becomes 0. For a
  // region 0.25..2.25, pixels 0, 1 and 2 get 0.75, 1 and 0.25.
  const auto covered = [](double i, double min, double max) { return clamp(minOf(i + 1, max) - maxOf(i, min), 0, 1); };
  for (int32_t y = 0; y < dst.height; ++y) {
    for (int32_t x = 0; x < dst.width; ++x) {
      const double share = covered(x, c.xMin, c.xMax) * covered(y, c.yMin, c.yMax);
      // A pixel of the ring takes the colour of the nearest pixel in the rectangle. Pixels inside
      // clamp to themselves.
      const Pixel edge = dst.at(clamp(x, c.dstX, c.dstX + c.dstWidth - 1), clamp(y, c.dstY, c.dstY + c.dstHeight - 1));
      // A share of 0 must leave the pixel alone: with the fade flag the blend below would
      // otherwise turn the whole background black.
      for (int k = 0; share > 0 && k < 4; ++k) {
        dst.at(x, y)[k] = halfUp<uint8_t>(share * edge[k] + (1 - share) * (c.fadeEdge ? 0 : dst.at(x, y)[k]));
      }
    }
  }
  return dst;
}

class ResizeMode : public testing::TestWithParam<int32_t> {};

TEST_P(ResizeMode, ComesWithinOneOfTheReferenceInEveryBuild) {
  const int32_t mode = GetParam();
  // These two modes answer the antialias flag with StatusFlagIgnored, but they still have to draw
  // the picture.
  const bool hasNoFilter = mode == InterpolationNearest || mode == InterpolationSuper;
  for (int round = 0; round < 240; ++round) {
    const ResizeCall call = RandomCall(mode | kFlags[round % 4]);
    const ResizeContext context = call.context();
    // Source and background are drawn once for each round, outside the loop over builds, so all
    // builds are held to the same picture.
    const TestFrame src = RandomFrame(call.srcSize.width, call.srcSize.height), before = RandomFrame(40, 40);
    const TestFrame expected = expectedPicture(src, before, context);
    for (const auto& build : ALL_BUILDS(ResizeImage)) {
      SCOPED_TRACE(testing::Message() << build.name << " round " << round);
      TestFrame dst = before;
      ASSERT_EQ(call.run(build, src, dst), context.antialias && hasNoFilter ? StatusFlagIgnored : StatusOk);
      // Builds may round differently, hence the tolerance of 1. Linear has its own test below that
      // allows none.
      ASSERT_TRUE(SameFrame(dst, expected, 1));
    }
  }
}

// Needs no reference: the same call runs once on plain frames and once on rows stored in a random
// layout, and both results must match to the last value.
TEST_P(ResizeMode, TakesOddAndNegativeSteps) {
  const auto anyLayout = [] { return RowLayout{RandomInt(0, 7), RandomInt(0, 1) == 1, RandomInt(0, 7)}; };
  for (int round = 0; round < 80; ++round) {
    const ResizeCall call = RandomCall(GetParam() | kFlags[round % 4]);
    const TestFrame src = RandomFrame(call.srcSize.width, call.srcSize.height), before = RandomFrame(40, 40);
    const StoredFrame from(src, anyLayout());
    for (const auto& build : ALL_BUILDS(ResizeImage)) {
      TestFrame after = before;
      call.run(build, src, after);
      const StoredFrame to(before, anyLayout());
      // Calls the build directly, since run would not use the steps of these layouts. The buffer
      // is asked for by the build's rules because its size differs between builds.
      build.call(from.data(), call.srcSize, from.step, call.srcRoi, to.data(), to.step, call.dstRoi, call.xFactor,
                 call.yFactor, call.xShift, call.yShift, call.interpolation, call.buffer(build.rules).data());
      // Compares whole frames, so a write outside the rectangle fails too.
      ASSERT_TRUE(SameFrame(to.frame(), after)) << build.name << " round " << round;
    }
  }
}

INSTANTIATE_TEST_SUITE_P(Mode, ResizeMode, testing::Values(1, 2, 4, 5, 6, 7, 8, 16), testing::PrintToStringParamName());

// The two taps of a linear position, and the second one's weight in 16384ths.
struct LinearTaps {
  LinearTaps(int32_t d, double invFactor, double offset, int32_t srcCount) {
    // Positions count from pixel centres. Destination 0 at an inverse factor of 0.5 and offset 0
    // gives 0.25 - 0.5 = -0.25, so first is -1, the weight is 0.75 * 16384 = 12288, and the
    // position is in the band.
    const double position = (d + 0.5) * invFactor + (offset - 0.5);
    first = int32_t(std::floor(position));
    // The small addend keeps a product that lands just under a whole number from being cut to the
    // one below.
    weight = int32_t((position - first) * 16384 + 1e-7);
    // In the band one of the two taps lies outside the source.
    inBand = first < 0 || first >= srcCount - 1;
  }
  // The result is scaled by 16384. A byte gives at most 255 * 16384 = 4177920, so a second mix
  // needs a shift first or it would overflow 32 bits.
  int32_t mix(int32_t a, int32_t b) const { return a * (16384 - weight) + b * weight; }

  int32_t first, weight;
  bool inBand;
};

// Rounded once in a band, twice in the interior.
uint8_t exactLinear(const TestFrame& src, LinearTaps x, LinearTaps y, int k) {
  // The taps may be -1 or one past the end here, so the source has to be read through nearest and
  // not through at.
  const auto across = [&](int32_t row) {
    return x.mix(src.nearest(x.first, row)[k], src.nearest(x.first + 1, row)[k]);
  };
  // Both rows are the same edge row, so the vertical weight drops out. Testing y first settles the
  // corners this way too.
  if (y.inBand) return uint8_t((across(y.first) + 8192) >> 14);
  // Both taps of a row are the same pixel p, so across gives exactly 16384 * p and the shift by 14
  // loses nothing.
  if (x.inBand) return uint8_t((y.mix(across(y.first) >> 14, across(y.first + 1) >> 14) + 8192) >> 14);
  // The first rounding keeps 6 of the 14 fraction bits. The vertical weights add 14, which makes
  // 20, so half a unit is 1 << 19.
  return uint8_t((y.mix((across(y.first) + 128) >> 8, (across(y.first + 1) + 128) >> 8) + (1 << 19)) >> 20);
}

TEST(ResizeImage, LinearIsExactInEveryBuild) {
  for (int round = 0; round < 400; ++round) {
    const ResizeCall call = RandomCall(InterpolationLinear);
    const ResizeContext c = call.context();
    const TestFrame src = RandomFrame(call.srcSize.width, call.srcSize.height), before = RandomFrame(40, 40);
    TestFrame expected = before;
    for (int32_t y = c.dstY; y < c.dstY + c.dstHeight; ++y) {
      for (int32_t x = c.dstX; x < c.dstX + c.dstWidth; ++x) {
        const LinearTaps across(x, c.xInvFactor, c.xOffset, src.width), down(y, c.yInvFactor, c.yOffset, src.height);
        for (int k = 0; k < 4; ++k) expected.at(x, y)[k] = exactLinear(src, across, down, k);
      }
    }
    for (const auto& build : ALL_BUILDS(ResizeImage)) {
      TestFrame dst = before;
      call.run(build, src, dst);
      ASSERT_TRUE(SameFrame(dst, expected)) << build.name << " round " << round;
    }
  }
}

// In the first case the region is 0.25..2.25 by 0.5..2.5. Its corner pixel has a share of 0.75 *
// 0.5 = 0.375: smooth gives 0.375 * 255 + 0.625 * 100 = 158, and fade gives 0.375 * 255 = 96. A
// shift of 1 leaves column 0 untouched, while 1 - 1e-12 gives it a tiny share and so fades it to
// 0. The last two cases pin the rounding: 0.49999994 still becomes 1, and 0.4999 becomes 0.
TEST(ResizeImage, EdgeFlagsCoverTheRingByItsShare) {
  const struct {
    int32_t flag;
    double xShift, yShift;      // of one pixel that is enlarged to two
    std::vector<uint8_t> rows;  // 3 x 3; the pixel is 255, on a background of 100
  } cases[] = {
      {InterpolationFlagSmoothEdge, 0.25, 0.5, {158, 178, 119, 216, 255, 139, 158, 178, 119}},
      {InterpolationFlagFadeEdge, 0.25, 0.5, {96, 128, 32, 191, 255, 64, 96, 128, 32}},
      {InterpolationFlagFadeEdge, 1, 0, {100, 255, 255, 100, 255, 255, 100, 100, 100}},
      {InterpolationFlagFadeEdge, 1 - 1e-12, 0, {0, 255, 255, 0, 255, 255, 100, 100, 100}},
      {InterpolationFlagFadeEdge, 2 - 0.49999994 / 255, 0, {100, 1, 255, 100, 1, 255, 100, 100, 100}},
      {InterpolationFlagFadeEdge, 2 - 0.4999 / 255, 0, {100, 0, 255, 100, 0, 255, 100, 100, 100}},
  };
  for (const auto& build : ALL_BUILDS(ResizeImage)) {
    for (const auto& [flag, xShift, yShift, rows] : cases) {
      TestFrame dst(3, 3, {100, 100, 100, 100}), expected = dst;
      for (int i = 0; i < 9; ++i) expected.pixels[i].fill(rows[i]);
      const ResizeCall call = {{1, 1}, {0, 0, 1, 1}, {0, 0, 3, 3}, 2, 2, xShift, yShift, InterpolationNearest | flag};
      EXPECT_EQ(call.run(build, TestFrame(1, 1, {255, 255, 255, 255}), dst), StatusOk);
      EXPECT_TRUE(SameFrame(dst, expected)) << build.name << " shift " << xShift;
    }
  }
}

}  // namespace
}  // namespace vantrel
