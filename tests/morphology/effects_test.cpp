// Dilate, Erode, Max Filter and Min Filter, as the host sees them.
#include "tests/morphology/reference.h"

namespace vantrel {
namespace {

constexpr int32_t kMinFilter = 1003, kDilate = 1006, kErode = 1007, kMaxFilter = 1056;

const struct {
  int32_t id;
  Extreme extreme;
  int32_t defaultSide;
} kEffects[] = {{kMinFilter, Extreme::Min, 3},
                {kDilate, Extreme::Max, 2},
                {kErode, Extreme::Min, 4},
                {kMaxFilter, Extreme::Max, 3}};

TEST(MorphologyEffects, FilterAllFourBytesWithEverySide) {
  for (const auto& [id, extreme, defaultSide] : kEffects) {
    EXPECT_EQ(TestEffect(id).get(), Args{defaultSide});
    for (int32_t asked = 1; asked <= 11; ++asked) {
      // Sides outside 2 to 10 are moved to the nearer limit, so 1 acts as 2 and 11 as 10, and
      // get() must report the side in use.
      const int32_t side = std::clamp(asked, 2, 10);
      TestEffect effect(id, {asked});
      EXPECT_EQ(effect.get(), Args{side});
      // The frames include ones smaller than the larger squares, down to a single pixel.
      for (const TestFrame& frame : {RandomFrame(1, 1), RandomFrame(30, 1), RandomFrame(3, 2), RandomFrame(47, 35)}) {
        ASSERT_TRUE(SameFrame(effect(frame), ByDefinition(extreme, frame, Square(side)))) << id << ", side " << side;
      }
    }
  }
}

TEST(MorphologyEffects, ErodeGrowsADotIntoASquareOffCentre) {
  TestFrame frame(10, 10, {255, 255, 255, 255}), expected = frame;
  frame.at(5, 5) = {};
  // The default side of 4 puts the anchor at 2, so a pixel looks from x - 2 to x + 1. The dot at 5
  // is thus seen by pixels 4 to 7, in both directions.
  for (int32_t y = 4; y <= 7; ++y) std::fill_n(&expected.at(4, y), 4, Pixel{});
  EXPECT_TRUE(SameFrame(TestEffect(kErode)(frame), expected));
}

TEST(MorphologyEffects, TakeANewSideWithTheNextFrame) {
  const TestFrame frame = RandomFrame(20, 20);
  for (const auto& [id, extreme, defaultSide] : kEffects) {
    TestEffect effect(id);
    // A frame with the default side comes first, so that anything kept from it would spoil the
    // next results. The side then grows to 7 and shrinks to 2.
    effect(frame);
    for (const int32_t side : {7, 2}) {
      effect.set({side});
      EXPECT_TRUE(SameFrame(effect(frame), ByDefinition(extreme, frame, Square(side)))) << id << ", side " << side;
    }
  }
}

}  // namespace
}  // namespace vantrel
