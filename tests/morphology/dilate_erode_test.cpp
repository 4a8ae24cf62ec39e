// Dilation and erosion by masks of every kind, and the copies that they use.
#include "primitives/morphology/kernels.h"
#include "tests/morphology/reference.h"

namespace vantrel {
namespace {

// A rectangle anywhere in its mask, so the anchor is often outside it.
TestMask randomRectangle() {
  TestMask mask = RandomlyAnchored(RandomInt(1, 12), RandomInt(1, 12), 0);
  // The width is drawn after the left edge so that the rectangle stays inside: in a mask 12 wide
  // with left at 9, it is 1 to 3.
  const int32_t left = RandomInt(0, mask.width - 1), width = RandomInt(1, mask.width - left);
  const int32_t top = RandomInt(0, mask.height - 1), height = RandomInt(1, mask.height - top);
  // Any value but 0 marks a cell, hence 200 in place of 1.
  for (int32_t y = top; y < top + height; ++y) std::fill_n(&mask.cells[y * mask.width + left], width, 200);
  return mask;
}

// Runs through the anchor's column, placed by their length; some rows are empty.
TestMask randomRuns() {
  TestMask mask = RandomlyAnchored(RandomInt(2, 20), RandomInt(2, 7), 0);
  for (int32_t y = 0; y < mask.height; ++y) {
    // The comparison gives a lower limit of 1 in the anchor's row and 0 elsewhere, so the mask has
    // at least one cell.
    const int32_t length = RandomInt(y == mask.anchorY, mask.width);
    // Equal lengths get the same begin, and the clamp keeps the anchor's column covered: in a mask
    // 10 wide with the anchor at 9, a run of 4 moves from 7 to 6 and covers 6 to 9.
    const int32_t begin = std::clamp(mask.anchorX - length / 2, 0, mask.width - length);
    std::fill_n(mask.cells.begin() + y * mask.width + begin, length, 1);
  }
  return mask;
}

TestMask randomCells() {
  TestMask mask = RandomlyAnchored(RandomInt(1, 9), RandomInt(1, 7));
  // About one cell in three is set, to any value but 0. Small masks sometimes come out with none
  // at all.
  for (uint8_t& cell : mask.cells) cell = RandomInt(0, 2) ? 0 : RandomInt(1, 255);
  return mask;
}

TEST(DilateErode, FollowTheDefinitionInAStateOfExactlyTheReportedSize) {
  const auto inits = ALL_BUILDS(MorphStateInit);
  int32_t masksOfKind[4] = {};
  for (int round = 0; round < 1200; ++round) {
    const TestMask mask = round % 3 == 0 ? randomRectangle() : round % 3 == 1 ? randomRuns() : randomCells();
    // Drawing the upper limit first makes small frames frequent, and with them masks that reach
    // over the edges.
    const TestFrame frame = RandomFrame(RandomInt(1, RandomInt(1, 45)), RandomInt(1, RandomInt(1, 25)));
    // The state may be made for a wider image than it is used on.
    const int32_t roiWidth = frame.width + RandomInt(0, 1);
    const auto init = [&](MorphState** pState, int32_t* pSize, MorphInitMode mode) {
      return inits[round % inits.size()].call(MorphData8u, 4, roiWidth, mask.cells.data(), mask.width, mask.height,
                                              mask.anchorX, mask.anchorY, pState, pSize, mode, 0);
    };
    int32_t size = 0;
    // The first call only asks for the size, the second builds the state in a block of just that
    // size, so a write past the reported size leaves the block.
    ASSERT_EQ(init(nullptr, &size, MorphInitSizeOnly), StatusOk);
    // The block begins at varying multiples of four, not only at multiples of 16.
    const Guarded block(size, 4 * RandomInt(0, 7));
    MorphState* state = reinterpret_cast<MorphState*>(block.data());
    ASSERT_EQ(init(&state, nullptr, MorphInitCallerMemory), StatusOk);
    // The table of a general mask must be aligned by its address, not just by its offset in the
    // block. For the other kinds the remainder by 1 is 0, which asks nothing.
    ASSERT_EQ(uintptr_t(block.data() + state->dilationTable) % (state->kind == MorphMaskGeneral ? 16 : 1), 0);
    ++masksOfKind[state->kind];

    for (const Extreme extreme : {Extreme::Max, Extreme::Min}) {
      const TestFrame expected = ByDefinition(extreme, frame, mask);
      for (const auto& build : extreme == Extreme::Max ? ALL_BUILDS(DilateImage) : ALL_BUILDS(ErodeImage)) {
        // The destination starts with random pixels, so one that is left out shows. The state
        // comes from one build of the initializer and must serve all builds of both operations.
        const StoredFrame src(frame), dst(RandomFrame(frame.width, frame.height));
        ASSERT_EQ(
            build.call(src.data(), src.step, dst.data(), dst.step, frame.width, frame.height, BorderReplicate, state),
            StatusOk);
        ASSERT_TRUE(SameFrame(dst.frame(), expected)) << build.name << ", kind " << state->kind << ", " << mask;
      }
    }
  }
  // The kinds come from random masks, so this makes sure that each of the four was really met.
  for (const int32_t count : masksOfKind) EXPECT_GT(count, 5);
}

TEST(DilateErode, CheckPointersSizeStepsBorderAndWidthInThisOrder) {
  uint8_t src[8] = {1}, dst[8] = {};
  MorphState* state = nullptr;
  // The state is for images one pixel wide, with a mask of a single cell taken from src[0].
  ASSERT_EQ(MorphStateCreate(1, src, 1, 1, 0, 0, &state), StatusOk);
  for (const auto& builds : {ALL_BUILDS(DilateImage), ALL_BUILDS(ErodeImage)}) {
    for (const auto& build : builds) {
      EXPECT_EQ(build.call(nullptr, 8, dst, 8, 0, 1, BorderConst, state), StatusNullPointer);
      EXPECT_EQ(build.call(src, 8, dst, 8, 0, 1, BorderConst, nullptr), StatusNullPointer);
      // From here each call mends what the one before was refused for and keeps the later
      // mistakes: a height of 0, a step of 7 for two pixels of four bytes, the border, and last a
      // width of 2 on a state for 1.
      EXPECT_EQ(build.call(src, 7, dst, 8, 2, 0, BorderConst, state), StatusBadSize);
      EXPECT_EQ(build.call(src, 7, dst, 8, 2, 1, BorderConst, state), StatusBadStep);
      EXPECT_EQ(build.call(src, 8, dst, 8, 2, 1, BorderConst, state), StatusBadArgument);
      EXPECT_EQ(build.call(src, 8, dst, 8, 2, 1, BorderReplicate, state), StatusBadSize);
    }
  }
  EXPECT_EQ(dst[0], 0);
  MorphStateFree(state);
}

TEST(CopyImage, TakesRowsWithoutGapsAndBottomUp) {
  const std::vector<uint8_t> rows = {1, 2, 3, 4, 5, 6, 7, 8};
  for (const auto& build : ALL_BUILDS(CopyImage_8u_C4)) {
    const Guarded src(rows), dst(rows.size());
    EXPECT_EQ(build.call(src.data(), 4, dst.data(), 4, 1, 2), StatusOk);
    EXPECT_EQ(dst.contents(), rows);
    // Starting at the last row with a negative step swaps the two rows.
    EXPECT_EQ(build.call(src.data() + 4, -4, dst.data(), 4, 1, 2), StatusOk);
    EXPECT_EQ(dst.contents(), (std::vector<uint8_t>{5, 6, 7, 8, 1, 2, 3, 4}));
    EXPECT_EQ(build.call(nullptr, 4, dst.data(), 4, 0, 2), StatusNullPointer);
    // A step of 4 is too short for five pixels as well, but the size is reported first.
    EXPECT_EQ(build.call(src.data(), 4, dst.data(), 4, 5, 0), StatusBadSize);
  }
}

TEST(ReplicateEdgeStrips, ChecksPointerThenStepThenSizes) {
  uint8_t image[4];
  EXPECT_EQ(ReplicateEdgeStrips_8u_C4_Sse2(nullptr, 0, 0, 1, 1, 1, 0, 0), StatusNullPointer);
  EXPECT_EQ(ReplicateEdgeStrips_8u_C4_Sse2(image, 0, 0, 1, 1, 1, 0, 0), StatusBadStep);
  // Between images of one pixel there is no room for an edge on top or at the left. INT32_MAX is
  // there because adding even 1 to it overflows.
  for (const auto& [top, left] : {std::pair{1, 0}, {0, 1}, {-1, 0}, {0, INT32_MAX}}) {
    EXPECT_EQ(ReplicateEdgeStrips_8u_C4_Sse2(image, 4, 1, 1, 1, 1, top, left), StatusBadSize);
  }
}

}  // namespace
}  // namespace vantrel
