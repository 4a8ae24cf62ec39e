// The box filter's running sums: one column's rows added up, and a window of such columns.
#pragma once

#include "primitives/core/simd.h"

namespace vantrel {
namespace {

// A row of column sums: `lanes` of them per column, of which the first `channels` belong to the bytes of its pixels.
template <class Sum>
struct ColumnSums {
  Sum* sums;
  ptrdiff_t columns;
  int32_t pixelBytes, channels, lanes;

  void start(const uint8_t* top, int32_t srcStep, int32_t rows) const {
    memset(sums, 0, columns * lanes * sizeof(Sum));
    for (int32_t y = 0; y < rows; ++y) add([row = rowAt(top, srcStep, y)](ptrdiff_t i) { return row[i]; });
  }

  void slideDown(const uint8_t* entering, const uint8_t* leaving) const {
    add([=](ptrdiff_t i) { return entering[i] - leaving[i]; });
  }

  // Pixel x becomes mean(the sum of the columns x … x + maskW - 1).
  template <class Mean>
  void writeMeans(uint8_t* dstRow, int32_t width, int32_t maskW, Mean mean) const {
    for (int32_t c = 0; c < channels; ++c) {
      uint64_t window = 0;
      for (ptrdiff_t x = 0; x < maskW - 1; ++x) window += sums[x * lanes + c];
      for (ptrdiff_t x = 0; x < width; ++x) {
        window += sums[(x + maskW - 1) * lanes + c];
        dstRow[x * pixelBytes + c] = mean(window);
        window -= sums[x * lanes + c];
      }
    }
  }

  template <class ValueOfByte>
  void add(ValueOfByte valueOf) const {
    for (ptrdiff_t x = 0; x < columns; ++x) {
      for (int32_t c = 0; c < channels; ++c) sums[x * lanes + c] += valueOf(x * pixelBytes + c);
    }
  }
};

// The sums of the fixed-point path.
inline ColumnSums<uint32_t> fixedPointSums(uint32_t* sums, int32_t columns, int32_t pixelBytes) {
  return pixelBytes == 1 ? ColumnSums<uint32_t>{sums, columns, 1, 1, 1}
                         : ColumnSums<uint32_t>{sums, columns, pixelBytes, 3, 4};
}

// The four sums of a column, or of a window of columns.
using PixelSums = uint32_t __attribute__((vector_size(16)));

// Up to 8100 cells, sum x multiplier + half stays below 2^32.
struct FixedPointMean {
  uint32_t multiplier, half;
  int32_t shift;

  uint8_t operator()(uint64_t sum) const { return uint8_t((sum * multiplier + half) >> shift); }
  __m128i operator()(PixelSums sums) const { return __m128i((sums * multiplier + half) >> shift); }
};

// writeMeans and slideDown once more, with a vector for each four-byte pixel.

inline void writeFourByteMeans(const PixelSums* columns, uint8_t* dstRow, int32_t width, int32_t maskW,
                               FixedPointMean mean) {
  PixelSums window = {};
  for (ptrdiff_t x = 0; x < maskW - 1; ++x) window += columns[x];
  const auto nextMean = [&](ptrdiff_t x) {
    const PixelSums entering = columns[x + maskW - 1], whole = window + entering;
    window += entering - columns[x];
    return mean(whole);
  };

  ptrdiff_t x = 0;
  for (; x + 4 <= width; x += 4) {
    const __m128i means[] = {nextMean(x), nextMean(x + 1), nextMean(x + 2), nextMean(x + 3)};
    const __m128i pixels = _mm_packus_epi16(_mm_packs_epi32(means[0], means[1]), _mm_packs_epi32(means[2], means[3]));
    store16(dstRow + 4 * x, keepFourth(pixels, load16(dstRow + 4 * x)));
  }
  for (; x < width; ++x) {
    const PixelSums means = PixelSums(nextMean(x));
    for (int c = 0; c < 3; ++c) dstRow[4 * x + c] = uint8_t(means[c]);
  }
}

inline void fourByteRow(const uint8_t* entering, const uint8_t* leaving, uint8_t* dstRow, uint32_t* __restrict sums,
                        int32_t width, int32_t columns, int32_t maskW, FixedPointMean mean, bool slide) {
  sums = static_cast<uint32_t*>(__builtin_assume_aligned(sums, 16));
  writeFourByteMeans(reinterpret_cast<PixelSums*>(sums), dstRow, width, maskW, mean);
  if (!slide) return;
  for (ptrdiff_t i = 0; i < 4 * ptrdiff_t(columns); ++i) sums[i] += int16_t(entering[i] - leaving[i]);
}

}  // namespace
}  // namespace vantrel
