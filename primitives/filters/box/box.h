// The three paths behind FilterBox, and their rows. `channels` is the size of a pixel in bytes: 1, 3, or 4 of which the
// fourth is kept. Nothing here checks its arguments.
#pragma once

#include "primitives/core/build.h"
#include "primitives/core/memory.h"
#include "primitives/core/status.h"

namespace vantrel {

// 3 x 3: floor(sum / 9), without work memory.

using Box3x3Path = Status(const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, int32_t width,
                          int32_t height, int32_t anchorX, int32_t anchorY, int32_t channels);
PER_BUILD(Box3x3Path, BoxFilter3x3);

// The three rows start at the window's left column.
using Box3x3Row = void(const uint8_t* row0, const uint8_t* row1, const uint8_t* row2, uint8_t* dstRow, int32_t width);
using Box3x3ColorRow = void(const uint8_t* row0, const uint8_t* row1, const uint8_t* row2, uint8_t* dstRow,
                            int32_t width, int32_t channels);
PER_BUILD(Box3x3Row, BoxRow3x3_8u_C1);
PER_BUILD(Box3x3Row, BoxRow3x3Inner);  // four-byte pixels
PER_BUILD(Box3x3ColorRow, BoxRow3x3);  // three or four

// Any other mask: the sum of each column of the window slides down the image, and the sum of maskW of these slides
// along the row, so a pixel costs the same for every mask.

using BoxRunningSumPath = Status(WorkMemory& work, const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep,
                                 int32_t width, int32_t height, int32_t maskW, int32_t maskH, int32_t anchorX,
                                 int32_t anchorY, int32_t channels);
PER_BUILD(BoxRunningSumPath, BoxFilterFixedPoint);  // (sum x multiplier + 2^(shift - 1)) >> shift
PER_BUILD(BoxRunningSumPath, BoxFilterLargeMask);   // sum x (1 / cells) + 0.000009 in floats, truncated

// multiplier / 2^shift for a reciprocal of 1, or of at most 1/2. Mode 1: 12 bits, rounded up; any other mode: 24 bits.
using BoxReciprocal = void(float reciprocal, int32_t* shift, int32_t* multiplier, int32_t mode);
PER_BUILD(BoxReciprocal, BoxReciprocalToFixed);

// The rows of the fixed-point path. A column has one sum for one-byte pixels, else four, of which the last means
// nothing; they start at a multiple of 16. A row function writes its row and then, if `notLast`, adds addRow to the
// sums and subtracts subRow.

void BoxColumnSumsInit(const uint8_t* top, uint32_t* sums, int32_t colCount, int32_t srcStep, int32_t maskH,
                       int32_t channels);
// The same for one channel. No kernel needs it.
void BoxColumnSumsInit_8u_C1(const uint8_t* top, uint32_t* sums, int32_t colCount, int32_t srcStep, int32_t maskH);

void BoxRowRunningSum_8u_C1(const uint8_t* addRow, const uint8_t* subRow, uint8_t* dstRow, uint32_t* sums,
                            int32_t width, int32_t colCount, int32_t maskW, int32_t multiplier, int32_t shift,
                            int32_t notLast);
using BoxColorRow = void(const uint8_t* addRow, const uint8_t* subRow, uint8_t* dstRow, uint32_t* sums, int32_t width,
                         int32_t colCount, int32_t maskW, int32_t multiplier, int32_t shift, int32_t channels,
                         int32_t notLast);
PER_BUILD(BoxColorRow, BoxRowRunningSum);

// Its form for four-byte pixels. `half` is 2^(shift - 1).
using BoxFourByteRow = void(const uint8_t* addRow, const uint8_t* subRow, uint8_t* dstRow, uint32_t* sums,
                            int32_t width, int32_t colCount, int32_t maskW, int32_t multiplier, int32_t half,
                            int32_t shift, int32_t notLast);
BoxFourByteRow BoxRowRunningSumStep, BoxRowRunningSumStep_Avx;

}  // namespace vantrel
