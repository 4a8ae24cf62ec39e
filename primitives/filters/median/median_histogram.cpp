// The median of a window of any shape, one channel and one row at a time. Compiled once, for all builds.
#include <algorithm>

#include "primitives/filters/median/median.h"

namespace vantrel {
namespace {

// The bytes of a window, counted by value. The median is followed from one window to the next, since it moves little.
class Histogram {
 public:
  void add(uint8_t value) {
    ++counts[value];
    atOrBelow += value <= level;
  }

  void remove(uint8_t value) {
    --counts[value];
    atOrBelow -= value <= level;
  }

  // The rank-th smallest byte, counted from 1.
  uint8_t find(int64_t rank) {
    while (atOrBelow < rank) atOrBelow += counts[++level];
    while (atOrBelow - counts[level] >= rank) atOrBelow -= counts[level--];
    return uint8_t(level);
  }

 private:
  int64_t counts[256] = {};
  int level = 0;          // the last result
  int64_t atOrBelow = 0;  // counts[0] + ... + counts[level]
};

// One channel of a row of windows. Both pointers are at that channel's first byte.
struct ChannelRow {
  uint8_t source(ptrdiff_t x, ptrdiff_t y) const { return rowAt(origin, srcStep, y)[x * pixelBytes]; }
  uint8_t& result(ptrdiff_t x) const { return dst[x * pixelBytes]; }

  const uint8_t* origin;
  uint8_t* dst;
  int32_t srcStep, pixelBytes, width;
};

void slideHistogram(ChannelRow row, int32_t maskW, int32_t maskH) {
  const int64_t rank = int64_t(maskW) * maskH / 2 + 1;
  Histogram histogram;
  for (int32_t y = 0; y < maskH; ++y) {
    for (int32_t x = 0; x < maskW; ++x) histogram.add(row.source(x, y));
  }
  row.result(0) = histogram.find(rank);
  for (ptrdiff_t x = 1; x < row.width; ++x) {
    for (int32_t y = 0; y < maskH; ++y) {
      histogram.remove(row.source(x - 1, y));
      histogram.add(row.source(x - 1 + maskW, y));
    }
    row.result(x) = histogram.find(rank);
  }
}

// Windows of one column have nothing in common with their neighbours.
void selectInColumns(ChannelRow row, int32_t maskH, int32_t* column) {
  for (ptrdiff_t x = 0; x < row.width; ++x) {
    for (int32_t y = 0; y < maskH; ++y) column[y] = row.source(x, y);
    std::nth_element(column, column + maskH / 2, column + maskH);
    row.result(x) = uint8_t(column[maskH / 2]);
  }
}

}  // namespace

Status MedianHistogram_8u_AC4(WorkMemory& work, const uint8_t* origin, int32_t srcStep, uint8_t* dst, int32_t dstStep,
                              int32_t width, int32_t height, int32_t maskW, int32_t maskH, int32_t pixelBytes,
                              int32_t skipLast) {
  const bool oneColumn = maskW == 1;
  int32_t* column = oneColumn ? work.take<int32_t>(maskH) : nullptr;
  if (oneColumn && !column) return StatusNoMemory;

  const int32_t channels = skipLast ? pixelBytes - 1 : pixelBytes;
  for (int32_t y = 0; y < height; ++y) {
    for (int32_t c = 0; c < channels; ++c) {
      const ChannelRow row = {rowAt(origin, srcStep, y) + c, rowAt(dst, dstStep, y) + c, srcStep, pixelBytes, width};
      if (oneColumn) {
        selectInColumns(row, maskH, column);
      } else {
        slideHistogram(row, maskW, maskH);
      }
    }
  }
  return StatusOk;
}

}  // namespace vantrel
