// FilterMedian on all of its paths, and the checks of the entries.
#include "primitives/filters/median/median.h"
#include "tests/median/window_case.h"

namespace vantrel {
namespace {

// With a random anchor.
testing::AssertionResult filtersRight(FilterMedianSignature* filter, ImageSize size, ImageSize mask) {
  // Pixels are four bytes here while line-ups below compare three channels, so the fourth byte of
  // each pixel counts as one the filter must leave alone.
  WindowCase<uint8_t> test(size, mask, 4);
  // The anchor moves the source pointer and the argument alike, so the two cancel: the window of
  // pixel 0 begins at source(0, 0) for each anchor, and the expected medians don't depend on it.
  const int anchorX = RandomInt(0, mask.width - 1), anchorY = RandomInt(0, mask.height - 1);
  // A wrong status doesn't stop the helper, so the pixels are compared as well.
  EXPECT_EQ(filter(test.source(anchorX, anchorY), test.srcStep, test.dst.data(), test.dstStep, size.width, size.height,
                   mask.width, mask.height, anchorX, anchorY),
            StatusOk);
  return test.gaveMedians(3, mask) << ", window " << mask.width << " x " << mask.height;
}

TEST(FilterMedian, ServesEveryOddWindowAndAnchor) {
  for (const auto& build : ALL_BUILDS(FilterMedian)) {
    for (int maskW = 1; maskW <= 11; maskW += 2) {
      for (int maskH = 1; maskH <= 11; maskH += 2) {
        // For the widest mask of 11, widths 1 and 6 are narrower than the window and 19 is wider.
        for (const int width : {1, 6, 19}) {
          ASSERT_TRUE(filtersRight(build.call, {width, RandomInt(1, 5)}, {maskW, maskH})) << build.name;
        }
      }
    }
  }
}

// Strips overlap unless the width is a multiple of 64; rows go in pairs, through a ring of up to ten. The sorted
// columns of a strip go through a ring of sixteen.
TEST(FilterMedian, LargeSquaresHaveNoSeams) {
  for (const int side : {5, 7, 9}) {
    for (const int width : {3, 4, 5, 7, 8, 61, 63, 64, 65, 127, 128, 129, 600}) {
      // Heights 1 and 13 leave a last row without a partner, 2 does not.
      for (const int height : {1, 2, 13}) ASSERT_TRUE(filtersRight(FilterMedian_Sse2, {width, height}, {side, side}));
    }
  }
}

TEST(FilterMedian, LargeSquaresDoWithoutTheirWorkMemory) {
  for (const int side : {5, 7, 9}) {
    for (const size_t granted : {0, 1}) {
      AllocationWatch watch(granted);
      // The medians must still be right when memory is refused, so the filter needs a way that
      // does without it.
      EXPECT_TRUE(filtersRight(FilterMedian_Sse2, {20, 3}, {side, side}));
      // Without a request the refusal would not have been met, and the check above would prove
      // nothing.
      EXPECT_FALSE(watch.requests.empty());
      EXPECT_EQ(watch.liveBlocks, 0);
    }
  }
}

TEST(FilterMedian, ReportsAColumnWindowWithoutMemory) {
  WindowCase<uint8_t> test({5, 2}, {1, 7}, 4);
  AllocationWatch watch(0);
  EXPECT_EQ(FilterMedian(test.source(0, 0), test.srcStep, test.dst.data(), test.dstStep, 5, 2, 1, 7, 0, 0),
            StatusNoMemory);
  // The destination starts as a copy of the random bytes in expected, and gave() was not called to
  // put medians there, so equality means that the failed call wrote nothing.
  EXPECT_EQ(test.dst.contents(), test.expected);
}

TEST(MedianHistogram, FiltersAllBytesOfAnyPixelSizeIfAsked) {
  for (const int pixelBytes : {1, 3, 4}) {
    for (const ImageSize mask : {ImageSize{7, 3}, {1, 9}}) {
      WindowCase<uint8_t> test({11, 2}, mask, pixelBytes);
      WorkMemory work;
      // The final false asks for all bytes. For pixels of four bytes the fourth is therefore
      // compared too, which FilterMedian leaves as it was.
      ASSERT_EQ(MedianHistogram_8u_AC4(work, test.source(0, 0), test.srcStep, test.dst.data(), test.dstStep, 11, 2,
                                       mask.width, mask.height, pixelBytes, false),
                StatusOk);
      EXPECT_TRUE(test.gaveMedians(pixelBytes, mask));
    }
  }
}

TEST(FilterMedian, ChecksPointersSizesStepsMaskAndAnchorInThatOrder) {
  uint8_t image[4] = {};
  // Each call also breaks a rule that is checked later, which pins the order: here a width of 0
  // comes with the null pointer, then a step of 0 with the height of 0, then an even mask with the
  // bad step.
  EXPECT_EQ(FilterMedian(image, 4, nullptr, 4, 0, 1, 1, 1, 0, 0), StatusNullPointer);
  EXPECT_EQ(FilterMedian(image, 0, image, 4, 1, 0, 1, 1, 0, 0), StatusBadSize);
  EXPECT_EQ(FilterMedian(image, 4, image, 0, 1, 1, 2, 2, 0, 0), StatusBadStep);
  // Even, zero and negative sides are refused, and the anchor of 9, outside each of these masks,
  // must not be reported first.
  for (const auto& [maskW, maskH] : {std::pair{2, 3}, {3, 2}, {0, 3}, {-1, -1}}) {
    EXPECT_EQ(FilterMedian(image, 4, image, 4, 1, 1, maskW, maskH, 9, 9), StatusBadMaskSize);
  }
  // Anchors count from 0, so 3 is the first one outside a width of 3, and 5 the first outside a
  // height of 5.
  for (const auto& [anchorX, anchorY] : {std::pair{3, 0}, {-1, 0}, {0, 5}, {0, -1}}) {
    EXPECT_EQ(FilterMedian(image, 4, image, 4, 1, 1, 3, 5, anchorX, anchorY), StatusBadAnchor);
  }
}

TEST(MedianByCode, ChecksTheImagesAndThenRefusesTheCodesOfOthers) {
  // Takes width and height apart and joins them into an ImageSize, so that this entry can be
  // called like the other three.
  const auto vectorMedian = [](auto src, int srcStep, auto dst, int dstStep, int width, int height, int code) {
    return MedianFixedSquare(src, srcStep, dst, dstStep, {width, height}, code);
  };
  // The code is one that the entry does not take, and it is passed in each call. It may be
  // reported only once pointers, size and steps are in order.
  const auto expectChecks = [](auto entry, int foreignCode) {
    uint8_t image[4] = {};
    EXPECT_EQ(entry(nullptr, 4, image, 4, 0, 1, foreignCode), StatusNullPointer);
    EXPECT_EQ(entry(image, 0, image, 4, 0, 1, foreignCode), StatusBadSize);
    EXPECT_EQ(entry(image, -4, image, 4, 1, 1, foreignCode), StatusBadStep);
    EXPECT_EQ(entry(image, 4, image, 4, 1, 1, foreignCode), StatusBadMaskSize);
  };
  expectChecks(MedianHoriz, Mask1x3);
  expectChecks(MedianVert, Mask5x1);
  expectChecks(MedianFixedCross, Mask3x1);
  expectChecks(vectorMedian, 77);
}

}  // namespace
}  // namespace vantrel
