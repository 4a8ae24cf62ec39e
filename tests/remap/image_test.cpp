// RemapImage: its checks, and which kernel it calls with which bounds.
#include "tests/remap/images.h"

namespace vantrel {
namespace {

// The default Call is valid, and each case spoils it. Cases with two faults fix the order of the
// checks: null pointers, then sizes, the interpolation, the steps, and last whether the region
// meets the source. A negative origin or an empty region counts as a bad size, not as a region
// outside.
TEST(RemapImage, ReportsItsFirstComplaint) {
  struct Call {
    int missing = -1;  // which of the four pointers is null
    ImageSize srcSize = {1, 1}, dstSize = {1, 1};
    ImageRect roi = {0, 0, 1, 1};
    int32_t mode = InterpolationLinear;
    // In the order source, x map, y map, destination.
    std::array<int32_t, 4> steps = {4, 4, 4, 4};
  };
  const std::pair<Call, Status> cases[] = {
      {{.missing = 0, .srcSize = {0, 1}}, StatusNullPointer},
      {{.missing = 1}, StatusNullPointer},
      {{.missing = 2}, StatusNullPointer},
      {{.missing = 3}, StatusNullPointer},
      {{.srcSize = {1, 0}, .mode = 3}, StatusBadSize},
      {{.dstSize = {0, 1}}, StatusBadSize},
      {{.roi = {0, -1, 1, 1}}, StatusBadSize},
      {{.roi = {0, 0, 0, 1}}, StatusBadSize},
      {{.mode = InterpolationBSpline, .steps = {0, 4, 4, 4}}, StatusBadInterpolation},
      {{.mode = InterpolationSuper}, StatusBadInterpolation},
      {{.mode = InterpolationLinear | InterpolationFlagFadeEdge}, StatusBadInterpolation},
      {{.mode = InterpolationFlagSmoothEdge}, StatusBadInterpolation},
      {{.roi = {1, 0, 1, 1}, .steps = {0, 4, 4, 4}}, StatusBadStep},
      {{.steps = {4, -4, 4, 4}}, StatusBadStep},
      {{.steps = {4, 4, 0, 4}}, StatusBadStep},
      {{.steps = {4, 4, 4, 0}}, StatusBadStep},
      {{.roi = {1, 0, 1, 1}}, StatusRoiOutside},
      {{.roi = {0, 1, 1, 1}}, StatusRoiOutside},
      {{}, StatusOk},
  };
  for (const auto& [call, status] : cases) {
    for (const auto& build : ALL_BUILDS(RemapImage)) {
      const Pixel src = {1, 2, 3, 4};
      Pixel dst = {};
      const float zero = 0;
      const auto given = [missing = call.missing](int which, auto* pointer) {
        return missing == which ? nullptr : pointer;
      };
      EXPECT_EQ(
          build.call(given(0, src.data()), call.srcSize, call.steps[0], call.roi, given(1, &zero), call.steps[1],
                     given(2, &zero), call.steps[2], given(3, dst.data()), call.steps[3], call.dstSize, call.mode),
          status);
      // A failing call must leave the destination alone. A successful one copies three channels
      // and keeps the fourth at 0.
      EXPECT_EQ(dst, (status == StatusOk ? Pixel{1, 2, 3, 0} : Pixel{}));
    }
  }
}

TEST(RemapImage, ClipsTheRegionAndFitsTheModeToTheSource) {
  struct Case {
    ImageSize srcSize;
    InterpolationMode mode;
    RemapModeColumn column;
  };
  // The shorter side of the source decides: Lanczos needs 6 pixels, the cubic modes 4 and linear
  // 2. Lanczos falls back to cubic at 4 or 5, and everything ends at nearest when a side has a
  // single pixel.
  const Case cases[] = {
      {{6, 6}, InterpolationLanczos3, RemapColumnLanczos3},     {{9, 5}, InterpolationLanczos3, RemapColumnCubic},
      {{4, 9}, InterpolationCatmullRom, RemapColumnCatmullRom}, {{4, 4}, InterpolationCubic, RemapColumnCubic},
      {{3, 9}, InterpolationLanczos3, RemapColumnLinear},       {{9, 3}, InterpolationCatmullRom, RemapColumnLinear},
      {{2, 2}, InterpolationCubic, RemapColumnLinear},          {{2, 2}, InterpolationNearest, RemapColumnNearest},
      {{9, 9}, InterpolationLinear, RemapColumnLinear},         {{1, 9}, InterpolationLinear, RemapColumnNearest},
      {{9, 1}, InterpolationLanczos3, RemapColumnNearest},
  };
  const Format format = FORMAT(8u, AC4);
  const ImageSize dstSize = {30, 10};
  for (const Case& c : cases) {
    const Image src = noiseImage(format, c.srcSize, 1);
    // The width reaches far past the source, and x + width exceeds 32 bits wherever x is above 0,
    // so the clipping must cope with that sum.
    const ImageRect roi = {c.srcSize.width / 4, c.srcSize.height / 3, INT32_MAX, 4};
    // The bounds are inclusive. For a 9 x 5 source the region starts at (2, 1), and they are 2, 1,
    // 8, 4.
    const Bounds bounds = {roi.x, roi.y, c.srcSize.width - 1, std::min(roi.y + 3, c.srcSize.height - 1)};
    for (const auto& build : ALL_BUILDS(RemapImage)) {
      for (const bool smooth : {false, true}) {
        // Both start from the same noise, so pixels that are skipped must match as well.
        const Image dst = noiseImage(format, dstSize, 2), expected = noiseImage(format, dstSize, 2);
        const Maps maps(dst, pointsAround(bounds, dstSize.width * dstSize.height));
        // The expected image comes from calling the kernel of the same build directly, with the
        // bounds and column worked out above.
        run(kernelOf(build.rules, format, {c.column, smooth}), src, bounds, maps, expected);
        EXPECT_EQ(build.call((uint8_t*)src.data(), src.size, src.step, roi, (float*)maps.x.data(), maps.x.step,
                             (float*)maps.y.data(), maps.y.step, (uint8_t*)dst.data(), dst.step, dstSize,
                             c.mode | (smooth ? InterpolationFlagSmoothEdge : 0)),
                  StatusOk);
        EXPECT_TRUE(dst.values() == expected.values()) << build.name << ", case " << &c - cases;
      }
    }
  }
}

}  // namespace
}  // namespace vantrel
