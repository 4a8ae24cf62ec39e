// The Sobel filters and their size queries.
#include "primitives/edges/edges.h"
#include "primitives/edges/sobel_passes.h"
#include "tests/edges/reference.h"

namespace vantrel {
namespace {

// Every build of the dx and dy filters is held against a plain sum over the bordered image. The
// checks inside are fatal, so a caller that loops wraps the call in ASSERT_NO_FATAL_FAILURE to
// stop at the first bad case.
void expectDerivatives(int width, int height, int maskCode, int borderType) {
  SCOPED_TRACE(testing::Message() << width << " x " << height << ", mask " << maskCode << ", border " << borderType);
  const Weights slope = maskCode == Mask3x3 ? Weights{-1, 0, 1} : Weights{-1, -2, 0, 2, 1};
  const Weights smooth = maskCode == Mask3x3 ? Weights{1, 2, 1} : Weights{1, 4, 6, 4, 1};
  // The border has to reach half a mask beyond the image: 3 / 2 = 1 pixel for the 3x3 mask, 5 / 2
  // = 2 for the 5x5.
  const BorderedImage image(width, height, slope.size() / 2, borderType);
  int32_t size = 0;
  // One buffer, sized by the dx query, serves both derivatives, so the dy filters must get by with
  // it too.
  ASSERT_EQ(GetSobelDxBufferSize(width, height, maskCode, &size), StatusOk);
  const Guarded<> buffer(size, RandomInt(0, 63));

  // Dy is dx with the weights along the row and down the column swapped. A failed assertion leaves
  // only this lambda, so the other derivative is still checked.
  const auto check = [&](const std::vector<Build<SobelFilter>>& builds, const Weights& across, const Weights& down) {
    std::vector<int16_t> expected;
    for (int y = 0; y < height; ++y) std::ranges::copy(image.filtered(y, across, down), std::back_inserter(expected));
    for (const auto& build : builds) {
      const GuardedRows<int16_t> dst(width, height);
      ASSERT_EQ(build.call(image.pixels(), image.step, dst.row(0), dst.step, width, height, maskCode, borderType,
                           image.kBorderValue, buffer.data()),
                StatusOk);
      ASSERT_EQ(dst.contents(), expected) << build.name;
    }
  };
  check(ALL_BUILDS(FilterSobelDxBorder), slope, smooth);
  check(ALL_BUILDS(FilterSobelDyBorder), smooth, slope);
}

TEST(Sobel, MatchesThePlainSumUnderEveryBorder) {
  // In sizes below the mask's own, one sum can reach over the border on both sides. Widths 16 to
  // 18 lie around a multiple of sixteen.
  const int sizes[][2] = {{1, 1}, {2, 1},  {1, 2},  {2, 2},  {3, 3},  {4, 5},
                          {5, 4}, {16, 1}, {17, 2}, {18, 3}, {1, 19}, {53, 8}};
  for (const int rule : {0, 1, 2, 3, 4, 6}) {
    // The rule sits in the low four bits and the flags in the four above: 6 rules, 16 flag sets,
    // 12 sizes and 2 masks make 2304 combinations.
    for (int flags = 0; flags <= 0xF0; flags += 0x10) {
      for (const auto& [width, height] : sizes) {
        for (const int maskCode : {Mask3x3, Mask5x5}) {
          ASSERT_NO_FATAL_FAILURE(expectDerivatives(width, height, maskCode, rule | flags));
        }
      }
    }
  }
}

TEST(Sobel, ChangesEnginesUnnoticedOnLargeImages) { expectDerivatives(1024, 1024, Mask3x3, BorderMirror); }

TEST(Sobel, EnginesRunAnyPairOfPasses) {
  const BorderedImage image(21, 6, 1, BorderWrap);
  const int16_t kernel[] = {1, 8, 1};
  int32_t size = 0;
  GetSobelDxBufferSize(21, 6, Mask3x3, &size);
  for (const auto& build : ALL_BUILDS(SobelDxEngine)) {
    const Guarded<> buffer(size);
    const GuardedRows<int16_t> dst(21, 6);
    build.call(image.pixels(), image.step, dst.row(0), dst.step, 21, 6, kernel, 3, kernel, 3, BorderWrap, 0,
               buffer.data(), /*Split181*/ 10, /*SplitCombine3*/ 7);
    for (int y = 0; y < 6; ++y) {
      // With {1, 8, 1} for both passes the result is twice the four diagonal neighbours less eight
      // times the centre. These weights add up to 0, so a flat area of 100 gives 4 * 200 - 800 =
      // 0.
      std::vector<int16_t> expected = image.filtered(y, {2, 0, 2}, {1, 0, 1});
      for (int x = 0; x < 21; ++x) expected[x] -= 8 * image.at(x, y);
      EXPECT_EQ(dst.contents(y), expected) << build.name;
    }
  }
}

TEST(Sobel, ChecksItsArgumentsInOrder) {
  constexpr int32_t kTooWide = 40'000'000;
  // Mask 44 and border 5 are both invalid, so rows that carry them also show the order of the
  // checks: size, step, step multiple, border, mask. The width of 40 million is refused only once
  // the mask has passed. In the fifth row twice the width is 2^31, too much for an int32_t, and
  // the step must still count as too short.
  const struct {
    int32_t srcStep, dstStep, width, height, maskCode, borderType;
    Status status;
  } cases[] = {
      {0, 0, 0, 1, 44, 5, StatusBadSize},
      {0, 0, 1, 0, 44, 5, StatusBadSize},
      {1, 5, 2, 1, 44, 5, StatusBadStep},
      {2, 3, 2, 1, 44, 5, StatusBadStep},
      {1 << 30, 2, 1 << 30, 1, 33, 1, StatusBadStep},
      {2, 5, 2, 1, 44, 5, StatusBadStepMultiple},
      {2, 4, 2, 1, 44, 5, StatusBadArgument},
      {2, 4, 2, 1, 33, 0xF7, StatusBadArgument},
      {2, 4, 2, 1, 33, 0x101, StatusBadArgument},
      {kTooWide, 2 * kTooWide, kTooWide, 1, 44, 1, StatusBadMaskSize},
      {kTooWide, 2 * kTooWide, kTooWide, 1, 33, 1, StatusBadSize},
      {2, 4, 2, 1, 33, 0x111, StatusOk},
      {2, 4, 2, 1, 33, 0x10001, StatusOk},
  };
  // Two zero pixels lie before the row, so a read to its left finds zeros as well.
  const uint8_t pixels[4] = {}, *src = pixels + 2;
  uint8_t buffer[2000];
  for (const auto& builds : {ALL_BUILDS(FilterSobelDxBorder), ALL_BUILDS(FilterSobelDyBorder)}) {
    for (const auto& build : builds) {
      int16_t dst[2];
      // Sizes and border are bad here too, which shows that null pointers are noticed first.
      EXPECT_EQ(build.call(nullptr, 0, dst, 0, 0, 0, 0, 5, 0, buffer), StatusNullPointer);
      EXPECT_EQ(build.call(src, 0, nullptr, 0, 0, 0, 0, 5, 0, buffer), StatusNullPointer);
      EXPECT_EQ(build.call(src, 0, dst, 0, 0, 0, 0, 5, 0, nullptr), StatusNullPointer);
      for (const auto& c : cases) {
        // The marker 7 must survive a refused call. An accepted one turns it into 0, the
        // derivative of an all-zero image.
        dst[0] = 7;
        EXPECT_EQ(build.call(src, c.srcStep, dst, c.dstStep, c.width, c.height, c.maskCode, c.borderType, 0, buffer),
                  c.status)
            << build.name << ", case " << &c - cases;
        EXPECT_EQ(dst[0], c.status == StatusOk ? 0 : 7);
      }
    }
  }
}

TEST(Sobel, ReportsBufferSizes) {
  // The row with 2184 has to stay last, since the refused queries below must leave that value in
  // `size`.
  const int32_t sizes[][3] = {{640, 55, 40376}, {1, 55, 1544},  {5, 55, 1592}, {17, 55, 2536},
                              {1, 33, 1320},    {16, 33, 1464}, {17, 33, 2184}};
  for (const auto query : GetSobelDyBufferSize.slots) {
    int32_t size = 0;
    for (const auto& [width, maskCode, expected] : sizes) {
      EXPECT_EQ(query(width, 480, maskCode, &size), StatusOk);
      EXPECT_EQ(size, expected);
    }
    EXPECT_EQ(query(0, 0, 44, nullptr), StatusNullPointer);
    EXPECT_EQ(query(1, 0, 44, &size), StatusBadSize);
    EXPECT_EQ(query(1, 1, 44, &size), StatusBadMaskSize);
    EXPECT_EQ(query(INT32_MAX, 1, 55, &size), StatusBadSize);
    EXPECT_EQ(size, 2184);
  }

  int32_t kernelPart = 0, rowPart = 0;
  EXPECT_EQ(SobelKernelPartSize_Sse2(640, 1, 5, &kernelPart), StatusOk);
  EXPECT_EQ(SobelRowPartSize_Sse2(640, 1, 5, &rowPart), StatusOk);
  EXPECT_EQ(SobelKernelPartSize_Sse2(640, 1, 0, &kernelPart), StatusBadSize);
  EXPECT_EQ(SobelRowPartSize_Sse2(0, 1, 5, nullptr), StatusNullPointer);
  // Read only after the refused call with a last argument of 0, which must leave the earlier 324
  // alone.
  EXPECT_EQ(kernelPart, 324);
  EXPECT_EQ(rowPart, 7744);
}

}  // namespace
}  // namespace vantrel
