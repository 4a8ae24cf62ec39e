// Colour to gray and its two rules.
#include <algorithm>

#include "primitives/point/point.h"
#include "tests/support/images.h"

namespace vantrel {
namespace {

// Works out gray by two integer rules and holds each build to them, one for columns in full groups
// and one for the columns left over. The group rule drops the low eight bits of each product
// before adding, saturates the sum at 65535 and reads it as signed, so a large sum turns negative
// and ends as 0. The other rule keeps full precision, rounds once and wraps to a byte.
uint8_t expectedGray(const uint8_t* pixel, const std::array<int, 3>& weights, bool inGroup) {
  int truncated = 8, exact = 2048;
  for (int c = 0; c < 3; ++c) {
    truncated += pixel[c] * weights[c] >> 8;
    exact += pixel[c] * weights[c];
  }
  return inGroup ? std::clamp(int16_t(std::min(truncated, 65535)) >> 4, 0, 255) : exact >> 12;
}

TEST(ColorToGray, RoundsTheLastColumnsByAnotherRule) {
  std::vector<Pixel> rows(9, {0, 2, 3, 99});
  rows.resize(18, {255, 255, 255, 0});
  for (const auto& build : ALL_BUILDS(ColorToGray)) {
    SCOPED_TRACE(build.name);
    const GuardedRows<> gray(9, 2);
    EXPECT_EQ(build.call(rows[0].data(), 36, gray.row(0), gray.step, 9, 2), StatusOk);
    // For {0, 2, 3} the group rule gives 8 + 18 + 5 = 31, and 31 >> 4 is 1. The exact rule gives
    // 2048 + 4808 + 1401 = 8257, and 8257 >> 12 is 2, in the ninth column only.
    EXPECT_EQ(gray.contents(0), (std::vector<uint8_t>{1, 1, 1, 1, 1, 1, 1, 1, 2}));
    EXPECT_EQ(gray.contents(1), std::vector<uint8_t>(9, 255));
    EXPECT_EQ(build.call(rows[0].data(), 0, nullptr, 0, 0, 1), StatusNullPointer);
    EXPECT_EQ(build.call(rows[0].data(), 0, gray.row(0), 0, 0, 1), StatusBadSize);
  }
}

TEST(ColorToGray, FollowsBothRulesForAnyWeightsAndPixelSize) {
  const float heavy[] = {15.5f, 0.25f, 9};  // sums that saturate and turn negative
  // The integer weights are the float ones times 4096, as 15.5 * 4096 = 63488.
  const std::pair<const float*, std::array<int, 3>> weightings[] = {{nullptr, {1225, 2404, 467}},
                                                                    {heavy, {63488, 1024, 36864}}};
  for (const auto& build : ALL_BUILDS(ColorToGrayRows)) {
    for (const auto& [weights, fixed] : weightings) {
      for (const int bytes : {3, 4}) {
        for (int width = 1; width <= 41; ++width) {
          // Groups hold eight pixels of four bytes but four pixels of three bytes, so a width of
          // 13 leaves five columns or one.
          const int height = 9, grouped = bytes == 4 ? width / 8 * 8 : width / 4 * 4;
          const Guarded src(RandomBytes(bytes * width * height)), dst(size_t(width * height));
          build.call(src.data(), bytes * width, dst.data(), width, width, height, weights, bytes);
          for (int i = 0; i < width * height; ++i) {
            ASSERT_EQ(dst[i], expectedGray(&src[bytes * i], fixed, i % width < grouped)) << build.name;
          }
        }
      }
    }
  }
}

}  // namespace
}  // namespace vantrel
