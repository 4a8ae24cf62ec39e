// Turns by a right angle, which move pixels bit for bit.
#pragma once

#include "primitives/warp/formats.h"

namespace vantrel {

// Fills rows x cols pixels. `src` is the pixel that lands on the first one, and pixel j of row i comes from
//   half turn      pixel -j of source row -i
//   quarter turn   pixel direction x i of source row j: direction -1 for 90 degrees; +1, and srcStep negated, for 270
// Nothing is checked; steps may be negative.
using RotateCopyKernel = void(const void* src, void* dst, int32_t rows, int32_t cols, int32_t srcStep, int32_t dstStep,
                              int32_t direction);

// A quarter turn is made of strips: quarter turns that are few columns wide. Planar formats use those of C1.
#define DECLARE_TURN(kind, type, layout) PER_BUILD(RotateCopyKernel, kind##_##type##_##layout);
FOR_EACH_WARP_FORMAT(DECLARE_TURN, RotateHalfTurn)
FOR_EACH_WARP_FORMAT(DECLARE_TURN, RotateQuarterTurn)
FOR_EACH_WARP_TYPE(FOR_EACH_INTERLEAVED_LAYOUT, DECLARE_TURN, RotateQuarterTurnStrip)
#undef DECLARE_TURN

// By WarpFormat::tableRow().
using RotateCopyTable = RotateCopyKernel* const[4 * kWarpLayoutCount];
extern PER_BUILD(RotateCopyTable, gRotateHalfTurnTable);
extern PER_BUILD(RotateCopyTable, gRotateQuarterTurnTable);

}  // namespace vantrel
