// What the resize refuses, which pixels it picks, and how much memory it asks for.
#include "tests/resize/resampling.h"

namespace vantrel {
namespace {

constexpr int32_t kSmooth = InterpolationFlagSmoothEdge, kFade = InterpolationFlagFadeEdge;
constexpr int32_t kAntialias = InterpolationFlagAntialias;

// Each row starts from ResizeCall's defaults and names just what departs from them. Rows with two
// faults pin the order of the checks: a size of 0 beats a factor of -1, a factor of 0 beats mode
// 3, mode 9 beats a region outside the source, and that region in turn beats a shift that leaves
// no pixels. The fade row with factor 0.15 and shift 0.25 maps 10 pixels to 0.25..1.75, which
// covers no pixel whole, so the destination is empty.
TEST(ResizeImage, ReportsTheFirstFaultAndWritesNothing) {
  const std::pair<ResizeCall, Status> cases[] = {
      {{.srcSize = {0, 10}, .srcRoi = {0, 0, 1, 1}, .xFactor = -1}, StatusBadSize},
      {{.srcRoi = {-1, 0, 5, 5}}, StatusBadSize},
      {{.dstRoi = {0, 0, 5, 0}}, StatusBadSize},
      {{.yFactor = 0, .interpolation = 3}, StatusBadResizeFactor},
      {{.xFactor = NAN}, StatusBadResizeFactor},
      {{.yFactor = INFINITY}, StatusBadResizeFactor},
      {{.xShift = NAN}, StatusBadResizeFactor},
      {{.srcRoi = {10, 0, 5, 5}, .interpolation = 9}, StatusBadInterpolation},
      {{.interpolation = 2 | kSmooth | kFade}, StatusBadInterpolation},
      {{.xFactor = 2, .interpolation = 8 | kFade | kAntialias}, StatusBadInterpolation},
      {{.srcRoi = {10, 0, 5, 5}, .yFactor = 1.0000001, .interpolation = 8}, StatusBadResizeFactor},
      {{.srcRoi = {0, 10, 5, 5}, .xShift = 100}, StatusRoiOutside},
      {{.xShift = -10}, StatusEmptyDestination},
      {{.yShift = 1e10}, StatusEmptyDestination},
      {{.xFactor = 0.15, .xShift = 0.25, .interpolation = 2 | kFade}, StatusEmptyDestination},
      {{.dstRoi = {INT32_MAX, 0, 9, 9}, .xShift = INT32_MAX}, StatusBadSize},
      {{.srcSize = {10, 1 << 26}}, StatusBadSize},  // 2.5 GiB
  };
  // The random background makes a stray write show up, where a uniform one could hide a write of
  // the same value.
  const TestFrame src = RandomFrame(10, 10), before = RandomFrame(40, 40);
  for (const auto& build : ALL_BUILDS(ResizeImage)) {
    SCOPED_TRACE(build.name);
    for (const auto& entry : cases) {
      // A fresh copy for each case keeps a write made by one from being blamed on the next.
      TestFrame dst = before;
      // The subtraction yields the row's index, which works because the loop binds to the array's
      // own elements by reference.
      EXPECT_EQ(entry.first.run(build, src, dst), entry.second) << "case " << &entry - cases;
      EXPECT_TRUE(SameFrame(dst, before));
    }
    // One pointer at a time is null: source, destination, then buffer. Sizes, regions and factors
    // are all zero here, so the status also proves that pointers are checked before anything else.
    for (int missing = 0; missing < 3; ++missing) {
      uint8_t byte = 0, *pointers[] = {&byte, &byte, &byte};
      pointers[missing] = nullptr;
      EXPECT_EQ(build.call(pointers[0], {}, 0, {}, pointers[1], 0, {}, 0, 0, 0, 0, 0, pointers[2]), StatusNullPointer);
    }
  }
}

// The region runs from shift to shift + 10. Without an edge flag a pixel belongs to it if its
// centre does, borders included: 2.5..12.5 takes pixels 2 to 12, so begin is 2 and end 13. With
// smooth or fade a pixel must be covered whole, which leaves 3 to 11. An edge 5e-11 off a pixel
// border still counts as on it, and the result is cut to the destination's 0..40, as with 35.75.
TEST(ResizeCheck, RoundsTheMappedEdges) {
  const struct {
    double shift;  // of a source that is 10 wide and high
    int32_t flag, begin, end;
  } cases[] = {{2.5, 0, 2, 13},       {2.5000001, 0, 3, 13},           {2.4999999, 0, 2, 12},
               {2.5, kSmooth, 3, 12}, {2.00000000005, kSmooth, 2, 12}, {1.99999999995, kFade, 2, 12},
               {-3.25, kFade, 0, 6},  {35.75, kAntialias, 36, 40}};
  for (const auto& build : ALL_BUILDS(ResizeCheckAndClip)) {
    for (const auto& [shift, flag, begin, end] : cases) {
      // The region of 99 x 99 is larger than the source, so the check has to clip it to 10 x 10
      // before mapping; otherwise the ends in the table would not hold.
      const ResizeCall call = {.srcRoi = {0, 0, 99, 99}, .xShift = shift, .yShift = shift, .interpolation = 2 | flag};
      ResizeContext c;
      ASSERT_EQ(call.check(&c, build.call), StatusOk);
      EXPECT_EQ(std::tuple(c.dstX, c.dstY, c.dstWidth, c.dstHeight), std::tuple(begin, begin, end - begin, end - begin))
          << build.name << " shift " << shift;
      // The three fields together must give back exactly the bit that was passed, so none may hold
      // a flag that was not asked for.
      EXPECT_EQ(c.smoothEdge | c.fadeEdge | c.antialias, uint32_t(flag));
    }
  }
}

TEST(ResizeCheck, MapsTheRegionAndLowersTheModeForSmallImages) {
  for (const auto& build : ALL_BUILDS(ResizeCheckAndClip)) {
    ResizeContext c;
    // Across, 8..28 maps to 8 * 0.5 + 3 = 7 and 28 * 0.5 + 3 = 17. Down, the region ends at the
    // source's 50 rows, so 4..50 maps to 0..11.5, which the destination's rows 2 to 10 cut to
    // 2..11. The offsets are the negated shift times the inverse factor: -3 * 2 = -6 and 1 * 4 =
    // 4. These values are exact in binary, so comparing them with == is sound.
    ASSERT_EQ((ResizeCall{{100, 50}, {8, 4, 20, 99}, {1, 2, 40, 9}, 0.5, 0.25, 3, -1, 8}.check(&c, build.call)),
              StatusOk);
    EXPECT_EQ(std::tuple(c.xMin, c.xMax, c.yMin, c.yMax), std::tuple(7, 17, 2, 11));
    EXPECT_EQ(std::tuple(c.xInvFactor, c.yInvFactor, c.xOffset, c.yOffset, c.pixelArea),
              std::tuple(2, 4, -6, 4, 0.125));

    // The smaller side decides. Mode 16 needs 6 pixels each way, falls to 4 at 5 and straight to 2
    // at 3; modes 6 and 7 need 4 and fall to 2. Modes 1 and 8 stay even for a single pixel.
    for (const auto& [width, height, mode, lowered] : {std::tuple{6, 6, 16, 16},
                                                       {5, 99, 16, 4},
                                                       {99, 3, 16, 2},
                                                       {4, 4, 6, 6},
                                                       {3, 99, 7, 2},
                                                       {1, 1, 1, 1},
                                                       {1, 1, 8, 8}}) {
      // The region is a single pixel in each case, so a mode that survives shows that the whole
      // source's size counts, not the region's.
      const ResizeCall call = {.srcSize = {width, height}, .srcRoi = {0, 0, 1, 1}, .interpolation = mode};
      ASSERT_EQ(call.check(&c, build.call), StatusOk);
      EXPECT_EQ(c.mode, lowered) << build.name << " " << width << " x " << height;
    }
  }
}

TEST(GetResizeBufferSize, FollowsItsFormulas) {
  // A size that no formula gives, so that a refused call can be seen to leave the output alone.
  constexpr int32_t kUntouched = -1;
  const struct {
    ImageSize src, dst;
    int32_t channels, interpolation, size;
    Status status = StatusOk;
  } cases[] = {
      {{9, 9}, {1, 1}, 1, 1, 144},
      {{9, 9}, {1, 1}, 1, 1 | kAntialias, 144, StatusFlagIgnored},
      {{734, 792}, {640, 480}, 4, 2 | kSmooth, 30608},
      {{9, 9}, {100, 50}, 3, 5, 12496},
      {{9, 9}, {100, 50}, 3, 16 | kFade, 15696},
      {{100, 9}, {7, 7}, 3, 8 | kAntialias, 2704, StatusFlagIgnored},
      {{200, 100}, {100, 50}, 4, 2 | kAntialias, 328912},
      {{30, 10}, {20, 40}, 1, 16 | kAntialias, 6288},
      {{0, 9}, {9, 9}, 2, 3, kUntouched, StatusBadSize},
      {{9, 9}, {9, 9}, 2, 3, kUntouched, StatusBadChannels},
      {{9, 9}, {9, 9}, 4, 2 | kSmooth | kAntialias, kUntouched, StatusBadInterpolation},
      {{8192, 8192}, {8192, 8192}, 4, 2 | kAntialias, kUntouched, StatusBadSize},
      {{INT32_MAX, INT32_MAX}, {INT32_MAX, 1}, 4, 16 | kAntialias, kUntouched, StatusBadSize},
      {{9, 9}, {INT32_MAX, INT32_MAX}, 4, 16, kUntouched, StatusBadSize},
  };
  for (const auto& build : ALL_BUILDS(GetResizeBufferSize)) {
    SCOPED_TRACE(build.name);
    // Everything else is invalid too, so the null check must come first.
    EXPECT_EQ(build.call({}, {}, 0, 0, nullptr), StatusNullPointer);
    for (const auto& c : cases) {
      int32_t size = kUntouched;
      // The origins are not zero, yet the expected sizes depend on width and height alone. A
      // formula that used a right or bottom edge in place of an extent would fail.
      const ImageRect src = {3, 4, c.src.width, c.src.height}, dst = {5, 6, c.dst.width, c.dst.height};
      EXPECT_EQ(build.call(src, dst, c.channels, c.interpolation, &size), c.status) << "case " << &c - cases;
      // A status of zero or more comes with a size, and the Avx build asks for 16 bytes more than
      // the others. After an error the size must still be kUntouched, hence no 16 there.
      EXPECT_EQ(size, c.size + (build.rules == Rules::Avx && c.status >= 0 ? 16 : 0)) << "case " << &c - cases;
    }
  }
}

// The second value of a case is the number of blocks the resize must request for itself. At factor
// 0.01 one destination pixel draws on about 1 / 0.01 = 100 source pixels each way, although both
// regions are 1 x 1, so a size worked out from the regions is too small. At 0.4 with full regions
// the caller's buffer has to do.
TEST(ResizeImage, BringsItsOwnBufferOnlyWhereTheReportedSizeFallsShort) {
  const std::pair<ResizeCall, size_t> cases[] = {
      {{{100, 100}, {50, 50, 1, 1}, {0, 0, 1, 1}, 0.01, 0.01, 0, 0, 8}, 1},
      {{{100, 100}, {50, 50, 1, 1}, {0, 0, 1, 1}, 0.01, 0.01, 0, 0, 2 | kAntialias}, 1},
      {{{100, 100}, {0, 0, 100, 100}, {0, 0, 40, 40}, 0.4, 0.4, 0, 0, 8}, 0},
      {{{100, 100}, {0, 0, 100, 100}, {0, 0, 40, 40}, 0.4, 0.4, 0, 0, 16 | kAntialias}, 0},
      {{{100, 100}, {0, 0, 100, 100}, {0, 0, 40, 40}, 0.4, 0.4, 0, 0, 16}, 0},
      {{{5, 5}, {0, 0, 5, 5}, {0, 0, 2, 2}, 0.4, 0.4, 0, 0, 16}, 0},  // lowered to a mode that reports more
  };
  const Pixel color = {10, 20, 30, 40};
  // One colour everywhere: weights that add up to 1 give it back in any mode, so no reference
  // picture is needed.
  const TestFrame src(100, 100, color);
  for (const auto& build : ALL_BUILDS(ResizeImage)) {
    for (const auto& [call, blocks] : cases) {
      // With 0 granted the request is refused, with 1 it is met; cases that need no block must
      // succeed both ways.
      for (const size_t granted : {0, 1}) {
        SCOPED_TRACE(testing::Message() << build.name << " " << call.interpolation << " " << call.xFactor);
        const AllocationWatch watch(granted);
        TestFrame dst(call.dstRoi.width, call.dstRoi.height);
        EXPECT_EQ(call.run(build, src, dst), granted < blocks ? StatusNoMemory : StatusOk);
        // A refusal must come before the first write, so the destination still holds zeros.
        EXPECT_TRUE(SameFrame(dst, TestFrame(dst.width, dst.height, granted < blocks ? Pixel{} : color)));
        // Refused requests count as well, so the resize may not try again after a failure. The
        // line below checks that a granted block is given back.
        EXPECT_EQ(watch.requests.size(), blocks);
        EXPECT_EQ(watch.liveBlocks, 0);
      }
    }
  }
}

// Edges within the check's tolerance of a pixel's centre or border, and factors at the ends of their range.
TEST(ResizeImage, StaysInsideItsImagesWhateverTheMapping) {
  // 5e-324 is the smallest positive double, and its inverse overflows to infinity. 0.499999999982
  // puts source column 5 at 2.49999999991, a hair short of the centre of pixel 2.
  const double factors[] = {5e-324, 1e-308, 1e-13, 1e-3, 0.499999999982, 0.499999995, 1, 1e9, 1e308};
  const double shifts[] = {0, 0.5, 0.5 - 9e-11, 0.5 + 9e-11, 1 + 1e-10, 3 - 1e-10, -4.5, -1e9, -1e308};
  const int32_t modes[] = {1, 2, 4, 8, 16}, flags[] = {0, kSmooth, kFade, kAntialias};
  for (int round = 0; round < 6000; ++round) {
    const auto build = RandomOf(ALL_BUILDS(ResizeImage));
    // With 5 or 6 pixels a side, mode 16 is sometimes lowered and sometimes kept.
    const TestFrame src(RandomInt(5, 6), RandomInt(5, 6), {9, 9, 9, 9});
    const ResizeCall call = {.srcSize = {src.width, src.height},
                             .dstRoi = {RandomInt(0, 1), RandomInt(0, 1), 7, 7},
                             .xFactor = RandomOf(factors),
                             .yFactor = RandomOf(factors),
                             .xShift = RandomOf(shifts),
                             .yShift = RandomOf(shifts),
                             .interpolation = RandomOf(modes) | RandomOf(flags)};
    TestFrame dst(9, 9, {1, 1, 1, 1});
    const AllocationWatch noMemory(0);  // or a footprint of 1e9 pixels would be served
    // Errors and StatusFlagIgnored both count as not served. Such rounds skip the next assertion
    // but still go through the loop below.
    const bool served = call.run(build, src, dst) == StatusOk;
    // The first pixel of the clipped rectangle is covered whole, so no blending with the
    // background may dim it.
    ASSERT_TRUE(!served || dst.at(call.context().dstX, call.context().dstY)[0] == 9) << "round " << round;
    for (int32_t i = 0; i < 81; ++i) {
      const int32_t x = i % 9 - call.dstRoi.x, y = i / 9 - call.dstRoi.y;
      // The source is 9, and edges can blend it with nothing but the background's 1 or with 0, so
      // a larger value must come from elsewhere.
      ASSERT_LE(dst.pixels[i][0], 9) << "round " << round;
      // The 7 x 7 region leaves a border of the 9 x 9 frame on at least two sides, and that border
      // must keep its 1.
      ASSERT_TRUE((x >= 0 && x < 7 && y >= 0 && y < 7) || dst.pixels[i][0] == 1) << "round " << round;
    }
  }
}

}  // namespace
}  // namespace vantrel
