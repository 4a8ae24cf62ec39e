// The Rotate effect.
#include "primitives/resize/resize.h"
#include "primitives/warp/warp.h"
#include "tests/support/support.h"

namespace vantrel {
namespace {

// Runs the Rotate effect on whole frames and compares the result with plainlyRotated, which does
// the same turn from scratch. That takes the bound of the turned frame, warps the frame into an
// image of that size, and then scales this image to fit the middle of a cleared result. Since the
// reference keeps nothing between calls, whatever an effect carries over from an earlier frame
// shows up as a difference.
constexpr int32_t kRotate60 = 1017, kRotate90 = 1018, kRotate180 = 1019, kRotate270 = 1020;

// The effect without its short cuts: fresh, cleared images for every frame.
TestFrame plainlyRotated(const TestFrame& frame, int32_t angle) {
  const int32_t width = frame.width, height = frame.height;
  RotateBound corners;
  GetRotateBound({0, 0, width, height}, corners, angle, 0, 0);
  // The bound runs from pixel centre to pixel centre and its fraction is cut off, so an upright 64
  // x 48 frame gives 63 x 47. A frame one pixel wide can give an empty image, for which the
  // cleared result is returned.
  TestFrame turned(int32_t(corners[1][0] - corners[0][0]), int32_t(corners[1][1] - corners[0][1])),
      result(width, height);
  if (turned.pixels.empty()) return result;

  const ImageRect frameRoi = {0, 0, width, height}, turnedRoi = {0, 0, turned.width, turned.height};
  // The negated corner moves the top left of the bound to (0, 0), since a rotation about the
  // origin leaves part of the frame at negative coordinates.
  RotateImage(frame.at(0, 0).data(), {width, height}, 4 * width, frameRoi, turned.at(0, 0).data(), 4 * turned.width,
              turnedRoi, angle, -corners[0][0], -corners[0][1], InterpolationLinear | InterpolationFlagSmoothEdge);
  // The smaller limit keeps the proportions. 640 x 480 turned by 90 gives 479 x 639, so fitWidth
  // is 479 * 480 / 639 = 359 and the picture starts at column (640 - 359) / 2 = 140.
  const int32_t fitWidth = std::min(width, turned.width * height / turned.height);
  const int32_t fitHeight = std::min(height, turned.height * width / turned.width);
  const double scale = double(fitHeight) / turned.height;
  std::vector<uint8_t> buffer(1 << 16);
  ResizeImage(turned.at(0, 0).data(), {turned.width, turned.height}, 4 * turned.width, turnedRoi,
              result.at((width - fitWidth) / 2, (height - fitHeight) / 2).data(), 4 * width, frameRoi, scale, scale, 0,
              0, InterpolationLinear, buffer.data());
  return result;
}

TEST(RotateEffect, TakesAnAngleFrom0To360) {
  EXPECT_EQ(TestEffect(kRotate60).get(), Args{60});
  EXPECT_EQ(TestEffect(kRotate270).get(), Args{270});
  // Angles are clamped and not wrapped: -30 becomes 0, not 330, and 400 becomes 360, not 40.
  EXPECT_EQ(TestEffect(kRotate90, {-30}).get(), Args{0});
  EXPECT_EQ(TestEffect(kRotate90, {400}).get(), Args{360});
}

TEST(RotateEffect, UprightTurnsCopyAllButTheLastColumnAndRow) {
  const TestFrame frame = RandomFrame(64, 48);
  for (const int32_t angle : {0, 180, 360}) {
    TestFrame expected(64, 48);
    // Column 63 and row 47 stay cleared, because the bound is one pixel short in each direction.
    for (int32_t y = 0; y < 47; ++y) {
      for (int32_t x = 0; x < 63; ++x) {
        expected.at(x, y) = angle == 180 ? frame.at(63 - x, 47 - y) : frame.at(x, y);
        expected.at(x, y)[3] = 0;
      }
    }
    EXPECT_TRUE(SameFrame(TestEffect(kRotate180, {angle})(frame), expected)) << angle;
  }
}

TEST(RotateEffect, AQuarterTurnIsCounterClockwiseAndCentred) {
  const Pixel gray = {99, 99, 99, 0}, red = {0, 0, 255, 0};
  TestFrame frame(640, 480, gray);
  for (int32_t y = 0; y < 9; ++y) std::fill_n(&frame.at(631, y), 9, red);  // the top right corner
  const TestFrame result = TestEffect(kRotate90)(frame);
  // The scaled width is 479 * 480 / 639, about 359.8, so the picture touches 360 columns, 140 to
  // 499.
  for (int32_t x = 0; x < 640; ++x) ASSERT_EQ(result.at(x, 479), x >= 140 && x < 500 ? gray : Pixel{}) << x;
  EXPECT_EQ(result.at(140, 0), red);
  EXPECT_EQ(TestEffect(kRotate270)(frame).at(499, 479), red);
}

TEST(RotateEffect, NoFrameShowsAnythingOfTheOneBefore) {
  TestEffect effect(kRotate60);
  int32_t width = 1, height = 1, angle = 60;
  for (int round = 0; round < 1500; ++round) {
    const TestFrame frame = RandomFrame(width, height);
    ASSERT_TRUE(SameFrame(effect(frame), plainlyRotated(frame, angle))) << width << " x " << height << " by " << angle;
    // Size and angle change independently and just now and then, so the effect also meets runs of
    // frames in which nothing changes and whatever it has kept is used again.
    if (RandomInt(0, 3) == 0) width = RandomInt(1, RandomInt(0, 2) ? 60 : 3);
    if (RandomInt(0, 3) == 0) height = RandomInt(1, RandomInt(0, 2) ? 60 : 3);
    // The assignment inside the call keeps the local angle equal to the effect's, which the
    // reference needs in the next round.
    if (RandomInt(0, 3) == 0) effect.set({angle = RandomInt(0, 1) ? 90 * RandomInt(0, 4) : RandomInt(0, 360)});
  }
}

TEST(RotateEffect, ASecondFrameHasFreshEdgesAtEveryAngle) {
  const TestFrame white(150, 41, Pixel{255, 255, 255, 255}), frame = RandomFrame(150, 41);
  for (int32_t angle = 0; angle <= 360; ++angle) {
    TestEffect effect(kRotate60, {angle});
    // A white first frame makes leftovers visible: smoothing that blended with old edge pixels
    // would brighten the second result.
    effect(white);
    ASSERT_TRUE(SameFrame(effect(frame), plainlyRotated(frame, angle))) << angle;
  }
}

TEST(RotateEffect, LeavesTheFrameAloneWhenMemoryRunsOutAndRecovers) {
  const TestFrame frame = RandomFrame(40, 30);
  for (const size_t granted : {0, 1, 2}) {  // the image, the resize's buffer, the warp's spans
    TestEffect effect(kRotate60);
    {
      // The inner scope ends the watch before the second call, which must find memory again and
      // draw normally with the same effect.
      const AllocationWatch watch(granted);
      EXPECT_TRUE(SameFrame(effect(frame), frame)) << granted;
    }
    EXPECT_TRUE(SameFrame(effect(frame), plainlyRotated(frame, 60))) << granted;
  }
}

TEST(RotateEffect, LeavesAFrameAloneWhoseBoundIsTooLarge) {
  const TestFrame frame = RandomFrame(40000, 2);  // 28,284 pixels square when turned: 3 GiB
  EXPECT_TRUE(SameFrame(TestEffect(kRotate60, {45})(frame), frame));
}

}  // namespace
}  // namespace vantrel
