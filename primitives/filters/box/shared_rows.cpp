// The rows of the box filter that all builds share.
#include "primitives/filters/box/box.h"
#include "primitives/filters/box/running_sums.h"

namespace vantrel {

// Fills `sums` with the totals of the first maskH rows, which the running-sum functions below
// expect when they write the first result row.
void BoxColumnSumsInit_8u_C1(const uint8_t* top, uint32_t* sums, int32_t colCount, int32_t srcStep, int32_t maskH) {
  BoxColumnSumsInit(top, sums, colCount, srcStep, maskH, 1);
}

void BoxColumnSumsInit(const uint8_t* top, uint32_t* sums, int32_t colCount, int32_t srcStep, int32_t maskH,
                       int32_t channels) {
  // With one channel each column has a single sum. Otherwise it has four, so `sums` needs 4 x
  // colCount words, and the fourth of each group starts at 0.
  fixedPointSums(sums, colCount, channels).start(top, srcStep, maskH);
}

void BoxRowRunningSum_8u_C1(const uint8_t* addRow, const uint8_t* subRow, uint8_t* dstRow, uint32_t* sums,
                            int32_t width, int32_t colCount, int32_t maskW, int32_t multiplier, int32_t shift,
                            int32_t notLast) {
  const auto columns = fixedPointSums(sums, colCount, 1);
  columns.writeMeans(dstRow, width, maskW, FixedPointMean{uint32_t(multiplier), 1u << (shift - 1), shift});
  // The last row has no successor, so neither source row is read then.
  if (notLast) columns.slideDown(addRow, subRow);
}

// Unlike the C1 function it takes the rounding term from the caller, and `sums` must be 16-byte
// aligned.
void BoxRowRunningSumStep(const uint8_t* addRow, const uint8_t* subRow, uint8_t* dstRow, uint32_t* sums, int32_t width,
                          int32_t colCount, int32_t maskW, int32_t multiplier, int32_t half, int32_t shift,
                          int32_t notLast) {
  const FixedPointMean mean = {uint32_t(multiplier), uint32_t(half), shift};
  fourByteRow(addRow, subRow, dstRow, sums, width, colCount, maskW, mean, notLast);
}

}  // namespace vantrel
