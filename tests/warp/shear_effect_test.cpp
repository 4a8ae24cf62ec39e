// The Shear effect.

#include "tests/support/support.h"

namespace vantrel {
namespace {

// Predicts what effect 1054 makes of a frame and holds the output of TestEffect against it.
// Settings are percentages limited to ±50, and zero shear still sets alpha to 255. Otherwise each
// output pixel is mapped back to its source position.
constexpr int32_t kShear = 1054;
constexpr Pixel kBlack = {0, 0, 0, 255};

TEST(ShearEffect, LimitsItsTwoSettings) {
  TestEffect effect(kShear);
  EXPECT_EQ(effect.get(), (Args{-10, -10}));
  effect.set({70, -90, 5});
  EXPECT_EQ(effect.get(), (Args{50, -50}));
}

TEST(ShearEffect, OnlyMakesTheFrameOpaqueAtZero) {
  TestFrame frame = RandomFrame(150, 31);
  const TestFrame result = TestEffect(kShear, {0, 0})(frame);
  for (Pixel& pixel : frame.pixels) pixel[3] = 255;
  EXPECT_TRUE(SameFrame(result, frame));
}

// The frame's blue and green are its coordinates, doubled, so each pixel of the result tells where it came from.
TEST(ShearEffect, SlantsThePictureOnBlackWithSoftEdges) {
  TestFrame frame(120, 80);
  // The largest coordinates double to 238 and 158, which fit a byte. Red is a constant 200, so
  // less red means a blend with black.
  for (int i = 0; i < 120 * 80; ++i) frame.pixels[i] = {uint8_t(i % 120 * 2), uint8_t(i / 120 * 2), 200, 7};
  TestEffect effect(kShear);
  for (const auto& [percentX, percentY] : {std::pair{-10, -10}, {20, 0}, {-35, 50}}) {
    effect.set({percentX, percentY});
    const TestFrame result = effect(frame);
    const double a = percentX / 100.0, b = percentY / 100.0;
    int softPixels = 0;
    for (int i = 0; i < 120 * 80; ++i) {
      // Solves u = x + a * y and v = b * x + y. At {20, 0}, output pixel (10, 0) has u = 10, v =
      // 12 and comes from x = 7.6, y = 12.
      const double u = i % 120 + 40 * b, v = i / 120 + 60 * a;
      const double x = (u - a * v) / (1 - a * b), y = (v - b * u) / (1 - a * b);
      // Negative outside the source. The band from -1.1 to 1e-6 has no exact check, as edges blend
      // there.
      const double depth = std::min({x, y, 119 - x, 79 - y});
      const Pixel pixel = result.pixels[i];
      if (depth > 1e-6) {
        ASSERT_NEAR(pixel[0], 2 * x, 0.51);
        ASSERT_NEAR(pixel[1], 2 * y, 0.51);
        ASSERT_EQ(pixel[2], 200);
      } else if (depth < -1.1) {
        ASSERT_EQ(pixel, kBlack);
      }
      softPixels += pixel[2] > 0 && pixel[2] < 200;
    }
    EXPECT_GT(softPixels, 40);
  }
}

TEST(ShearEffect, BlackensAFrameTooThinToWarp) {
  EXPECT_TRUE(SameFrame(TestEffect(kShear)(RandomFrame(1, 9)), TestFrame(1, 9, kBlack)));
}

}  // namespace
}  // namespace vantrel
