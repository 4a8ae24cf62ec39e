// The affine warp as a whole: what it refuses, and that it stays inside its regions whatever the map.
#include <cmath>
#include <functional>

#include "tests/warp/images.h"

namespace vantrel {
namespace {

// Calls the warp's kernels directly and judges them by their status and by the pixels they leave.
// A struct of arguments lets the first test pile up faults and see which one is reported. The
// shear tests go through one wrapper that passes the whole source: they compare small pictures
// worked out by hand, make allocations fail, and try extreme maps. Where nothing may be drawn, the
// destination's values are taken beforehand and compared afterwards.
struct Call {
  const void* src;
  ImageSize srcSize;
  ImageRect srcRoi, dstRoi;
  AffineCoeffs map = {1, 0, 0, 0, 1, 0};
  int32_t interpolation = kSmoothLinear;
};

TEST(WarpAffineWorker, ChecksItsArgumentsInOrder) {
  // Only the null in the last place matters, as P4 has four planes. The other entries merely need
  // to be non-null, since the call has to return before it reads pixels.
  const void* const withNullPlane[] = {&kSmoothLinear, &kSmoothLinear, &kSmoothLinear, nullptr};
  // From the last check to the first: each fault is added to those before it and must take over.
  const std::pair<std::function<void(Call&)>, Status> faults[] = {
      {[](Call& c) { c.map.c02 = 8; }, StatusNoRows},
      {[](Call& c) { c.map.c02 = 1e300; }, StatusBadTransform},  // the quad collapses
      {[](Call& c) { c.srcRoi.x = 5; }, StatusRoiTooSmall},
      {[](Call& c) { c.srcRoi.x = 6; }, StatusRoiOutside},
      {[](Call& c) { c.map.c12 = NAN; }, StatusBadTransform},
      {[](Call& c) { c.map = {INFINITY, 0, 0, 0, 1, 0}; }, StatusBadTransform},
      {[](Call& c) { c.map = {1e-201, 0, 0, 0, 1, 0}; }, StatusBadTransform},
      {[](Call& c) { c.map = {1, 1, 0, 1 - 5e-11, 1, 0}; }, StatusBadTransform},
      {[&](Call& c) { c.src = withNullPlane; }, StatusNullPointer},
      {[](Call& c) { c.interpolation |= InterpolationFlagFadeEdge; }, StatusBadInterpolation},
      {[](Call& c) { c.interpolation = InterpolationLinear | InterpolationFlagAntialias; }, StatusBadInterpolation},
      {[](Call& c) { c.interpolation = InterpolationBSpline; }, StatusBadInterpolation},
      {[](Call& c) { c.interpolation = 0; }, StatusBadInterpolation},
      {[](Call& c) {
         // 2 + INT32_MAX doesn't fit in 32 bits, so a check that adds x and width in int32_t would
         // overflow.
         c.dstRoi = {2, 0, INT32_MAX, 1};
       },
       StatusBadSize},
      {[](Call& c) {
         // Replaces the oversized region by a small one whose only fault is its negative y. The
         // next entry sets y back to 0, which leaves the empty source as the bad size.
         c.dstRoi = {0, -1, 1, 1};
       },
       StatusBadSize},
      {[](Call& c) { c.dstRoi.y = 0, c.srcSize.height = 0; }, StatusBadSize},
      {[](Call& c) { c.src = nullptr; }, StatusNullPointer},
  };
  WarpImage src(WarpLayout_P4, 6, 5), dst(WarpLayout_P4, 8, 8);
  const std::vector<double> before = dst.values();
  for (const auto& build : ALL_BUILDS(WarpAffineWorker)) {
    // Each build starts from a faultless call. Within the loop below the faults stay in it, so
    // every expected status also shows that its check comes before those of the earlier entries.
    Call call = {src.data(), src.size(), src.whole(), dst.whole()};
    for (const auto& fault : faults) {
      fault.first(call);
      EXPECT_EQ(build.call(call.src, call.srcSize, src.step, call.srcRoi, dst.data(), dst.step, call.dstRoi,
                           WarpLayout_P4, &call.map, call.interpolation),
                fault.second)
          << "fault " << &fault - faults;
    }
  }
  EXPECT_EQ(dst.values(), before);
  for (const auto& build : ALL_BUILDS(ShearImage)) {
    // A step of 0 for the source and then -4 for the destination. The null images and empty sizes
    // are faults as well, so the steps must be checked before them.
    EXPECT_EQ(build.call(nullptr, {}, 0, {}, nullptr, 4, {}, 0, 0, 0, 0, 0), StatusBadStep);
    EXPECT_EQ(build.call(nullptr, {}, 4, {}, nullptr, -4, {}, 0, 0, 0, 0, 0), StatusBadStep);
  }
}

Status shear(WarpImage& src, WarpImage& dst, ImageRect dstRoi, std::array<double, 4> shearsAndShifts, int32_t mode,
             ShearImageSignature* body = ShearImage_Sse2) {
  // Values left out of the braces are 0, so {0.3, 0.1} means two shears without shifts.
  const auto [xShear, yShear, xShift, yShift] = shearsAndShifts;
  return body(src.bytes(), src.size(), src.step, src.whole(), dst.bytes(), dst.step, dstRoi, xShear, yShear, xShift,
              yShift, mode);
}

TEST(ShearImage, WorkedExamples) {
  // Source (x, y) goes to (x + xShear * y + xShift, yShear * x + y + yShift). In the first case,
  // pixel (1, 2) comes from (1 - 0.375, 2 - 1) = (0.625, 1), and the nearest source pixel is (1,
  // 1), which holds 60. Pixel (0, 2) comes from x = -0.375, outside the source, and stays 0. In
  // the third case, the 60 goes to (1 + 2, 1 + 1) = (3, 2).
  const struct {
    std::array<double, 4> shearsAndShifts;
    int32_t mode;
    GrayPicture picture;
  } cases[] = {
      {{0.375, 0, 0, 1},
       InterpolationNearest,
       {{0, 0, 0, 0, 0},      //
        {10, 20, 30, 40, 0},  //
        {0, 60, 70, 80, 0},   //
        {0, 90, 100, 110, 0}}},
      // Edges at exactly 45 degrees count as flat: the 14, 44, 20 and 30 are shares of the pixel above or below.
      {{1, 0, 0.25, 0},
       kSmoothLinear,
       {{0, 18, 28, 38, 20, 0, 0},   //
        {0, 14, 58, 68, 78, 30, 0},  //
        {0, 0, 44, 98, 108, 118, 0}}},
      // xShear x yShear > 1 mirrors: the inside lies on the other hand of each edge, for the spans and for smoothing.
      {{2, 1, 0, 0},
       InterpolationLinear,
       {{10, 0, 0, 0, 0, 0, 0, 0},     //
        {0, 20, 50, 0, 0, 0, 0, 0},    //
        {0, 0, 30, 60, 90, 0, 0, 0},   //
        {0, 0, 0, 40, 70, 100, 0, 0},  //
        {0, 0, 0, 0, 0, 80, 110, 0},   //
        {0, 0, 0, 0, 0, 0, 0, 120}}},
      {{2, 0.75, 0.25, 0},
       kSmoothLinear,
       {{0, 0, 5, 0, 0, 0, 0, 0, 0},      //
        {0, 0, 40, 25, 10, 0, 0, 0, 0},   //
        {0, 0, 13, 40, 80, 35, 0, 0, 0},  //
        {0, 0, 0, 3, 50, 80, 0, 0, 0},    //
        {0, 0, 0, 0, 0, 10, 0, 0, 0},     //
        {0, 0, 0, 0, 0, 0, 0, 0, 0}}},
  };
  for (const auto& build : ALL_BUILDS(ShearImage)) {
    for (const auto& test : cases) {
      SCOPED_TRACE(testing::Message() << build.name << ", case " << &test - cases);
      ExpectRampDrawnAs(test.picture, [&](WarpImage& src, WarpImage& dst) {
        return shear(src, dst, dst.whole(), test.shearsAndShifts, test.mode, build.call);
      });
    }
  }
}

TEST(ShearImage, ReportsMemoryRunningOutAndDrawsNothing) {
  WarpImage src(WarpLayout_AC4, 6, 5), dst(WarpLayout_AC4, 8, 8);
  const std::vector<double> before = dst.values();
  // Fails the first request, then the second. Memory stays out from there on, and the block
  // granted in the second round must have been released by the time the call returns.
  for (const size_t granted : {0, 1}) {
    const AllocationWatch watch(granted);
    EXPECT_EQ(shear(src, dst, dst.whole(), {0.3, 0.1}, InterpolationCubic | InterpolationFlagSmoothEdge),
              StatusNoMemory);
    EXPECT_EQ(watch.liveBlocks, 0);
  }
  EXPECT_EQ(dst.values(), before);
}

TEST(ShearImage, LowersOnlyCubicForASmallSource) {
  // Three columns are too few for the four that a cubic filter spans, while 20 rows are plenty, so
  // the width alone must bring about the change to linear.
  WarpImage src(WarpLayout_AC4, 3, 20), dst(WarpLayout_AC4, 9, 20);
  // The destination isn't cleared between calls. Pixels that no call draws keep their random
  // values and compare equal.
  const auto resultOf = [&](int32_t mode) {
    EXPECT_EQ(shear(src, dst, dst.whole(), {0.3, 0.1}, mode), StatusOk);
    return dst.values();
  };
  EXPECT_EQ(resultOf(InterpolationCubic), resultOf(InterpolationLinear));
  EXPECT_NE(resultOf(InterpolationCatmullRom), resultOf(InterpolationLinear));
}

// The region has a white frame around it. A black source in a black region must stay black, and the frame white.
void checkStaysInRegion(ImageSize srcSize, ImageSize regionSize, int32_t margin, std::array<double, 4> map,
                        int32_t mode) {
  WarpImage src(WarpLayout_AC4, srcSize.width, srcSize.height);
  // One column and one row are added at the right and bottom, and margin of each at the left and
  // top. With margin 1 and a region 12 wide, the image is 14 wide and columns 0 and 13 are white.
  // With margin 0 the region starts right at the guard memory.
  WarpImage dst(WarpLayout_AC4, margin + regionSize.width + 1, margin + regionSize.height + 1);
  src.forEachElement([&](int x, int y, int c) { src.set(x, y, c, 0); });
  dst.forEachElement([&](int x, int y, int c) {
    dst.set(x, y, c, x < margin || y < margin || x == dst.width - 1 || y == dst.height - 1 ? 255 : 0);
  });
  const std::vector<double> before = dst.values();
  // The status is ignored because extreme maps may be refused. Smoothing blends black with black
  // inside the region, so a pixel that changes there took its colour from elsewhere.
  shear(src, dst, {margin, margin, regionSize.width, regionSize.height}, map, mode | InterpolationFlagSmoothEdge);
  // A failure leaves only this function, so the caller's remaining rounds still run. The printed
  // map helps to repeat the case.
  ASSERT_EQ(dst.values(), before) << testing::PrintToString(map);
}

TEST(ShearImage, TouchesNoPixelOutsideTheDestinationRegion) {
  // Edges whose last crossing rounds to a hair beyond the region.
  checkStaysInRegion({5, 13}, {8, 15}, 0, {-0.6, 0.2, 7, 2}, InterpolationLinear);
  checkStaysInRegion({13, 11}, {14, 8}, 0, {-0.2, -0.6, 3, -3}, InterpolationLinear);

  // Shears whose product is 1 or close to it make the determinant 1 - xShear * yShear vanish or
  // nearly so. The huge values exceed the range of int32_t, and 1e306 squared overflows a double.
  const double wild[] = {1e-300, 1 - 2e-10, 1, 1e8, -1e15, 1e17, -1e150, 1e306, NAN};
  // Each value is wild in one of four draws, so about a third of the rounds, 81 in 256, have an
  // ordinary map.
  const auto any = [&](double usual) { return RandomInt(0, 3) ? usual : RandomOf(wild); };
  for (int round = 0; round < 4000; ++round) {
    checkStaysInRegion(
        {RandomInt(2, 12), RandomInt(2, 12)}, {RandomInt(1, 12), RandomInt(1, 12)}, RandomInt(0, 1),
        {any(RandomInt(-15, 15) / 10.0), any(RandomInt(-15, 15) / 10.0), any(RandomInt(-6, 9)), any(RandomInt(-6, 9))},
        std::array{1, 2, 4, 6}[round % 4]);
  }
}

}  // namespace
}  // namespace vantrel
