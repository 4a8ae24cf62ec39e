// Dilation and erosion by a mask of row runs. Each source row is filtered once per run length; an output row combines
// one such result per row of the mask.
#include "primitives/morphology/parts.h"

namespace vantrel {
namespace {

// The ring keeps the filtered results of the last shape->height source rows, one ring row per run
// length. One output row can touch just those source rows, so results are overwritten only when no
// later output row needs them.
template <class Op>
void runRows(const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, int32_t width, int32_t height,
             const MorphShape* shape, MaxMinRowKernel* const* kernels, uint8_t* ring, ptrdiff_t ringStep) {
  const int32_t* rowOffsets = partAt<int32_t>(shape, shape->rowOffsets);
  const int32_t* rowLengthIndex = partAt<int32_t>(shape, shape->rowLengthIndex);
  const int32_t* runLengths = partAt<int32_t>(shape, shape->runLengths);
  const int32_t* runAnchors = partAt<int32_t>(shape, shape->runAnchors);
  const auto result = [&](ptrdiff_t sourceRow, int32_t lengthIndex) {
    // With a height of 3 and two lengths, source row 4 with length index 1 lies in ring row 4 % 3
    // * 2 + 1 = 3.
    return rowAt(ring, ringStep, sourceRow % shape->height * shape->lengthCount + lengthIndex);
  };

  for (ptrdiff_t y = 0, unread = 0; y < height; ++y) {
    const ptrdiff_t top = y - shape->anchorY;
    // The classifier admits only anchors inside the shape's height, so even the first output row
    // finds source row 0 filtered.
    for (; unread < minOf<ptrdiff_t>(top + shape->height, height); ++unread) {
      for (int32_t i = 0; i < shape->lengthCount; ++i) {
        kernels[i](rowAt(src, srcStep, unread), result(unread, i), width, runLengths[i], runAnchors[i]);
      }
    }
    // Clamping repeats the edge rows: with anchorY 1, output row 0 has top = -1, and a run in box
    // row 0 uses source row 0.
    const auto run = [&](int32_t i) { return result(clamp(top + rowOffsets[i], 0, height - 1), rowLengthIndex[i]); };
    uint8_t* row = rowAt(dst, dstStep, y);
    // There are at least two runs, since a single one would be a rectangle; with one, this loop
    // would write nothing. The first step joins runs 0 and 1, later ones fold into the output row.
    for (int32_t i = 1; i < shape->rowCount; ++i) combineRows<Op>(row, width, i == 1 ? run(0) : row, run(i));
  }
}

// The work area takes the kernels, then the ring.
Status filterByRuns(MaxMinRowTable& table, MorphRunRows* rowLoop, const uint8_t* src, int32_t srcStep, uint8_t* dst,
                    int32_t dstStep, int32_t width, int32_t height, const MorphShape* shape, uint8_t* work) {
  const auto kernels = reinterpret_cast<MaxMinRowKernel**>(alignUp(work, alignof(MaxMinRowKernel*)));
  const int32_t* runLengths = partAt<int32_t>(shape, shape->runLengths);
  // Keeps the order of runLengths, so one index serves both. At width 10 a run of 5 may have its
  // own kernel, while a run of 6 takes entry 0.
  for (int32_t i = 0; i < shape->lengthCount; ++i) kernels[i] = kernelFor(table, runLengths[i], width);
  uint8_t* ring = alignUp(reinterpret_cast<uint8_t*>(kernels + shape->lengthCount), kBlockAlignment);
  rowLoop(src, srcStep, dst, dstStep, width, height, 4, shape, kernels, ring, bufferStep(width));
  return StatusOk;
}

}  // namespace

#if IS_BASE_BUILD
// The later builds run the SSE2 loop too, but hand it row kernels from their own table.
#define DEFINE_ROW_LOOP(name, Op)                                                                                     \
  void IN_BUILD(name)(const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, int32_t width,              \
                      int32_t height, int32_t /*channels*/, const MorphShape* shape, MaxMinRowKernel* const* kernels, \
                      uint8_t* ring, ptrdiff_t ringStep) {                                                            \
    runRows<Op>(src, srcStep, dst, dstStep, width, height, shape, kernels, ring, ringStep);                           \
  }
DEFINE_ROW_LOOP(MorphDilateRunRows, Max)
DEFINE_ROW_LOOP(MorphErodeRunRows, Min)
#endif

#define DEFINE_RUNS(verb)                                                                                         \
  Status IN_BUILD(Morph##verb##Runs)(const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep,          \
                                     int32_t width, int32_t height, const MorphShape* shape, uint8_t* work) {     \
    return filterByRuns(IN_BUILD(gMorph##verb##RunTable), IN_BASE_BUILD(Morph##verb##RunRows), src, srcStep, dst, \
                        dstStep, width, height, shape, work);                                                     \
  }
DEFINE_RUNS(Dilate)
DEFINE_RUNS(Erode)

}  // namespace vantrel
