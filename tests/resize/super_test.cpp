// Supersampling: the means against exact areas, and the orders and roundings that decide their last bits.
#include "primitives/resize/super/super.h"

#include "primitives/resize/super/kernels.h"
#include "tests/resize/worker_support.h"

namespace vantrel {
namespace {

using SuperBuild = Build<ResizeSuperSignature>;

// With a buffer of exactly the stated need, at the worst address.
template <class T>
void supersample(const SuperBuild& build, const Image<T>& src, Image<T>& dst, const ResizeContext& context) {
  const Guarded<> buffer(ResizeSuperBufferNeed_Sse2(src.size, context, src.format.stride), 1);
  build.call(src.origin(), src.size, src.step(), dst.origin(), dst.step(), context, buffer.data(), src.format.stride,
             src.format.channels, kTypeCode<T>, src.format.planar);
}

// All elements of the shrunk image.
template <class T>
std::vector<T> shrunk(const SuperBuild& build, const Image<T>& src, Mapping mapping) {
  const ResizeContext context = ContextOf(src.size, mapping, InterpolationSuper);
  Image<T> dst(DstSizeOf(context), src.format);
  supersample(build, src, dst, context);
  return dst.elements.contents();
}

template <class T>
void expectAreaMeans(ImageSize size, Mapping mapping, PixelFormat format) {
  const Image<T> src(size, format);
  const ResizeContext context = ContextOf(size, mapping, InterpolationSuper);
  for (const auto& build : ALL_BUILDS(ResizeSuper)) {
    SCOPED_TRACE(testing::Message() << build.name << ", type " << kTypeCode<T> << ", " << format.channels << " of "
                                    << format.stride << ", factors " << mapping.xFactor << " " << mapping.yFactor
                                    << ", shifts " << mapping.xShift << " " << mapping.yShift);
    ExpectResampled<T>(src, context, [&](Image<T>& dst) { supersample(build, src, dst, context); });
  }
}

TEST(Super, EveryFormatGivesTheMeanOfTheCoveredArea) {
  const struct {
    ImageSize size;
    Mapping mapping;
  } kCases[] = {
      {{19, 5}, {1, 1}},
      {{21, 11}, {0.4, 0.7}},
      {{21, 11}, {0.5, 1 / 3.0}},             // whole ratios that reach past the right and the bottom
      {{13, 9}, {0.25, 0.25, 0.25, 0.25}},    // ... and start on a whole position outside the image
      {{20, 12}, {0.5, 0.5, 2.25, 1.25}},     // whole ratios that start within a pixel
      {{30, 20}, {0.5, 0.25, -3, -2}},        // a start well inside the image
      {{70, 3}, {1 / 18.5, 0.2, 0.3, 0.25}},  // long runs; one row with copies above and below
      {{76, 2}, {1 / 19.0, 0.25, 0, 0.25}},
      {{1, 1}, {0.01, 0.01, 0.495, 0.495}},  // nearly all of the footprint lies outside
      {{10, 6}, {0.4, 0.499999995}},         // the last share is too small to count: the last row must not be lost
      {{10, 6}, {0.499999995, 0.499999995}},
      {{12, 12}, {1 / 2.99999995, 1 / 2.99999995}},
      {{12, 8}, {0.5, 0.5, -0.999999975, -0.999999975}},  // a start just short of a whole position
  };
  for (const auto& [size, mapping] : kCases) {
    for (const PixelFormat format : {kC1, kC3, kAC4, kC4, kP3, kP4}) {
      expectAreaMeans<uint8_t>(size, mapping, format);
      expectAreaMeans<uint16_t>(size, mapping, format);
      expectAreaMeans<int16_t>(size, mapping, format);
      expectAreaMeans<float>(size, mapping, format);
    }
  }
}

TEST(Super, RatiosAndStartsAroundTheToleranceGiveTheMeanToo) {
  for (int i = 0; i < 300; ++i) {
    const auto factor = [] { return 1 / (RandomInt(4, 24) / 4.0 + RandomInt(-3, 3) * 4e-8); };
    const auto shift = [] { return RandomInt(-4, 8) / 4.0 + RandomInt(-2, 2) * 2e-8; };
    expectAreaMeans<uint8_t>({RandomInt(13, 30), RandomInt(13, 30)},
                             {std::min(factor(), 1.0), std::min(factor(), 1.0), shift(), shift()}, kC4);
  }
}

TEST(Super, EveryBlockKernelAveragesItsOwnBlock) {
  for (const int32_t width : {2, 4, 8, 16}) {
    for (const int32_t height : {2, 4, 8, 16}) {
      expectAreaMeans<float>({3 * width, 2 * height}, {1.0 / width, 1.0 / height}, kC1);
    }
  }
  EXPECT_EQ(gResizeSuperBlockTable_Sse41[1], ResizeSuperBlock2x4_32f_C1_Ssse3);
  EXPECT_EQ(gResizeSuperBlockTable_Sse41[5], ResizeSuperBlock4x4_32f_C1_Sse41);
}

TEST(Super, HalvesRoundAwayFromZero) {
  for (const auto& build : ALL_BUILDS(ResizeSuper)) {
    SCOPED_TRACE(build.name);
    EXPECT_EQ(shrunk(build, Image<uint8_t>(4, {0, 1, 2, 3}), {0.5, 1}), (std::vector<uint8_t>{1, 3}));
    EXPECT_EQ(shrunk(build, Image<int16_t>(6, {2, 3, -2, -3, 0, -1}), {0.5, 1}), (std::vector<int16_t>{3, -3, -1}));
    // A start within a pixel: the shares are 1/4, 1/2, 1/4.
    EXPECT_EQ(shrunk(build, Image<uint8_t>(3, {0, 5, 0}, kC4), {0.5, 1, -0.25}), std::vector<uint8_t>(4, 3));
    EXPECT_EQ(shrunk(build, Image<int16_t>(3, {0, -5, 0}), {0.5, 1, -0.25}), std::vector<int16_t>{-3});
  }
}

TEST(Super, WhiteStaysWhiteInHugeFootprints) {
  const auto white = [](int32_t width, int32_t height) {
    return Image<uint16_t>(width, std::vector<uint16_t>(width * height, 65535));
  };
  for (const auto& build : ALL_BUILDS(ResizeSuper)) {
    SCOPED_TRACE(build.name);
    EXPECT_EQ(shrunk(build, white(400, 400), {1 / 400.0, 1 / 400.0})[0], 65535);  // a block sum beyond 32 bits
    EXPECT_EQ(shrunk(build, white(400, 400), {1 / 400.5, 1 / 400.5})[0], 65535);  // a float sum rounded upwards
    EXPECT_EQ(shrunk(build, white(1, 131072), {1, 1 / 131072.0})[0], 65535);      // a column sum beyond 32 bits
  }
}

// A one added to 2^24 alone is lost, so how much of a run of ones survives tells the order of the additions.
TEST(Super, FloatsAreAddedInEachBuildsOwnOrder) {
  const struct {
    PixelFormat format;
    double ratio;
    int32_t ones;
    float survivors[4];  // by build
  } kCases[] = {
      {kC4, 12.5, 11, {6, 6, 10, 8}},  {kC3, 12.5, 11, {6, 6, 8, 0}},     {kC1, 12.5, 11, {8, 8, 8, 0}},
      {kC3, 16.5, 15, {8, 8, 12, 14}}, {kC1, 16.5, 15, {14, 14, 14, 14}}, {kC4, 12, 11, {6, 6, 8, 0}},
      {kAC4, 16, 15, {8, 8, 12, 14}},  {kC1, 8, 7, {6, 6, 6, 6}},
  };
  for (const auto& [format, ratio, ones, survivors] : kCases) {
    std::vector<float> row(std::ceil(ratio));
    row[0] = 0x1p24f;
    std::fill_n(&row[1], ones, 1);
    const Image<float> src(row.size(), row, format);
    ResizeContext context = ContextOf(src.size, {1 / ratio, 1}, InterpolationSuper);
    context.pixelArea = 1;
    for (const auto& build : ALL_BUILDS(ResizeSuper)) {
      Image<float> dst({1, 1}, format);
      supersample(build, src, dst, context);
      EXPECT_EQ(dst.at(0, 0, 0) - 0x1p24f, survivors[int(build.rules)]) << build.name << ", ratio " << ratio;
    }
  }
}

TEST(Super, OnlySse2CrossesTheLanesOfOneChannel) {
  // (0 + 2) + (1 + 3) cancels the large values before they swallow the ones.
  const std::vector<float> lanes = {0x1p25f, 1, -0x1p25f, 1};
  std::vector<float> run(8), blocks(12 * 4);
  std::ranges::copy(lanes, run.begin());
  for (int block = 0; block < 3; ++block) std::ranges::copy(lanes, &blocks[4 * block]);
  for (const auto& build : ALL_BUILDS(ResizeSuper)) {
    SCOPED_TRACE(build.name);
    const float sum = build.rules == Rules::Sse2 ? 2 : 0;
    EXPECT_EQ(shrunk(build, Image<float>(8, run), {0.125, 1}), std::vector{sum / 8});
    // The 4 x 4 block without a partner crosses them in every build.
    EXPECT_EQ(shrunk(build, Image<float>(12, blocks), {0.25, 0.25}), (std::vector{sum / 16, sum / 16, 2.0f / 16}));
  }
}

TEST(Super, TheLastColumnsOfAFloatPlaneAreAddedInDouble) {
  std::vector<float> rows(3 * 17, 0x1p-24f);
  std::fill_n(rows.begin(), 17, 1);
  for (const auto& build : ALL_BUILDS(ResizeSuperSumRows_32f_C1)) {
    float sums[17];
    build.call(rows.data(), 17 * sizeof(float), 17, 3, sums, 1);
    EXPECT_EQ(sums[15], 1) << build.name;
    EXPECT_EQ(sums[16], 1 + 0x1p-23f) << build.name;
  }
}

TEST(Super, RowsOfSumsKeepTheirFourthElements) {
  const std::vector<int16_t> rows = {1, 2, 3, 4, 5, 6, 7, 8, -10, -20, -30, -40, -50, -60, -70, -80};
  const std::vector<int32_t> before = {0, 0, 0, 100, 0, 0, 0, 101, 0, 0, 0, 102, 0, 0, 0, 103, 0, 0, 0, 104};
  for (const auto& build : ALL_BUILDS(ResizeSuperSumRows_16s_C3)) {
    SCOPED_TRACE(build.name);
    const Guarded<int32_t> sums(before);
    build.call(rows.data(), 16, -1, 2, sums.data(), 4);
    EXPECT_EQ(sums.contents(), before);
    build.call(rows.data(), 16, 2, 2, sums.data(), 4);
    ALL_BUILDS(ResizeSuperExtendRow_C3)[int(build.rules)].call(sums.data(), 2, 2, 1, 4);
    EXPECT_EQ(sums.contents(), (std::vector{-9,  -18, -27, 100, -9,  -18, -27, 101, -9, -18, -27, 102,  //
                                            -45, -54, -63, 103, -45, -54, -63, 104}));
  }
}

TEST(Super, AFootprintBeyondCountingNeedsMoreThanAnyBuffer) {
  for (const Mapping mapping : {Mapping{1e-300, 1, 0.5, 0}, Mapping{1, 1e-12, 0, 0.5}}) {
    EXPECT_GT(ResizeSuperBufferNeed_Sse2({4, 4}, ContextOf({4, 4}, mapping, InterpolationSuper), 4), INT32_MAX);
  }
}

}  // namespace
}  // namespace vantrel
