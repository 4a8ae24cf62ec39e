// The kernels of the small windows and of the vector median, in every format and build.
#include "primitives/filters/median/median.h"
#include "tests/median/window_case.h"

namespace vantrel {
namespace {

// The extent of a window, and whether only its middle row and column count.
struct Shape {
  ImageSize box;
  bool cross = false;
};
// These names are also parts of kernel names. CHECK_KERNEL pastes the token into Median##window
// and passes the same token on as the shape, so a constant must be spelled like the window in its
// kernel.
constexpr Shape Horiz3 = {{3, 1}}, Horiz5 = {{5, 1}}, Vert3 = {{1, 3}}, Vert5 = {{1, 5}};
constexpr Shape Square3x3 = {{3, 3}}, Square5x5 = {{5, 5}}, Cross3x3 = {{3, 3}, true}, Cross5x5 = {{5, 5}, true};

// Runs each build over several widths and compares with the plain reference. The first `channels`
// elements of a pixel must be medians; the other elements up to `stride` and the gaps between rows
// must stay as they were.
template <class Element>
void expectMedians(const std::vector<Build<MedianKernel>>& builds, Shape shape, int stride, int channels) {
  for (const auto& build : builds) {
    // Small widths leave little or nothing for wide registers, 15 to 17 lie around a multiple of
    // 16, and 70 has a remainder after several blocks.
    for (const int width : {1, 2, 3, 4, 5, 6, 7, 8, 15, 16, 17, 70}) {
      WindowCase<Element> test({width, RandomInt(1, 27)}, shape.box, stride);
      // The kernels take no anchor, so they get the pixel at the middle of the first window: for
      // Horiz5 that is source(2, 0), with two pixels to its left.
      build.call(test.source(shape.box.width / 2, shape.box.height / 2), test.srcStep, test.dst.data(), test.dstStep,
                 width, test.size.height);
      // This ends only the helper, so the kernels that follow in the test still run.
      ASSERT_TRUE(test.gaveMedians(channels, shape.box, shape.cross)) << build.name;
    }
  }
}

// The type is pasted into the name of an element type, and the layout is a class that tells stride
// and channels. The semicolon belongs to the macro, so that uses can stand in a row.
#define CHECK(builds, window, type, layout) \
  expectMedians<Element_##type>(builds, window, layout::kStride, layout::kChannels);
#define CHECK_KERNEL(window, type, layout) CHECK(ALL_BUILDS(Median##window##_##type##_##layout), window, type, layout)
// One stem serves four times: as the name of the list and, with _C1 added, for the three builds in
// it.
#define CHECK_COLUMNS(stem, window, type) CHECK(BUILDS_NAMED(stem, stem##_C1, stem##_C1, stem##_C1), window, type, C1)
#define CHECK_COLUMN_KERNEL(window, type) CHECK_COLUMNS(Median##window##_##type, window, type)
// Braces don't hold macro arguments together. This list passes as one argument because its only
// comma is inside the parentheses of BUILD_OF; a second build in the braces would split it.
#define CHECK_MMX_KERNEL(window, type, layout) \
  CHECK({BUILD_OF(Sse2, Median##window##Mmx_##type##_##layout##_Sse2)}, window, type, layout)

TEST(MedianKernels, GiveTheMiddleValueOfEachChannel) { FOR_EACH_MEDIAN_KERNEL(CHECK_KERNEL); }

TEST(MedianKernels, DoSoUnderTheNamesOfSingleBuilds) {
  FOR_EACH_MEDIAN_COLUMN_KERNEL(CHECK_COLUMN_KERNEL);
  FOR_EACH_MEDIAN_MMX_KERNEL(CHECK_MMX_KERNEL);
}

TEST(MedianFixedCross, TakesTheCrossOfItsMaskCode) {
  for (const auto& build : ALL_BUILDS(MedianFixedCross)) {
    for (const int side : {3, 5}) {
      WindowCase<uint8_t> test({21, 3}, {side, side}, 4);
      // The mask code is the side written twice: 11 * 3 = 33 and 11 * 5 = 55.
      ASSERT_EQ(
          build.call(test.source(side / 2, side / 2), test.srcStep, test.dst.data(), test.dstStep, 21, 3, 11 * side),
          StatusOk);
      EXPECT_TRUE(test.gaveMedians(3, {side, side}, true)) << build.name;
    }
  }
}

// A vector is eight bytes, so it has eight lanes of uint8_t or four of int16_t. Each lane is
// sorted across the three vectors, independently of its neighbours.
template <class Element>
void expectSortedLanes(const std::vector<Build<MedianSortOfThree>>& builds) {
  using Lanes = std::array<Element, 8 / sizeof(Element)>;
  for (const auto& build : RunnableBuilds(builds)) {
    for (int round = 0; round < 20; ++round) {
      auto vectors = load<std::array<uint64_t, 3>>(RandomBytes(24).data());
      // Reads the vectors anew at each call, as they are captured by reference. The same lambda
      // thus gives the values before the sort and after it.
      const auto lane = [&](size_t i) {
        const auto lanes = load<std::array<Lanes, 3>>(&vectors);
        return std::array{lanes[0][i], lanes[1][i], lanes[2][i]};
      };
      std::vector<std::array<Element, 3>> expected;
      // All lanes must be saved before the call, which overwrites the vectors. The first vector
      // should then hold the smallest values and the third the largest.
      for (size_t i = 0; i < Lanes().size(); ++i) std::ranges::sort(expected.emplace_back(lane(i)));
      build.call(vectors[0], vectors[1], vectors[2]);
      for (size_t i = 0; i < expected.size(); ++i) ASSERT_EQ(lane(i), expected[i]) << build.name;
    }
  }
}

TEST(MedianSortOfThree, SortsEachLaneOnItsOwn) {
  expectSortedLanes<uint8_t>({BUILD_OF(Sse2, MedianNetwork3_8u_Mmx), BUILD_OF(Ssse3, MedianSort3_8u_Ssse3),
                              BUILD_OF(Sse41, MedianNetwork3_8u_Sse41), BUILD_OF(Avx, MedianNetworkSort3_8u_Avx)});
  expectSortedLanes<int16_t>({BUILD_OF(Sse2, MedianNetwork3_16s_Mmx), BUILD_OF(Ssse3, MedianSort3_16s_Ssse3),
                              BUILD_OF(Sse41, MedianNetwork3_16s_Sse41), BUILD_OF(Avx, MedianNetworkSort3_16s_Avx)});
}

// The reference for the vector median: it sums the absolute differences of a pixel to all pixels
// of the window over three channels, and takes the pixel with the smallest sum whole, so no
// colours are mixed.
template <class Element>
testing::AssertionResult gaveVectorMedians(WindowCase<Element>& test, int side) {
  return test.gave(3, [&](int x, int y, int channel) {
    // Cells are numbered row by row: with side 3, cell 5 is at x + 2, y + 1.
    const auto cell = [&](int i, int c) { return test.value(x + i % side, y + i / side, c); };
    // An int is wide enough: 25 pixels, 3 channels and a difference of at most 65535 make 4915125.
    std::vector<int> sums(side * side);
    for (int p = 0; p < side * side; ++p) {
      for (int q = 0; q < side * side; ++q) {
        for (int c = 0; c < 3; ++c) sums[p] += std::abs(cell(p, c) - cell(q, c));
      }
    }
    // min_element returns the first of equal sums, so ties go to the pixel that comes first in row
    // order. The kernels must break ties the same way.
    return cell(std::ranges::min_element(sums) - sums.begin(), channel);
  });
}

template <class Element>
void expectVectorMedians(const std::vector<Build<MedianVectorKernel>>& builds, int side) {
  for (const auto& build : builds) {
    for (int round = 0; round < 12; ++round) {
      // Odd widths go with pixels of three elements and even widths with four, since both follow
      // from the round.
      const int stride = 3 + round % 2;
      WindowCase<Element> test({1 + round, RandomInt(1, 3)}, {side, side}, stride);
      // Unlike the kernels of the small windows, these start from the top-left pixel of the first
      // window.
      build.call(test.source(0, 0), test.srcStep, test.dst.data(), test.dstStep, test.size.width, test.size.height,
                 stride);
      ASSERT_TRUE(gaveVectorMedians(test, side)) << build.name;
    }
  }
}

TEST(MedianFixedSquare, KernelsPickTheFirstPixelThatIsNearestToAllOthers) {
  expectVectorMedians<uint8_t>(ALL_BUILDS(MedianFixedSquare3x3_8u), 3);
  expectVectorMedians<uint8_t>(ALL_BUILDS(MedianFixedSquare5x5_8u), 5);
  expectVectorMedians<int16_t>(ALL_BUILDS(MedianFixedSquare3x3_16s), 3);
  expectVectorMedians<int16_t>(ALL_BUILDS(MedianFixedSquare5x5_16s), 5);
}

TEST(MedianFixedSquare, CentresItsWindow) {
  for (const auto& build : ALL_BUILDS(MedianFixedSquare)) {
    for (const int side : {3, 5}) {
      WindowCase<uint8_t> test({7, 2}, {side, side}, 4);
      // The entry gets the middle pixel and must itself go back by side / 2 pixels and rows to
      // where its kernels start.
      ASSERT_EQ(build.call(test.source(side / 2, side / 2), test.srcStep, test.dst.data(), test.dstStep, test.size,
                           11 * side),
                StatusOk);
      EXPECT_TRUE(gaveVectorMedians(test, side)) << build.name;
    }
  }
}

}  // namespace
}  // namespace vantrel
