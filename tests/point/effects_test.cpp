// The effects on the point primitives.
#include <algorithm>

#include "primitives/point/point.h"
#include "tests/support/support.h"

namespace vantrel {
namespace {

// Runs effects by their number on whole frames and compares the results with worked pixels, with
// the primitives or with limits on the noise. Settings go in through set and come back through
// get, already limited. A case without settings uses the effect's preset. The wide frames reach
// past column 4096, so the last columns of a row are covered too.
TEST(PointEffects, WorkedExamplesOnEveryPixelOfSeveralRuns) {
  const struct {
    int32_t id;
    std::optional<Args> settings;
    Pixel before, after;
  } cases[] = {
      {1013, {}, {100, 30, 200, 9}, {50, 0, 150, 9}},
      {1013, Args{60}, {100, 30, 200, 9}, {160, 90, 255, 9}},
      {1005, {}, {0, 0, 0, 9}, {3, 3, 3, 9}},
      {1005, Args{1}, {200, 100, 50, 9}, {170, 107, 76, 9}},
      {1004, Args{1}, {200, 100, 50, 9}, {250, 89, 10, 9}},
      {1010, {}, {0, 0, 255, 9}, {226, 226, 226, 9}},
      {1009, {}, {128, 1, 255, 9}, {214, 18, 255, 9}},
      {1009, Args{-2}, {128, 1, 255, 9}, {22, 0, 255, 9}},
      {1040, {}, {100, 100, 200, 9}, {100, 100, 200, 9}},
      {1040, Args{0, 0, -200}, {100, 100, 200, 9}, {152, 152, 95, 9}},
      {1040, Args{0, 50, 100}, {100, 100, 200, 9}, {54, 54, 255, 9}},
      {1055, Args{0, 30, 0}, {100, 0, 250, 9}, {130, 30, 255, 9}},
  };
  for (const auto& c : cases) {
    // A new effect for each case keeps the settings of one from leaking into the next.
    TestEffect effect(c.id);
    if (c.settings) effect.set(*c.settings);
    EXPECT_TRUE(SameFrame(effect({4101, 3, c.before}), {4101, 3, c.after})) << "case " << &c - cases;
  }
}

TEST(PointEffects, SettingsHaveDefaultsAndLimits) {
  const struct {
    int32_t id;
    Args preset, lowest, highest;
  } cases[] = {{1013, {-50}, {-50}, {-50}},
               {1004, {3}, {1}, {16}},
               {1009, {2}, {-10}, {10}},
               {1014, {1}, {0}, {2}},
               {1040, {}, {-200, -200, -200}, {200, 200, 200}},
               {1055, {0, 0, 8}, {1, 0, 0}, {1, 255, 255}}};
  for (const auto& c : cases) {
    TestEffect effect(c.id);
    EXPECT_EQ(effect.get(), c.preset);
    // Effect 1013 refuses a value out of range and keeps -50, which is why its three columns
    // agree. The others accept the call and move each number to its nearest limit, except that the
    // first number of 1055 becomes 1 at both ends.
    EXPECT_EQ(effect.set({-256, -256, -256}), c.id == 1013 ? -1 : 0);
    EXPECT_EQ(effect.get(), c.lowest);
    effect.set({256, 256, 256});
    EXPECT_EQ(effect.get(), c.highest);
  }
}

TEST(PointEffects, FilmMonoKeepsTheGrayRuleOfEachColumn) {
  TestFrame expected(4099, 2, {254, 254, 254, 0});
  // The width 4099 leaves three columns after the last full group of eight. There the gray of this
  // colour is 2 instead of 1, so its negative is 253 instead of 254.
  for (int i = 0; i < 6; ++i) expected.at(4096 + i % 3, i / 3) = {253, 253, 253, 0};
  EXPECT_TRUE(SameFrame(TestEffect(1010)({4099, 2, {0, 2, 3, 0}}), expected));
}

TEST(PointEffects, FilmMonoIsTheNegativeOfColorToGray) {
  constexpr int kWidth = 203, kHeight = 100;
  TestFrame frame = RandomFrame(kWidth, kHeight);
  // White and black are placed by hand because random pixels might miss both ends of the range.
  frame.at(0, 0) = {255, 255, 255, 255};
  frame.at(1, 0) = {0, 0, 0, 0};
  TestFrame expected = frame;
  for (int y = 0; y < kHeight; ++y) {
    uint8_t gray[kWidth];
    ColorToGray(frame.at(0, y).data(), 4 * kWidth, gray, kWidth, kWidth, 1);
    // The width 203 is 25 groups of eight and three more columns, so both gray rules take part.
    for (int x = 0; x < kWidth; ++x) std::fill_n(expected.at(x, y).begin(), 3, 255 - gray[x]);
  }
  EXPECT_TRUE(SameFrame(TestEffect(1010)(frame), expected));
}

TEST(PointEffects, MirrorsFlipTheirAxis) {
  TestFrame frame(2, 2);
  frame.at(0, 0) = {9};
  EXPECT_EQ(TestEffect(1015)(frame).at(0, 1), Pixel{9});
  EXPECT_EQ(TestEffect(1014)(frame).at(1, 0), Pixel{9});
  EXPECT_EQ(TestEffect(1016)(frame).at(1, 1), Pixel{9});
  const TestFrame row = RandomFrame(5, 1);
  // A single row stays as it is under 1016, and even its left and right ends aren't exchanged.
  EXPECT_TRUE(SameFrame(TestEffect(1016)(row), row));
}

TEST(PointEffects, RandGivesEveryFrameNewNoise) {
  const TestFrame gray(30, 30, {128, 128, 128, 0});
  // The preset has mean 0 and deviation 8, so 9.3 deviations are 74.4 levels, which the tolerance
  // of 75 below just covers.
  TestEffect effect(1055);
  const TestFrame first = effect(gray), second = effect(gray);
  EXPECT_NE(first, second);
  EXPECT_TRUE(SameFrame(first, gray, 75));  // no value lies beyond 9.3 deviations
}

}  // namespace
}  // namespace vantrel
