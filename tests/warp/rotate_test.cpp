// The bound of a rotation, the right-angle copies, and the way from an angle to the warp.
#include <cmath>

#include "tests/warp/images.h"

namespace vantrel {
namespace {

using Bound = std::array<double, 4>;

TEST(GetRotateBound, SpansTheCornerPixelsAndIsExactAtRightAngles) {
  // The rectangle's corner pixels are columns 2 to 11 and rows 3 to 6. At 0 degrees the shifts
  // (100, 200) give 102, 203 to 111, 206. At 90 degrees x becomes y + 100 and y becomes 200 - x,
  // which gives 103, 189 to 106, 198.
  const std::pair<std::vector<double>, Bound> cases[] = {
      {{0, 360, -720}, {102, 203, 111, 206}},
      {{90, 450, -270}, {103, 189, 106, 198}},
      {{180, -180}, {89, 194, 98, 197}},
      {{270, -90}, {94, 202, 97, 211}},
  };
  for (const auto& build : ALL_BUILDS(GetRotateBound)) {
    RotateBound bound;
    for (const auto& [angles, expected] : cases) {
      for (const double angle : angles) {
        EXPECT_EQ(build.call({2, 3, 10, 4}, bound, angle, 100, 200), StatusOk);
        EXPECT_EQ(load<Bound>(bound), expected) << angle;
      }
    }
    build.call({0, 0, 640, 480}, bound, 60, 0, 0);
    // 639 * cos 60 + 479 * sin 60 = 319.5 + 414.826. The top below is -639 * sin 60, where the
    // right end of the first row goes.
    EXPECT_NEAR(bound[1][0] - bound[0][0], 734.326, 1e-3);
    EXPECT_NEAR(bound[0][1], -553.390, 1e-3);

    const Bound before = load<Bound>(bound);
    // The last rectangle has a positive size, but its y plus its height does not fit 32 bits.
    for (const ImageRect bad : {ImageRect{-1, 0, 1, 1}, {0, -1, 1, 1}, {0, 0, 0, 1}, {0, 2, 1, INT32_MAX}}) {
      EXPECT_EQ(build.call(bad, bound, 0, 0, 0), StatusBadSize);
    }
    // A refused call must leave the caller's bound as it was.
    EXPECT_EQ(load<Bound>(bound), before);
    EXPECT_EQ(build.call({0, 0, 1, 1}, nullptr, 0, 0, 0), StatusNullPointer);
  }
}

bool contains(ImageRect rect, int x, int y) {
  return x >= rect.x && x < rect.x + rect.width && y >= rect.y && y < rect.y + rect.height;
}

// The source region reaches beyond the image, and the destination region cuts the turned picture on two sides.
void checkTurn(RotateWorker* worker, int32_t code, int angle, ImageSize size) {
  // The extra column and two extra rows are what srcRoi skips, so exactly size pixels are left to
  // turn.
  WarpImage src(code, size.width + 1, size.height + 2, RandomInt(0, 3));
  const ImageRect srcRoi = {1, 2, 1000, 1000};
  const ImageSize turned = angle == 180 ? size : ImageSize{size.height, size.width};
  WarpImage dst(code, turned.width + 3, turned.height + 3, RandomInt(0, 3));
  const ImageRect dstRoi = {turned.width > 1 ? 2 : 0, 0, turned.width + 1, turned.height};

  const int cosine = angle == 180 ? -1 : 0, sine = angle == 90 ? 1 : angle == 270 ? -1 : 0;
  // These shifts put the turned picture at column 1 and row 1 for all three angles. At 90 degrees,
  // for instance, source row 2 goes to column 2 - 1 = 1. A dstRoi starting at column 2 cuts off
  // the first column, and its height cuts off the last row.
  const int xShift = angle == 90 ? -1 : angle == 180 ? src.width : src.height;
  const int yShift = angle == 90 ? src.width : angle == 180 ? src.height : 0;
  std::vector<double> expected = dst.values();
  bool hit = false;
  src.forEachElement([&](int x, int y, int c) {
    const int toX = cosine * x + sine * y + xShift, toY = cosine * y - sine * x + yShift;
    // The copy is predicted forwards, from source to destination. That works because a right angle
    // with whole shifts sends pixels exactly onto pixels.
    if (c >= src.written() || !contains(srcRoi, x, y) || !contains(dstRoi, toX, toY)) return;
    expected[dst.indexOf(toX, toY, c)] = src.get(x, y, c);
    hit = true;
  });
  // The mode 99 is no interpolation, and the call must succeed all the same, because right-angle
  // copies do not look at it.
  const Status status =
      worker(src.data(), src.size(), src.step, srcRoi, dst.data(), dst.step, dstRoi, code, angle, xShift, yShift, 99);
  // A picture one row high falls entirely into the row that dstRoi cuts off, so the 1 x 1 size
  // expects StatusRoiOutside and an untouched destination.
  EXPECT_EQ(status, hit ? StatusOk : StatusRoiOutside);
  EXPECT_EQ(dst.values(), expected) << "code " << code << ", " << angle << " degrees, width " << size.width;
}

TEST(RotateWorker, CopiesPixelsAtRightAngles) {
  for (const auto& build : ALL_BUILDS(RotateWorker)) {
    for (const int32_t code : AllFormatCodes()) {
      for (const int angle : {90, 180, 270}) {
        for (const ImageSize size : {ImageSize{1, 1}, {2, 2}, {5, 5}, {4, 18}, {19, 7}, {10, 71}}) {
          checkTurn(build.call, code, angle, size);
        }
      }
    }
  }
}

TEST(RotateImage, WorkedExamples) {
  // The ramp is 10 at the origin and grows by 10 per column and 40 per row. In the tilted cases,
  // destination (2, 1) comes from about (1.89, 0.23): nearest takes pixel (2, 0), which is 30, and
  // linear gives 10 + 18.9 + 9.0, about 38.
  const struct {
    std::array<double, 3> angleAndShifts;
    int32_t mode;
    GrayPicture picture;
  } cases[] = {
      {{90, 0, 3},
       kSmoothLinear,
       {{40, 80, 120},  //
        {30, 70, 110},  //
        {20, 60, 100},  //
        {10, 50, 90}}},
      {{30, 0.25, 1.75},
       InterpolationNearest,
       {{0, 0, 0, 0, 0},      //
        {0, 0, 30, 80, 0},    //
        {0, 60, 60, 110, 0},  //
        {0, 50, 100, 0, 0}}},
      {{30, 0.25, 1.75},
       InterpolationLinear,
       {{0, 0, 0, 0, 0},     //
        {0, 0, 38, 67, 0},   //
        {0, 39, 68, 96, 0},  //
        {0, 69, 97, 0, 0}}},
  };
  for (const auto& build : ALL_BUILDS(RotateImage)) {
    for (const auto& test : cases) {
      SCOPED_TRACE(testing::Message() << build.name << ", case " << &test - cases);
      ExpectRampDrawnAs(test.picture, [&](WarpImage& src, WarpImage& dst) {
        const auto [angle, xShift, yShift] = test.angleAndShifts;
        return build.call(src.bytes(), src.size(), src.step, src.whole(), dst.bytes(), dst.step, dst.whole(), angle,
                          xShift, yShift, test.mode);
      });
    }
  }
}

TEST(RotateImage, RefusesABadCopyAndTakesAnyShift) {
  WarpImage src(WarpLayout_AC4, 4, 3), dst(WarpLayout_AC4, 4, 4);
  const std::vector<double> before = dst.values();
  const auto turn = [&](const uint8_t* from, ImageRect srcRoi, double angle, double xShift) {
    return RotateImage(from, src.size(), src.step, srcRoi, dst.bytes(), dst.step, dst.whole(), angle, xShift, 3, 0);
  };
  // The arguments are wrong in two ways at once, which fixes the order of the checks: the null
  // pointer is reported before the bad region, and in the next line the negative origin before the
  // region outside the image.
  EXPECT_EQ(turn(nullptr, {-1, 0, 4, 3}, 90, 0), StatusNullPointer);
  EXPECT_EQ(turn(src.bytes(), {-1, 3, 4, 3}, 90, 0), StatusBadSize);
  EXPECT_EQ(turn(src.bytes(), {0, 3, 4, 3}, 90, 0), StatusRoiOutside);
  // The turned picture is 3 columns wide, so a shift of 4 puts it just past the right edge and -3
  // just past the left. 2^32 would become 0, and so a hit, if it were cut to 32 bits.
  for (const double miss : {4.0, -3.0, 0x1p32, -1e300, double(INFINITY)}) {
    EXPECT_EQ(turn(src.bytes(), src.whole(), 90, miss), StatusRoiOutside) << miss;
  }
  // These are warps, which mind the interpolation.
  EXPECT_EQ(turn(src.bytes(), src.whole(), 90, 0.5), StatusBadInterpolation);
  // A full turn is not treated as a copy, and neither is an angle a millionth of a degree away
  // from 90.
  EXPECT_EQ(turn(src.bytes(), src.whole(), 360, 0), StatusBadInterpolation);
  EXPECT_EQ(turn(src.bytes(), src.whole(), 90.000001, 0), StatusBadInterpolation);
  EXPECT_EQ(dst.values(), before);
}

// Every mode but nearest reproduces a ramp, so each destination pixel tells which source point it came from.
TEST(RotateWorker, TurnsCounterClockwiseInEveryFormat) {
  const double cosine = cos(M_PI / 3), sine = sin(M_PI / 3), xShift = 0.25, yShift = 10.5;
  for (const auto& build : ALL_BUILDS(RotateWorker)) {
    for (const int32_t code : AllFormatCodes()) {
      WarpImage src(code, 12, 9), dst(code, 14, 16);
      // The ramp stays below 256 even at the far corner, 4 * 11 + 20 * 8 = 204 plus the channel,
      // so 8-bit formats hold it without saturating.
      src.forEachElement([&](int x, int y, int c) { src.set(x, y, c, 4 * x + 20 * y + c); });
      const std::vector<double> before = dst.values();
      const int32_t mode = RandomInt(0, 1) ? InterpolationLinear : InterpolationCubic;
      // -300 degrees is the same turn as the 60 degrees used for cosine and sine, so this also
      // covers negative angles.
      ASSERT_EQ(build.call(src.data(), src.size(), src.step, {1, 1, 20, 7}, dst.data(), dst.step, {0, 2, 12, 14}, code,
                           -300, xShift, yShift, mode),
                StatusOk);
      dst.forEachElement([&](int toX, int toY, int c) {
        // The inverse of the turn: the shift is taken off first, then the rotation is undone,
        // which leads from a destination pixel back to its source point.
        const double x = cosine * (toX - xShift) - sine * (toY - yShift);
        const double y = sine * (toX - xShift) + cosine * (toY - yShift);
        // The source region is cut to columns 1 to 11 and rows 1 to 7, though it asks for 20
        // columns. The destination region leaves out rows 0 and 1 and columns 12 and 13, where the
        // old values must survive.
        const bool drawn = x > 1 && x < 11 && y > 1 && y < 7 && toX < 12 && toY >= 2 && c < dst.written();
        // Integer formats may be off by the half that rounding costs, plus a little for the
        // arithmetic. Pixels that are not drawn must match their old value.
        ASSERT_NEAR(dst.get(toX, toY, c), drawn ? 4 * x + 20 * y + c : before[dst.indexOf(toX, toY, c)],
                    drawn && dst.integral() ? 0.6 : 1e-3)
            << "code " << code << " at " << toX << ", " << toY;
      });
    }
  }
}

}  // namespace
}  // namespace vantrel
