// The bordered copy.
#include <algorithm>

#include "primitives/point/point.h"
#include "tests/support/support.h"

namespace vantrel {
namespace {

// Copies small random images into larger random ones with each build and compares the whole
// destination with a rule that clamps each coordinate into the source. A second test gives several
// wrong arguments at once to fix the order of the checks.
TEST(CopyReplicateBorder, GivesEveryPixelTheNearestSourceColor) {
  for (const auto& build : ALL_BUILDS(CopyReplicateBorder)) {
    for (int round = 0; round < 200; ++round) {
      const int width = RandomInt(1, 21), height = RandomInt(1, 4), top = RandomInt(0, 3), left = RandomInt(0, 3);
      const int dstWidth = left + width + RandomInt(0, 3), dstHeight = top + height + RandomInt(0, 3);
      const int srcStep = 4 * width + RandomInt(0, 5), dstStep = 4 * dstWidth + RandomInt(0, 5);
      // The expected image starts as the destination's own bytes, so a write to a fourth byte or
      // to row padding shows.
      std::vector<uint8_t> expected = RandomBytes(dstStep * dstHeight);
      const Guarded src(RandomBytes(srcStep * (height - 1) + 4 * width)), dst(expected);
      for (int y = 0; y < dstHeight; ++y) {
        for (int x = 0; x < dstWidth; ++x) {
          // With left 2 and width 3, column 0 gives -2 and takes source column 0, while column 6
          // gives 4 and takes column 2.
          const int from = std::clamp(y - top, 0, height - 1) * srcStep + 4 * std::clamp(x - left, 0, width - 1);
          std::copy_n(&src[from], 3, &expected[y * dstStep + 4 * x]);
        }
      }
      ASSERT_EQ(build.call(src.data(), srcStep, width, height, dst.data(), dstStep, dstWidth, dstHeight, top, left),
                StatusOk);
      ASSERT_EQ(dst.contents(), expected) << build.name;
    }
  }
}

TEST(CopyReplicateBorder, ChecksPointersThenStepsThenSizes) {
  uint8_t image[4];
  EXPECT_EQ(CopyReplicateBorder(nullptr, 0, 0, 1, image, 4, 1, 1, 0, 0), StatusNullPointer);
  EXPECT_EQ(CopyReplicateBorder(image, 4, 0, 1, image, 0, 1, 1, 0, 0), StatusBadStep);
  // A plain sum of INT32_MAX and the width 1 would overflow, so this left border must be refused
  // without relying on it.
  for (const auto& [top, left] : {std::pair{1, 0}, {0, 1}, {-1, 0}, {0, INT32_MAX}}) {
    EXPECT_EQ(CopyReplicateBorder(image, 4, 1, 1, image, 4, 1, 1, top, left), StatusBadSize);
  }
}

}  // namespace
}  // namespace vantrel
