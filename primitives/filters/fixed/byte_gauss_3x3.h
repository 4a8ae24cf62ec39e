// The 3 x 3 Gauss filter for 8u AC4, faster than its row functions can be: no byte is widened, and a column of four
// pixels goes down several rows without leaving the registers. For per-build sources.
#pragma once

#include "primitives/filters/fixed/job.h"
#include "primitives/filters/taps.h"

namespace vantrel {
namespace {

// Two things about a weighted sum that fit a byte each, for sixteen sums.
struct ByteSums {
  __m128i lowBytes;    // the sum modulo 256
  __m128i roughMeans;  // a chain of averages, each rounded up: never below the mean, and at most 2 above it
};

inline ByteSums singlePixels(const uint8_t* pixels) { return {load16(pixels), load16(pixels)}; }

inline ByteSums weigh121(ByteSums a, ByteSums b, ByteSums c) {
  return {_mm_add_epi8(_mm_add_epi8(a.lowBytes, b.lowBytes), _mm_add_epi8(b.lowBytes, c.lowBytes)),
          _mm_avg_epu8(_mm_avg_epu8(a.roughMeans, c.roughMeans), b.roughMeans)};
}

// sum / 16, ties to even. The low byte of the sum gives the low four bits of that, which tell how far the rough mean
// is off. The shifts move words, so the high four bits of each byte mean nothing after them.
inline __m128i exactMeans(ByteSums sums) {
  const __m128i odd = _mm_srli_epi16(sums.lowBytes, 4) & _mm_set1_epi8(1);
  const __m128i lowBits = _mm_srli_epi16(_mm_add_epi8(_mm_add_epi8(sums.lowBytes, _mm_set1_epi8(7)), odd), 4);
  const __m128i excess = _mm_sub_epi8(sums.roughMeans, lowBits) & _mm_set1_epi8(15);
  return _mm_sub_epi8(sums.roughMeans, excess);
}

constexpr int kByteGaussRows = 8;

// Four pixels of eight rows. `corner` is the first pixel of the first window.
inline void gaussColumn(const uint8_t* corner, ptrdiff_t srcStep, uint8_t* dst, ptrdiff_t dstStep) {
  const auto across = [=](int y) {
    const uint8_t* row = rowAt(corner, srcStep, y);
    return weigh121(singlePixels(row), singlePixels(row + 4), singlePixels(row + 8));
  };
  ByteSums above = across(0), middle = across(1);
#pragma GCC unroll kByteGaussRows
  for (int y = 0; y < kByteGaussRows; ++y) {
    const ByteSums below = across(y + 2);
    uint8_t* pixels = rowAt(dst, dstStep, y);
    store16(pixels, keepFourth(exactMeans(weigh121(above, middle, below)), load16(pixels)));
    above = middle;
    middle = below;
  }
}

// Filters as many rows from the top as it can, and returns their number.
inline int32_t gaussInBytes(const FixedFilterJob& job) {
  if (!job.isColorBytes() || job.width < 4) return 0;
  const int32_t rows = job.height & -kByteGaussRows;
  const ptrdiff_t srcStep = job.srcStep, dstStep = job.dstStep;
  for (ptrdiff_t y = 0; y < rows; y += kByteGaussRows) {
    const auto* corner = static_cast<const uint8_t*>(job.srcRow(y - 1, 1));
    auto* dst = static_cast<uint8_t*>(job.dstRow(y));
    coverWithGroups<16>(job.rowElements(), [=](ptrdiff_t i) { gaussColumn(corner + i, srcStep, dst + i, dstStep); });
  }
  return rows;
}

}  // namespace
}  // namespace vantrel
