// The box filter and its three paths.
#include "primitives/filters/box/box.h"

#include "primitives/filters/filters.h"
#include "tests/filters/images.h"

namespace vantrel {
namespace {

// Compares box filters with means summed pixel by pixel, over random images and anchors. A BoxCase
// names a mask and the rounding expected for it, and expectBoxMeans turns that into an expected
// image and runs the filter. The tests reach the paths first through FilterBox and then directly,
// with small adapters that give each path the same argument list. The remaining tests cover single
// results that random images would rarely show, and the order of refusals.
struct BoxCase {
  int32_t maskW, maskH;
  int64_t multiplier, shift;  // 0: the mean is rounded down
};

// Holds a filter with FilterBox's arguments against plain sums.
void expectBoxMeans(const auto& filter, BoxCase box, PixelFormat format, int32_t width, bool white = false) {
  // The anchor lies anywhere in the mask, and the source gets just the border that the mask then
  // reaches: a width of 5 with left at 1 needs 1 pixel on the left and 3 on the right.
  const int32_t height = RandomInt(1, 4), left = RandomInt(0, box.maskW - 1), top = RandomInt(0, box.maskH - 1);
  const TestImage<uint8_t> src(width, height, format, {left, top, box.maskW - 1 - left, box.maskH - 1 - top});
  const TestImage<uint8_t> dst(width, height, format);
  // White pixels give the largest sum that a mask can have, and so show an overflow.
  if (white) src.fill(255);
  const auto mean = [&](int32_t x, int32_t y, int32_t c) {
    int64_t sum = 0;
    for (int32_t j = 0; j < box.maskH; ++j) {
      for (int32_t i = 0; i < box.maskW; ++i) sum += src.at(x - left + i, y - top + j, c);
    }
    // The shift decides the rounding: with one, half is added before shifting; without, the
    // division drops the remainder.
    return box.shift ? (sum * box.multiplier + (1 << (box.shift - 1))) >> box.shift : sum / (box.maskW * box.maskH);
  };
  EXPECT_TRUE(dst.becomes(mean,
                          [&] {
                            EXPECT_EQ(filter(src.data(), src.step(), dst.data(), dst.step(), width, height, box.maskW,
                                             box.maskH, left, top),
                                      StatusOk);
                          }))
      << box.maskW << " x " << box.maskH;
}

TEST(FilterBox, GivesTheMeanOfEachPath) {
  // Each multiplier is 2^shift over the number of cells, rounded up: 65536 / 25 = 2621.44 gives
  // 2622.
  const BoxCase small[] = {{1, 1, 4096, 12},   {2, 1, 4096, 13}, {1, 2, 4096, 13},  {3, 1, 2731, 13},
                           {3, 3, 0, 0},       {5, 5, 2622, 16}, {7, 7, 2675, 17},  {10, 10, 2622, 18},
                           {127, 1, 2065, 18}, {7, 9, 2081, 17}, {16, 8, 4096, 19}, {1, 129, 4065, 19}};
  // The first mask has 8100 cells and still uses a reciprocal; 8101 cells are divided. White at 90
  // x 90 gives 2065500 * 2072 + 2^23 = 4288104608, which just fits in 32 unsigned bits.
  const BoxCase large[] = {{90, 90, 2072, 24}, {91, 91, 0, 0}, {8101, 1, 0, 0}, {1, 8101, 0, 0}};
  for (const auto& build : ALL_BUILDS(FilterBox)) {
    SCOPED_TRACE(build.name);
    for (const BoxCase& box : small) {
      for (const int32_t width : kTestWidths) expectBoxMeans(build.call, box, kAC4, width, width == 12);
    }
    for (const BoxCase& box : large) {
      for (const bool white : {false, true}) expectBoxMeans(build.call, box, kAC4, 5, white);
    }
  }
}

TEST(FilterBox, PathsAlsoServeOneAndThreeBytePixels) {
  for (const PixelFormat format : {kC1, kC3}) {
    const auto expectPath = [&](auto* path, BoxCase box, int32_t width) {
      WorkMemory work;
      // The paths take work memory first and the pixel stride last, which FilterBox doesn't, so
      // the lambda adds both.
      expectBoxMeans([&](auto... arguments) { return path(work, arguments..., format.stride); }, box, format, width);
    };
    for (const auto& build : ALL_BUILDS(BoxFilterLargeMask)) expectPath(build.call, {91, 90, 0, 0}, 3);
    for (const int32_t width : kTestWidths) {
      for (const auto& build : ALL_BUILDS(BoxFilterFixedPoint)) expectPath(build.call, {3, 3, 3641, 15}, width);
      for (const auto& build : ALL_BUILDS(BoxFilter3x3)) {
        // This path knows its mask size and needs no work memory, so the adapter drops the two
        // mask arguments.
        const auto filter = [&](auto src, int32_t srcStep, auto dst, int32_t dstStep, int32_t w, int32_t h, int32_t,
                                int32_t, int32_t anchorX, int32_t anchorY) {
          return build.call(src, srcStep, dst, dstStep, w, h, anchorX, anchorY, format.stride);
        };
        expectBoxMeans(filter, {3, 3, 0, 0}, format, width);
      }
    }
  }
}

TEST(FilterBox, RoundsSomeMeansOneTooHigh) {
  // With 2622 and a shift of 16, 2362 * 2622 + 32768 = 6225932 reaches 95 * 65536 = 6225920, but
  // 2361 stays below it.
  for (const auto& [sum, mean] : {std::pair{2361, 94}, {2362, 95}}) {  // 2362 / 25 is 94.48
    TestFrame src(5, 5, {94}), dst(1, 1);
    src.at(0, 0)[0] += sum - 25 * 94;
    EXPECT_EQ(FilterBox(src.at(0, 0).data(), 20, dst.at(0, 0).data(), 4, 1, 1, 5, 5, 0, 0), StatusOk);
    EXPECT_EQ(dst.at(0, 0)[0], mean);
  }
}

TEST(FilterBox, HasAFinerReciprocalToo) {
  int32_t shift, multiplier;
  // 0xAAAAAA / 2^25 is 11184810 / 33554432, just under a third.
  BoxReciprocalToFixed_Sse2(1 / 3.0f, &shift, &multiplier, 0);
  EXPECT_EQ(std::pair(multiplier, shift), std::pair(0xAAAAAA, 25));
  BoxReciprocalToFixed_Sse2(1, &shift, &multiplier, 0);
  EXPECT_EQ(std::pair(multiplier, shift), std::pair(65536, 24));
}

TEST(FilterBox, SumsAColumnBeyond32Bits) {
  // The sum is 2^25 * 200 = 6710886400. Cut to 32 bits it would give a mean of 72.
  const int32_t maskH = 1 << 25;
  const std::vector<uint8_t> src(maskH, 200);
  uint8_t mean = 0;
  WorkMemory work;
  EXPECT_EQ(BoxFilterLargeMask_Sse2(work, src.data(), 1, &mean, 1, 1, 1, 1, maskH, 0, 0, 1), StatusOk);
  EXPECT_EQ(mean, 200);
}

TEST(FilterBox, RefusesInOrderAndChangesNothing) {
  const TestImage<uint8_t> src(1, 1), dst(1, 1);
  const uint8_t* in = src.data();
  uint8_t* out = dst.data();
  for (const auto& build : ALL_BUILDS(FilterBox)) {
    EXPECT_TRUE(dst.survives([&] {
      // Each of the first four calls also breaks a rule that is checked later, so its status shows
      // which check comes first.
      EXPECT_EQ(build.call(in, 0, nullptr, 4, 1, 1, 1, 1, 0, 0), StatusNullPointer);
      EXPECT_EQ(build.call(in, 4, out, 0, 0, 1, 1, 1, 0, 0), StatusBadStep);
      EXPECT_EQ(build.call(in, 4, out, 4, 1, 0, 0, 1, 0, 0), StatusBadSize);
      EXPECT_EQ(build.call(in, 4, out, 4, 1, 1, 1, 0, -1, 0), StatusBadMaskSize);
      EXPECT_EQ(build.call(in, 4, out, 4, 1, 1, 2, 3, 2, 0), StatusBadAnchor);
      EXPECT_EQ(build.call(in, 4, out, 4, 1, 1, 2, 3, 0, -1), StatusBadAnchor);

      const AllocationWatch watch(0);
      EXPECT_EQ(build.call(in, 4, out, 4, 1, 1, 2, 2, 0, 0), StatusNoMemory);
      EXPECT_EQ(build.call(in, 4, out, 4, 1, 1, 65536, 65536, 0, 0), StatusNoMemory);  // as a large mask
      EXPECT_EQ(build.call(in, 4, out, 4, 1 << 28, 1, 2, 2, 0, 0), StatusNoMemory);    // without asking
      EXPECT_EQ(build.call(in, 4, out, 4, INT32_MAX, 1, INT32_MAX, 1, 0, 0), StatusNoMemory);
      // Only the first two calls get as far as asking for memory.
      EXPECT_EQ(watch.requests, (std::vector<size_t>{16 * 5, 12 * 65539}));
    }));
  }
}

}  // namespace
}  // namespace vantrel
