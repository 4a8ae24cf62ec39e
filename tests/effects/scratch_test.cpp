// The memory that effects keep.
#include "effects/scratch.h"

#include "tests/support/support.h"

namespace vantrel {
namespace {

// Checks by watching allocations that a ScratchImage reuses its block for an equal size, refuses
// sizes that are empty, negative or too large, and frees what it held.
TEST(ScratchImage, KeepsItsBlockAndRefusesWhatDoesNotFit) {
  AllocationWatch watch;
  {
    ScratchImage image;
    EXPECT_TRUE(image.prepare(10, 3));
    EXPECT_TRUE(image.prepare(10, 3));
    EXPECT_TRUE(image.prepare(3, 10, 2));
    EXPECT_EQ(image.step(), 6);
    // The second size needs 32768 * 16384 * 4 = 2^31 bytes, one more than INT32_MAX.
    for (const auto& [width, height] : {std::pair<int64_t, int64_t>{32768, 32769},
                                        {32768, 16384},
                                        {0, 1},
                                        {-1, -1},
                                        {int64_t(1) << 32, int64_t(1) << 32}}) {
      EXPECT_FALSE(image.prepare(width, height));
      EXPECT_EQ(image.data(), nullptr);
    }
    EXPECT_TRUE(image.prepareBuffer(7));
  }
  // The repeated 10 x 3 and the refused sizes add no request.
  EXPECT_EQ(watch.requests, (std::vector<size_t>{120, 60, 7}));
  EXPECT_EQ(watch.liveBlocks, 0);
}

}  // namespace
}  // namespace vantrel
