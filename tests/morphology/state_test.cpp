// How masks are classified, and how their states are sized and laid out.
#include "primitives/morphology/state.h"

#include <cfloat>
#include <memory>

#include "tests/morphology/reference.h"

namespace vantrel {
namespace {

using Ints = std::vector<int32_t>;
using State = std::unique_ptr<MorphState, Status (*)(MorphState*)>;

const std::vector<std::string> kCross = {".#.", "###", ".#."};

// The cases below name only what differs from an image of 100 four-channel byte pixels.
struct Purpose {
  int32_t roiWidth = 100, dataType = MorphData8u, channels = 4, forceGeneral = 0;
};

// Lets the initializer allocate the state and hands it to an owner that frees it. The deleter is
// one fixed build, so it also has to free what other builds allocated.
State stateOf(const TestMask& mask, Purpose purpose = {}, MorphStateInitializer* init = MorphStateInit_Sse2) {
  MorphState* state = nullptr;
  EXPECT_EQ(init(purpose.dataType, purpose.channels, purpose.roiWidth, mask.cells.data(), mask.width, mask.height,
                 mask.anchorX, mask.anchorY, &state, nullptr, MorphInitAllocate, purpose.forceGeneral),
            StatusOk);
  return {state, MorphStateFree_Sse2};
}

TEST(MorphState, HasTheKindAndSizeOfItsMask) {
  const TestMask cross(kCross, 1, 1), wideCross({"..#..", "#####", "..#.."}, 2, 1);
  // The sizes are exact, so a change in the layout shows here. A cross keeps its row runs at four
  // bytes per pixel, as four bytes or as one float, with the same size; with four floats it
  // becomes general. Forcing has no effect on rectangles and empty masks, and -1 forces as well as
  // 1 would.
  const struct {
    TestMask mask;
    Purpose purpose;
    MorphMaskKind kind;
    int32_t bytes;
  } cases[] = {
      {Square(2), {640}, MorphMaskRectangle, 10560},
      {Square(3), {640}, MorphMaskRectangle, 15760},
      {Square(10), {640}, MorphMaskRectangle, 52256},
      {Square(3), {100, MorphData8u, 1}, MorphMaskRectangle, 1000},
      {Square(3), {100, MorphData8u, 3}, MorphMaskRectangle, 2200},
      {Square(3), {100, MorphData32f, 1}, MorphMaskRectangle, 2800},
      {Square(3), {100, MorphData32f, 3}, MorphMaskRectangle, 7600},
      {Square(3), {100, MorphData32f, 4}, MorphMaskRectangle, 10000},
      {Square(3), {.forceGeneral = 1}, MorphMaskRectangle, 2800},
      {{3, 3, 1, 1, 0}, {.forceGeneral = 1}, MorphMaskEmpty, 96},
      {cross, {}, MorphMaskRowRuns, 3304},
      {cross, {100, MorphData32f, 1}, MorphMaskRowRuns, 3304},
      {{{"###", "...", "###"}, 1, 0}, {}, MorphMaskRowRuns, 1992},
      {cross, {.forceGeneral = -1}, MorphMaskGeneral, 3120},
      {cross, {100, MorphData32f, 4}, MorphMaskGeneral, 10512},
      {wideCross, {100, MorphData32f, 3}, MorphMaskGeneral, 8208},
      {{kCross, 0, 0}, {}, MorphMaskGeneral, 3120},                 // a run misses the anchor's column
      {{{"...", ".#.", "###"}, 1, 0}, {}, MorphMaskGeneral, 3120},  // the anchor is above all runs
      {{{"##.", ".##", "..."}, 1, 0}, {}, MorphMaskGeneral, 3120},  // equal lengths in other columns
      {{{"###", "#.#", "###"}, 0, 0}, {}, MorphMaskGeneral, 3120},  // two runs in a row
  };
  for (const auto& build : ALL_BUILDS(MorphStateInit)) {
    for (const auto& test : cases) {
      // Failures are told apart by the index of the case.
      SCOPED_TRACE(&test - cases);
      const State state = stateOf(test.mask, test.purpose, build.call);
      EXPECT_EQ(state->kind, test.kind);
      EXPECT_EQ(state->totalBytes, test.bytes);
      // The copy holds the whole mask as it was passed, even where the shape is trimmed.
      EXPECT_TRUE(std::equal(test.mask.cells.begin(), test.mask.cells.end(), partAt(state.get(), state->maskCopy)));
    }
  }
}

TEST(MorphState, TrimsARectangleAndKeepsItsRemoteAnchor) {
  const State state = stateOf({{".....", ".....", ".....", "...##", "...##"}, 0, 0});
  // The rectangle begins at column 3 and row 3, so the anchor at 0, 0 becomes 0 - 3 = -3 in both
  // directions and lies outside it.
  EXPECT_EQ((Ints{state->maskW, state->maskH, state->anchorX, state->anchorY}), (Ints{2, 2, -3, -3}));
  // Offsets count from the start of the state. The copy of all 25 cells runs from 112 to 137, and
  // the work area follows at the next multiple of 16, which is 144. An offset of 0 stands for no
  // table.
  EXPECT_EQ((Ints{state->shape, state->maskCopy, state->workArea, state->erosionTable}), (Ints{80, 112, 144, 0}));
}

TEST(MorphState, ListsRowRunsLongestFirst) {
  const State state = stateOf({{"......", "..#...", "......", ".####.", "..##..", "..#..."}, 2, 3});
  const MorphShape* shape = partAt<MorphShape>(state.get(), state->shape);
  // Offsets of these arrays count from the shape, not from the state.
  const auto array = [&](int32_t offset, int32_t count) {
    return Ints(partAt<int32_t>(shape, offset), partAt<int32_t>(shape, offset) + count);
  };
  // The cells span columns 1 to 4 and rows 1 to 5, so the anchor at 2, 3 becomes 1, 2.
  EXPECT_EQ((Ints{shape->width, shape->height, shape->anchorX, shape->anchorY}), (Ints{4, 5, 1, 2}));
  // Only rows with a run are listed, counted from the first of them; row 2 of the mask is empty,
  // so 1 is missing.
  EXPECT_EQ(array(shape->rowOffsets, shape->rowCount), (Ints{0, 2, 3, 4}));
  // The rows have lengths 1, 4, 2 and 1, each given as its place in the list of different lengths
  // 4, 2, 1.
  EXPECT_EQ(array(shape->rowLengthIndex, shape->rowCount), (Ints{2, 0, 1, 2}));
  EXPECT_EQ(array(shape->runLengths, shape->lengthCount), (Ints{4, 2, 1}));
  // The anchor's column counted from the begin of each run: the run of 4 begins at column 1, one
  // before the anchor, and the others begin at the anchor itself.
  EXPECT_EQ(array(shape->runAnchors, shape->lengthCount), (Ints{1, 0, 0}));
}

TEST(MorphState, FillsFloatTablesWithTheLargestFiniteValues) {
  const State state = stateOf({kCross, 1, 1}, {100, MorphData32f, 4});
  const float *dilation = partAt<float>(state.get(), state->dilationTable),
              *erosion = partAt<float>(state.get(), state->erosionTable);
  // There are four floats per cell. Index 3 is the last of the corner cell, which is not in the
  // cross, and index 4 the first of the next cell, which is. Erosion has the signs the other way
  // round.
  EXPECT_EQ((std::array{dilation[3], dilation[4], erosion[3], erosion[4]}),
            (std::array{-FLT_MAX, FLT_MAX, FLT_MAX, -FLT_MAX}));
}

TEST(MorphState, RefusesBadArgumentsInOrder) {
  const uint8_t mask[2] = {1, 1};
  MorphState* state = nullptr;
  for (const auto& build : ALL_BUILDS(MorphStateCreate)) {
    EXPECT_EQ(build.call(0, nullptr, 2, 1, 0, 0, &state), StatusNullPointer);
    EXPECT_EQ(build.call(1, mask, 0, 1, 0, 0, nullptr), StatusBadSize);
    EXPECT_EQ(build.call(1, mask, 2, 1, 2, 0, nullptr), StatusBadAnchor);
    // Only the place for the result is missing here, so it is checked after size and anchor.
    EXPECT_EQ(build.call(1, mask, 2, 1, 1, 0, nullptr), StatusNullPointer);
    // Pixels of four bytes make a row of 1 << 29 of them 2^31 bytes, one more than an int32_t
    // holds. This is reported as a lack of memory.
    EXPECT_EQ(build.call(1 << 29, mask, 2, 1, 1, 0, &state), StatusNoMemory);
  }
  // Asking for the size needs somewhere to put it, and building in the caller's memory needs that
  // memory, but here pSize and the state are both null.
  for (const int32_t mode : {MorphInitSizeOnly, MorphInitCallerMemory}) {
    EXPECT_EQ(MorphStateInit_Sse2(MorphData8u, 4, 1, mask, 2, 1, 0, 0, &state, nullptr, mode, 0), StatusNullPointer);
  }
  EXPECT_EQ(state, nullptr);
  EXPECT_EQ(MorphStateFree(nullptr), StatusNullPointer);
}

TEST(MorphState, LeavesNothingBehindWhenMemoryIsShort) {
  for (const size_t granted : {0, 1}) {
    AllocationWatch watch(granted);
    MorphState* state = nullptr;
    // With none granted the first request fails, with one granted a later one does, so the block
    // already obtained has to be given back. The temporary mask lives until the call is over.
    EXPECT_EQ(MorphStateCreate(9, Square(2).cells.data(), 2, 2, 0, 0, &state), StatusNoMemory);
    EXPECT_EQ(state, nullptr);
    EXPECT_EQ(watch.liveBlocks, 0);
  }
}

}  // namespace
}  // namespace vantrel
