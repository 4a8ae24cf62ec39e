// The box filter: its checks and its three paths.
#include "primitives/filters/box/box.h"

#include "primitives/core/checks.h"
#include "primitives/filters/box/running_sums.h"
#include "primitives/filters/box/small_masks.h"
#include "primitives/filters/filters.h"
#include "primitives/filters/taps.h"

namespace vantrel {
namespace {

// Averages the window around each pixel. FilterBoxWith checks the arguments, then picks a path by
// mask: 3 x 3 adds its nine cells afresh, other masks up to this many cells slide column sums
// under a fixed-point mean, and larger ones slide them under a float mean. The limit keeps sum x
// multiplier + half below 2^32: 8100 cells of 255 sum to 2065500, with multiplier 2072 and shift
// 24 that makes 4288104608, and the result is 255. From 8192 cells on, the shift would be 25 and a
// bright window would pass 2^32.
constexpr int64_t kMostFixedPointCells = 8100;

// The first byte of the window of the first pixel.
const uint8_t* windowCorner(const uint8_t* src, int32_t srcStep, int32_t anchorX, int32_t anchorY, int32_t channels) {
  // The window reaches outside the image and no border is made here, so those pixels must be
  // readable. With anchor (2, 2) and four-byte pixels, the corner lies two rows up and 8 bytes to
  // the left.
  return rowAt(src, srcStep, -anchorY) - ptrdiff_t(anchorX) * channels;
}

// Work memory has room for this many columns.
int64_t reservedColumns(int32_t width, int32_t maskW) { return int64_t(width) + maskW + 2; }

template <class L>
void meanOfNine(const uint8_t* row0, const uint8_t* row1, const uint8_t* row2, uint8_t* dstRow, int32_t width) {
  // Counts bytes, not pixels: each byte is summed with those one and two strides further on, so
  // channels never mix.
  alongRow<uint8_t>(ptrdiff_t(width) * L::kStride, [=](auto at) {
    const auto across = [=](const uint8_t* row) {
      return at.read(row) + at.read(row + L::kStride) + at.read(row + 2 * L::kStride);
    };
    // The factor is rounded up because 29127 x 9 is 2^18 - 1, which would turn a sum of 9 into 0.
    // The excess stays too small to matter up to the largest sum, 2295, which gives 255.
    at.write(L(), dstRow, highProduct(across(row0) + across(row1) + across(row2), 29128) >> 2);  // 29128 = 2^18 / 9
  });
}

// The sums are exact; only the mean is formed in floats. Its bias keeps a whole mean from falling to the one below.
template <class Sum>
Status filterLargeMask(WorkMemory& work, const uint8_t* top, int32_t srcStep, uint8_t* dst, int32_t dstStep,
                       ImageSize size, ImageSize mask, int32_t pixelBytes) {
  // A fourth byte gets no sums, as it is not filtered.
  const int32_t channels = minOf(pixelBytes, 3);
  Sum* const sums = work.take<Sum>(reservedColumns(size.width, mask.width) * channels);
  if (!sums) return StatusNoMemory;

  const float reciprocal = 1 / float(int64_t(mask.width) * mask.height);
  // Truncates where the fixed-point path rounds to nearest: a mean of 2.6 becomes 2 here and 3
  // there.
  const auto mean = [=](uint64_t sum) { return uint8_t(truncateToInt(float(sum) * reciprocal + 0.000009f)); };
  // The window of the last pixel starts at column width - 1 and spans mask.width columns, hence
  // the total.
  const ColumnSums<Sum> columns = {sums, size.width + mask.width - 1, pixelBytes, channels, channels};
  columns.start(top, srcStep, mask.height);
  for (ptrdiff_t y = 0; y < size.height; ++y) {
    columns.writeMeans(rowAt(dst, dstStep, y), size.width, mask.width, mean);
    // The last row must not slide: with height 10 and a mask 101 high, the last window ends at row
    // 109 from the top, and sliding would read row 110, which the caller need not provide.
    if (y + 1 < size.height) columns.slideDown(rowAt(top, srcStep, y + mask.height), rowAt(top, srcStep, y));
  }
  return StatusOk;
}

}  // namespace

void IN_BUILD(BoxRow3x3_8u_C1)(const uint8_t* row0, const uint8_t* row1, const uint8_t* row2, uint8_t* dstRow,
                               int32_t width) {
  meanOfNine<C1>(row0, row1, row2, dstRow, width);
}

void IN_BUILD(BoxRow3x3Inner)(const uint8_t* row0, const uint8_t* row1, const uint8_t* row2, uint8_t* dstRow,
                              int32_t width) {
  meanOfNine<AC4>(row0, row1, row2, dstRow, width);
}

void IN_BUILD(BoxRow3x3)(const uint8_t* row0, const uint8_t* row1, const uint8_t* row2, uint8_t* dstRow, int32_t width,
                         int32_t channels) {
  const auto row = channels == 4 ? IN_BUILD(BoxRow3x3Inner) : meanOfNine<C3>;
  row(row0, row1, row2, dstRow, width);
}

Status IN_BUILD(BoxFilter3x3)(const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, int32_t width,
                              int32_t height, int32_t anchorX, int32_t anchorY, int32_t channels) {
  const uint8_t* top = windowCorner(src, srcStep, anchorX, anchorY, channels);
  for (ptrdiff_t y = 0; y < height; ++y) {
    // Nothing carries over from one row to the next, so each output row depends on its three
    // source rows alone.
    const uint8_t *row0 = rowAt(top, srcStep, y), *row1 = row0 + srcStep, *row2 = row1 + srcStep;
    if (channels == 1) {
      IN_BUILD(BoxRow3x3_8u_C1)(row0, row1, row2, rowAt(dst, dstStep, y), width);
    } else {
      IN_BUILD(BoxRow3x3)(row0, row1, row2, rowAt(dst, dstStep, y), width, channels);
    }
  }
  return StatusOk;
}

void IN_BUILD(BoxReciprocalToFixed)(float reciprocal, int32_t* shift, int32_t* multiplier, int32_t mode) {
  const int32_t bits = mode == 1 ? 12 : 24;
  // A 1 x 1 mask ends here. In mode 1, 4096 with a shift of 12 gives every byte back unchanged,
  // even with the rounding half added.
  if (reciprocal == 1) {
    *multiplier = mode == 1 ? 4096 : 65536;
    *shift = bits;
    return;
  }
  uint32_t fraction = truncateToInt(reciprocal * 4294967295.0);
  int32_t zeros = 0;
  // Moves the top set bit to bit 31 so that the multiplier keeps all its bits. For 1/25 in mode 1,
  // four shifts leave 2621 in the top 12 bits, so the result is 2622 / 2^16. The cap of 24 also
  // ends the loop when the fraction is 0.
  for (; fraction < 0x80000000 && zeros < 24; ++zeros) fraction <<= 1;
  *multiplier = int32_t(fraction >> (32 - bits)) + (mode == 1);
  *shift = zeros + bits;
}

// The AVX build has a four-byte row of its own; the others share one.
#if BUILD_IS(Avx)
void BoxRowRunningSumStep_Avx(const uint8_t* addRow, const uint8_t* subRow, uint8_t* dstRow, uint32_t* sums,
                              int32_t width, int32_t colCount, int32_t maskW, int32_t multiplier, int32_t half,
                              int32_t shift, int32_t notLast) {
  const FixedPointMean mean = {uint32_t(multiplier), uint32_t(half), shift};
  fourByteRow(addRow, subRow, dstRow, sums, width, colCount, maskW, mean, notLast);
}
#endif
constexpr BoxFourByteRow* kFourByteRow = kRules == Rules::Avx ? BoxRowRunningSumStep_Avx : BoxRowRunningSumStep;

void IN_BUILD(BoxRowRunningSum)(const uint8_t* addRow, const uint8_t* subRow, uint8_t* dstRow, uint32_t* sums,
                                int32_t width, int32_t colCount, int32_t maskW, int32_t multiplier, int32_t shift,
                                int32_t channels, int32_t notLast) {
  const int32_t half = 1 << (shift - 1);
  if (channels == 4) {
    kFourByteRow(addRow, subRow, dstRow, sums, width, colCount, maskW, multiplier, half, shift, notLast);
  } else {
    const auto columns = fixedPointSums(sums, colCount, 3);
    columns.writeMeans(dstRow, width, maskW, FixedPointMean{uint32_t(multiplier), uint32_t(half), shift});
    if (notLast) columns.slideDown(addRow, subRow);
  }
}

Status IN_BUILD(BoxFilterFixedPoint)(WorkMemory& work, const uint8_t* src, int32_t srcStep, uint8_t* dst,
                                     int32_t dstStep, int32_t width, int32_t height, int32_t maskW, int32_t maskH,
                                     int32_t anchorX, int32_t anchorY, int32_t channels) {
  // Rounds up to whole groups of four sums. A one-byte image 10 wide under a mask 5 wide uses 14
  // columns, reserves 17 and takes 20.
  uint32_t* const sums = work.take<uint32_t>(roundUp(reservedColumns(width, maskW) * (channels == 1 ? 1 : 4), 4));
  if (!sums) return StatusNoMemory;

  int32_t shift, multiplier;
  // The product is formed in 32 bits. FilterBoxWith sends at most 8100 cells; a direct caller has
  // to keep to that limit too.
  IN_BUILD(BoxReciprocalToFixed)(1 / float(maskW * maskH), &shift, &multiplier, 1);
  const uint8_t* top = windowCorner(src, srcStep, anchorX, anchorY, channels);
  // The shift depends only on the number of cells, so 5 x 5 and 1 x 25 both have 16 and take the
  // same branch. This path works in the same sums, which is why they are taken first.
  if (channels == 4 && shift <= kLargestSmallMaskShift) {
    filterSmallMask(top, srcStep, dst, dstStep, {width, height}, {maskW, maskH}, {multiplier, shift}, sums);
    return StatusOk;
  }

  const int32_t columns = width + maskW - 1;
  constexpr auto colorRow = IN_BUILD(BoxRowRunningSum);
  // Sums the first maskH rows, so that row 0 can be written before anything slides.
  BoxColumnSumsInit(top, sums, columns, srcStep, maskH, channels);
  for (ptrdiff_t y = 0; y < height; ++y) {
    // On the last row `entering` points below the last window; notLast keeps it from being read.
    const uint8_t *entering = rowAt(top, srcStep, y + maskH), *leaving = rowAt(top, srcStep, y);
    uint8_t* dstRow = rowAt(dst, dstStep, y);
    const bool notLast = y + 1 < height;
    if (channels == 1) {
      BoxRowRunningSum_8u_C1(entering, leaving, dstRow, sums, width, columns, maskW, multiplier, shift, notLast);
    } else {
      colorRow(entering, leaving, dstRow, sums, width, columns, maskW, multiplier, shift, channels, notLast);
    }
  }
  return StatusOk;
}

Status IN_BUILD(BoxFilterLargeMask)(WorkMemory& work, const uint8_t* src, int32_t srcStep, uint8_t* dst,
                                    int32_t dstStep, int32_t width, int32_t height, int32_t maskW, int32_t maskH,
                                    int32_t anchorX, int32_t anchorY, int32_t channels) {
  // A column of 16843009 cells of 255 adds up to exactly UINT32_MAX; one more row needs 64 bits.
  const bool columnFits32Bits = maskH <= int32_t(UINT32_MAX / 255);
  const auto filter = columnFits32Bits ? filterLargeMask<uint32_t> : filterLargeMask<uint64_t>;
  return filter(work, windowCorner(src, srcStep, anchorX, anchorY, channels), srcStep, dst, dstStep, {width, height},
                {maskW, maskH}, channels);
}

Status IN_BUILD(FilterBoxWith)(WorkMemory& work, const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep,
                               int32_t width, int32_t height, int32_t maskW, int32_t maskH, int32_t anchorX,
                               int32_t anchorY) {
  // The first check that fails decides the status, and nothing has been written by then. Empty
  // images are errors, and a mask of at least one cell keeps the reciprocal from dividing by zero.
  if (!src || !dst) return StatusNullPointer;
  if (srcStep < 1 || dstStep < 1) return StatusBadStep;
  if (width < 1 || height < 1) return StatusBadSize;
  if (maskW < 1 || maskH < 1) return StatusBadMaskSize;
  if (!isInside(anchorX, maskW) || !isInside(anchorY, maskH)) return StatusBadAnchor;

  // This path rounds down, unlike other small masks: a sum of 17 gives 1 here, but 2 under a 1 x 9
  // mask.
  if (maskW == 3 && maskH == 3) {
    return IN_BUILD(BoxFilter3x3)(src, srcStep, dst, dstStep, width, height, anchorX, anchorY, 4);
  }
  // Widened first, since a 50000 x 50000 mask overflows 32 bits. 90 x 90 still takes the
  // fixed-point path; 91 x 90 does not.
  const bool large = int64_t(maskW) * maskH > kMostFixedPointCells;
  const auto path = large ? IN_BUILD(BoxFilterLargeMask) : IN_BUILD(BoxFilterFixedPoint);
  return path(work, src, srcStep, dst, dstStep, width, height, maskW, maskH, anchorX, anchorY, 4);
}

Status IN_BUILD(FilterBox)(const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, int32_t width,
                           int32_t height, int32_t maskW, int32_t maskH, int32_t anchorX, int32_t anchorY) {
  // Lasts for this call only; a caller with work memory of its own can pass it to FilterBoxWith.
  WorkMemory work;
  return IN_BUILD(FilterBoxWith)(work, src, srcStep, dst, dstStep, width, height, maskW, maskH, anchorX, anchorY);
}

}  // namespace vantrel
