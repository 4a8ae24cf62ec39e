// The maximum and minimum filters and their kernels.
#include "primitives/morphology/kernels.h"
#include "tests/morphology/reference.h"

namespace vantrel {
namespace {

// Runs all builds with a work buffer of exactly the reported size, and in place too where that is promised.
void checkFilters(const TestFrame& frame, const TestMask& mask) {
  int32_t size = 0;
  // The size from the minimum's query serves the maximum filter too.
  ASSERT_EQ(GetFilterMinBufferSize(frame.width, mask.width, mask.height, &size), StatusOk);
  for (const Extreme extreme : {Extreme::Max, Extreme::Min}) {
    const TestFrame expected = ByDefinition(extreme, frame, mask);
    for (const auto& build : extreme == Extreme::Max ? ALL_BUILDS(FilterMaxBorder) : ALL_BUILDS(FilterMinBorder)) {
      // Both images are made anew for each build, because the run in place overwrites the source.
      const StoredFrame src(frame), separate(RandomFrame(frame.width, frame.height));
      // The run in place has to come second, while the source is still whole for the first. With
      // masks of one row it is left out.
      for (const StoredFrame* dst : {&separate, &src}) {
        if (dst == &src && mask.height == 1) continue;
        // The buffer may begin at any address, so the filters cannot count on its alignment.
        const Guarded buffer(size, RandomInt(0, 31));
        ASSERT_EQ(build.call(src.data(), src.step, dst->data(), dst->step, frame.width, frame.height, mask.width,
                             mask.height, mask.anchorX, mask.anchorY, buffer.data()),
                  StatusOk);
        ASSERT_TRUE(SameFrame(dst->frame(), expected))
            << build.name << ", " << mask << " on " << frame.width << " x " << frame.height;
      }
    }
  }
}

TEST(MaxMinFilter, ServesEveryMaskWidthAndAnchor) {
  for (int32_t maskW = 1; maskW <= 33; ++maskW) {
    for (int32_t anchorX = 0; anchorX < maskW; ++anchorX) {
      // The widths cover images no wider than the mask, slightly wider ones and ones of about
      // twice its width, where a window can lie clear of both edges.
      for (const int32_t width : {RandomInt(1, maskW), maskW + RandomInt(0, 7), 2 * maskW + RandomInt(0, 7)}) {
        // Stops the sweep at the first failure; without the wrapper, a fatal failure would only
        // leave checkFilters.
        ASSERT_NO_FATAL_FAILURE(checkFilters(RandomFrame(width, 2), {maskW, 1, anchorX, 0}));
      }
    }
  }
}

TEST(MaxMinFilter, ServesEveryMaskHeightAndAnchor) {
  for (int32_t maskH = 1; maskH <= 12; ++maskH) {
    for (int32_t anchorY = 0; anchorY < maskH; ++anchorY) {
      // From a single row, through images lower than the mask, to three or four times its height.
      for (const int32_t height : {1, RandomInt(1, maskH), maskH + 1, 2 * maskH, 3 * maskH + RandomInt(0, maskH)}) {
        ASSERT_NO_FATAL_FAILURE(checkFilters(RandomFrame(RandomInt(1, 9), height), {2, maskH, 1, anchorY}));
      }
    }
  }
}

TEST(MaxMinFilter, ServesLargeImagesAndMasks) {
  for (int32_t maskW = 1; maskW <= 16; ++maskW) checkFilters(RandomFrame(129, 33), RandomlyAnchored(maskW, 2));
  // Many of these masks are wider than the image, so their windows reach over both edges at once.
  for (int round = 0; round < 20; ++round) checkFilters(RandomFrame(300, 2), RandomlyAnchored(RandomInt(50, 400), 1));
  checkFilters(RandomFrame(5, 150), RandomlyAnchored(1, 70));
}

TEST(MaxMinFilter, TakesTheWidestMaskAtOnce) {
  const TestFrame frame = RandomFrame(40, 2);
  const Guarded buffer(432);
  for (const int32_t anchorX : {0, INT32_MAX / 2, INT32_MAX - 1}) {
    const StoredFrame src(frame), dst(frame);
    ASSERT_EQ(
        FilterMaxBorder(src.data(), src.step, dst.data(), dst.step, 40, 2, INT32_MAX, 1, anchorX, 0, buffer.data()),
        StatusOk);
    // Beyond the image the edge pixel repeats, so a reach of more than 39 pixels in a row of 40
    // adds nothing. The reference therefore gets an equal mask of sane size: for the middle
    // anchor, 39 + 1 + 39 = 79 wide instead of INT32_MAX.
    const int32_t left = std::min(anchorX, 39), right = std::min(INT32_MAX - 1 - anchorX, 39);
    EXPECT_TRUE(SameFrame(dst.frame(), ByDefinition(Extreme::Max, frame, {left + 1 + right, 1, left, 0})));
  }
}

TEST(MaxMinFilter, ChecksPointersSizeMaskAnchorAndStepsInThisOrder) {
  uint8_t src[4] = {1}, dst[4] = {}, buffer[120];
  for (const auto& builds : {ALL_BUILDS(FilterMaxBorder), ALL_BUILDS(FilterMinBorder)}) {
    for (const auto& build : builds) {
      // As in the other tests of order, calls carry a later mistake too: here a width of 0 with
      // the missing buffer.
      EXPECT_EQ(build.call(src, 4, dst, 4, 0, 1, 1, 1, 0, 0, nullptr), StatusNullPointer);
      EXPECT_EQ(build.call(src, 4, dst, 4, 1, 0, 0, 1, 0, 0, buffer), StatusBadSize);
      EXPECT_EQ(build.call(src, 4, dst, 4, 1, 1, 0, 1, 0, 0, buffer), StatusBadMaskSize);
      EXPECT_EQ(build.call(src, 3, dst, 4, 1, 1, 1, 1, 1, 0, buffer), StatusBadAnchor);
      EXPECT_EQ(build.call(src, 4, dst, 4, 1, 1, 1, 1, 0, -1, buffer), StatusBadAnchor);
      EXPECT_EQ(build.call(src, 3, dst, 4, 1, 1, 1, 1, 0, 0, buffer), StatusBadStep);
      EXPECT_EQ(build.call(src, 4, dst, -4, 1, 1, 1, 1, 0, 0, buffer), StatusBadStep);
      // A row of 1 << 30 pixels has 2^32 bytes, which becomes 0 in 32 bits. The check must compute
      // wider, or a step of 4 would seem enough.
      EXPECT_EQ(build.call(src, 4, dst, 4, 1 << 30, 1, 1, 1, 0, 0, buffer), StatusBadStep);
    }
  }
  EXPECT_EQ(dst[0], 0);
}

TEST(MaxMinFilter, ReportsItsBufferSizeOrRefuses) {
  for (const auto query : GetFilterMaxBufferSize.slots) {
    int32_t size = 0;
    EXPECT_EQ(query(100, 3, 3, &size), StatusOk);
    EXPECT_EQ(query(0, 0, 3, nullptr), StatusNullPointer);
    EXPECT_EQ(query(0, 0, 3, &size), StatusBadSize);
    EXPECT_EQ(query(1, 0, 3, &size), StatusBadMaskSize);
    // 33000 pixels of four bytes for each of 16400 mask rows would be 2164800000 bytes, more than
    // an int32_t can hold.
    EXPECT_EQ(query(33000, 3, 16400, &size), StatusBadSize);
    EXPECT_EQ(query(INT32_MAX, 3, INT32_MAX, &size), StatusBadSize);
    // This is still the answer to the first query: the refused ones must not touch the size.
    EXPECT_EQ(size, 2672);
  }
}

TEST(MaxMinFilter, TablesBorrowTheKernelsThatABuildLacks) {
  // Comparing addresses is needed here, because a borrowed kernel gives the same pixels as one of
  // the build's own and the other tests can't tell them apart.
  EXPECT_EQ(gMinRowTableSmall_Sse41[8], &MaxMinRowMin7to8_8u_C4_Sse2);
  EXPECT_EQ(gMinRowTableSmall_Sse41[1], &MaxMinRowCopy_8u_C4_Sse41);
  EXPECT_EQ(gMaxRowTableLarge_Avx[8], &MaxMinRowMaxGeneric_8u_C4_Avx);
  EXPECT_EQ(gMaxColTable_Avx[1], &MaxMinColCopy_8u_C4_Sse2);
  EXPECT_EQ(gMaxColTable_Ssse3[1], &MaxMinColCopy_8u_C4_Ssse3);
}

}  // namespace
}  // namespace vantrel
