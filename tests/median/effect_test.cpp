// The Median effect.
#include "tests/support/support.h"

namespace vantrel {
namespace {

constexpr int32_t kMedian = 1057;

TEST(MedianEffect, StartsWithSevenAndLimitsItsSide) {
  EXPECT_EQ(TestEffect(kMedian).get(), Args{7});
  EXPECT_EQ(TestEffect(kMedian, {-5}).get(), Args{1});
  EXPECT_EQ(TestEffect(kMedian, {11}).get(), Args{10});
}

TestFrame medianFrame(const TestFrame& frame, int side) {
  std::vector<uint8_t> window(side * side);
  return ByRule(frame, [&](int x, int y, int c) {
    for (int i = 0; i < side * side; ++i) {
      // The place may lie outside the frame, where the nearest edge pixel counts. With a side of
      // 3, i = 5 is one column right in the same row.
      window[i] = frame.nearest(x + i % side - side / 2, y + i / side - side / 2)[c];
    }
    // Callers pass odd sides, so element size / 2 is the true middle: the fifth smallest of 9.
    std::ranges::nth_element(window, window.begin() + window.size() / 2);
    return window[window.size() / 2];
  });
}

TEST(MedianEffect, RepeatsTheEdgesFollowsItsSettingAndIgnoresEvenSides) {
  TestEffect effect(kMedian);
  // The 2 x 3 frame is smaller than the windows from side 3 up, so they are filled out with
  // repeated edges.
  for (const TestFrame& frame : {RandomFrame(37, 12), RandomFrame(2, 3)}) {
    for (int side = 1; side <= 10; ++side) {
      effect.set({side});
      EXPECT_TRUE(SameFrame(effect(frame), side % 2 ? medianFrame(frame, side) : frame)) << side;
    }
  }
}

// A frame of this width goes in bands of 32 rows. That leaves an odd number, for paths that filter two rows at a time.
TEST(MedianEffect, HasNoSeamBetweenBands) {
  const TestFrame frame = RandomFrame(1950, 35);
  for (const int side : {3, 7}) {
    EXPECT_TRUE(SameFrame(TestEffect(kMedian, {side})(frame), medianFrame(frame, side))) << side;
  }
}

TEST(MedianEffect, FiltersAllOrNothingWhenMemoryRunsOut) {
  const TestFrame frame = RandomFrame(9, 7);
  for (const size_t granted : {0, 1, 2}) {
    AllocationWatch watch(granted);
    // One granted block must be enough for the full result, and a refused second one must not show
    // in the picture. With none, the frame comes back unchanged.
    EXPECT_TRUE(SameFrame(TestEffect(kMedian)(frame), granted ? medianFrame(frame, 7) : frame)) << granted;
    EXPECT_EQ(watch.liveBlocks, 0);
  }
}

}  // namespace
}  // namespace vantrel
