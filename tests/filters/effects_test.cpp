// Box, Edge Detect, Guess, Linear and De-noise, through the host's interface.
#include "tests/filters/images.h"

namespace vantrel {
namespace {

// Runs whole effects on random frames and compares them with the same filter worked out pixel by
// pixel. expectWindowFilter supplies the frames and the edge rule, and expectMask narrows it to
// weighted masks. The later tests count or refuse allocations while an effect runs, and check how
// settings start and where they are limited.
constexpr int32_t kBox = 1001, kEdgeDetect = 1008, kGuess = 1011, kLinear = 1012, kMedian = 1057, kDenoise = 1067;

// Each colour byte becomes result(valueAt), where valueAt(dx, dy) repeats the frame's edges.
void expectWindowFilter(TestEffect& effect, const auto& result) {
  // The last frame takes several bands, and ends in one that is lower than most borders.
  for (const auto& [width, height] : {std::pair{1, 1}, {3, 7}, {37, 12}, {1601, 81}}) {
    const TestFrame frame = RandomFrame(width, height);
    const TestFrame expected = ByRule(frame, [&](int32_t x, int32_t y, int c) {
      // A position outside the frame takes the nearest pixel inside, so a 1 x 1 frame filters
      // nothing but copies of itself.
      return result([&](int32_t dx, int32_t dy) { return frame.nearest(x + dx, y + dy)[c]; });
    });
    EXPECT_TRUE(SameFrame(effect(frame), expected)) << testing::PrintToString(effect.get());
  }
}

void expectMask(TestEffect& effect, const TestMask& mask) {
  expectWindowFilter(effect, [&](auto valueAt) { return mask.apply<uint8_t>(valueAt); });
}

TEST(FilterEffects, BoxReachesFurtherUpAndLeft) {
  const std::pair<int32_t, int32_t> reciprocals[] = {{4096, 12}, {4096, 14}, {0, 0},     {4096, 16}, {2622, 16},
                                                     {3641, 17}, {2675, 17}, {4096, 18}, {3237, 18}, {2622, 18}};
  TestEffect box(kBox);
  for (int32_t side = 1; side <= 10; ++side) {
    box.set({side});
    expectWindowFilter(box, [&](auto valueAt) {
      int32_t sum = 0;
      // The window starts side / 2 before the pixel: a side of 4 covers -2 to 1, a side of 3
      // covers -1 to 1.
      for (int32_t i = 0; i < side * side; ++i) sum += valueAt(i % side - side / 2, i / side - side / 2);
      const auto [multiplier, shift] = reciprocals[side - 1];
      // A side of 3 must not reach the reciprocal, as its shift of 0 would make the rounding term
      // shift by -1.
      return uint8_t(side == 3 ? sum / 9 : (sum * multiplier + (1 << (shift - 1))) >> shift);
    });
  }
}

TEST(FilterEffects, EdgeDetectHasFourteenFilters) {
  const TestMask masks[] = {kPrewittHoriz, kPrewittVert, kSobelHoriz, kSobelVert, kRobertsDown, kRobertsUp, kHipass3,
                            kLaplace5,     kHipass3,     kHipass5,    kGauss3,    kGauss5,      kLowpass3,  kLowpass5};
  TestEffect effect(kEdgeDetect);
  for (int32_t i = 0; i < 14; ++i) {
    // The first setting picks a pair of masks and the second one of the two: i = 7 sets {3, 1} and
    // expects kLaplace5.
    effect.set({i / 2, i % 2});
    expectMask(effect, masks[i]);
  }
}

TEST(FilterEffects, GuessAndDenoiseBlur) {
  TestEffect guess(kGuess), denoise(kDenoise);
  expectMask(guess, kGauss3);
  guess.set({1});
  expectMask(guess, kGauss5);
  expectMask(denoise, kLowpass3);
}

TEST(FilterEffects, LinearDividesByTheSumOfItsWeights) {
  // The eight outer weights are -1, so the sum is centre - 8. At centre 8 that is 0, and the
  // divisor is 1 instead.
  const int32_t divisors[] = {-7, -6, -5, -4, -3, -2, -1, 1, 1, 2};
  TestEffect linear(kLinear);
  for (int32_t centre = 1; centre <= 10; ++centre) {
    linear.set({centre});
    expectMask(linear, WithCentre(9, -1, centre, divisors[centre - 1]));
  }
}

TEST(FilterEffects, GetTheirMemoryOnceWithEverySetting) {
  const TestFrame frame(4100, 41);  // several bands
  for (const int32_t id : {kBox, kEdgeDetect, kGuess, kLinear, kMedian}) {
    for (int32_t i = 0; i <= 21; ++i) {
      const AllocationWatch watch;
      // The first setting runs from 0 to 10, the second alternates between 0 and 1, whether or not
      // the effect has that many.
      TestEffect(id, {i / 2, i % 2})(frame);
      EXPECT_LE(watch.requests.size(), 2) << id << " set to " << i / 2 << ", " << i % 2;  // the copy, the work memory
    }
  }
}

TEST(FilterEffects, LeaveTheFrameWithoutMemoryAndTryAgain) {
  const TestFrame frame = RandomFrame(1601, 70);
  for (const int32_t id : {kBox, kEdgeDetect, kGuess, kLinear, kDenoise}) {
    const TestFrame filtered = TestEffect(id)(frame);
    for (const size_t granted : {0, 1}) {  // no padded copy; no work memory, without which convolution still works
      TestEffect effect(id);
      {
        // The watch ends with this block, so the same effect object then runs again with memory to
        // be had.
        const AllocationWatch watch(granted);
        EXPECT_TRUE(SameFrame(effect(frame), id == kLinear && granted ? filtered : frame)) << id;
      }
      EXPECT_TRUE(SameFrame(effect(frame), filtered)) << id;
    }
  }
}

TEST(FilterEffects, StartWithTheirDefaultsAndLimitTheirSettings) {
  const struct {
    int32_t id;
    Args initial, lowest, highest;
  } cases[] = {{kBox, {10}, {1}, {10}},
               {kEdgeDetect, {0, 0}, {0, 1}, {6, 1}},
               {kGuess, {0}, {0}, {1}},
               {kLinear, {2}, {1}, {10}},
               {kDenoise, {}, {}, {}}};
  for (const auto& [id, initial, lowest, highest] : cases) {
    TestEffect effect(id);
    EXPECT_EQ(effect.get(), initial) << id;
    // Too many values are given on purpose; an effect with fewer settings reports only its own.
    // Edge Detect's second setting becomes 1 even from -3, so it acts as a flag and not as a
    // range.
    effect.set({-3, -3});
    EXPECT_EQ(effect.get(), lowest) << id;
    effect.set({11, 5});
    EXPECT_EQ(effect.get(), highest) << id;
  }
}

}  // namespace
}  // namespace vantrel
