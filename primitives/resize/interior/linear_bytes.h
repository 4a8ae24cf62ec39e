// The linear filter on bytes, sixteen at a time: the part of the resize that the Rotate effect runs. Every function
// here gives exactly the values of the formulas in linear.cpp.
#pragma once

#include "primitives/core/simd.h"
#include "primitives/resize/arithmetic.h"
#include "primitives/resize/interior/interior.h"

namespace vantrel {
namespace {

constexpr int kByteFractionBits = 6;  // what a work row keeps of a value's fraction, if the image holds bytes

// Sixteen values of a work row.
struct WorkValues {
  __m128i low, high;
};

// Four neighbouring destination columns of four-byte pixels.
class ColumnGroup {
 public:
  ColumnGroup(const int32_t* xIndex, const uint16_t* xWeights, ptrdiff_t first)
      : index{xIndex[first], xIndex[first + 1], xIndex[first + 2], xIndex[first + 3]},
        weightPairs(load16(xWeights + 2 * first)) {}

  WorkValues filter(const uint8_t* srcRow) const {
    return {rounded(sums<0>(srcRow), sums<1>(srcRow)), rounded(sums<2>(srcRow), sums<3>(srcRow))};
  }

  // Whether all taps in both rows are 0. On most pictures the first column says no.
  bool isBlank(const uint8_t* row, const uint8_t* otherRow) const {
    const auto taps = [&](int i) { return load<uint64_t>(row + index[i]) | load<uint64_t>(otherRow + index[i]); };
    return taps(0) == 0 && (taps(1) | taps(2) | taps(3)) == 0;
  }

  void prefetchFrom(const uint8_t* srcRow) const { prefetch(srcRow, index[0]); }

 private:
  // The four channels of a column, with one fraction bit too many.
  template <int Column>
  __m128i sums(const uint8_t* srcRow) const {
    const uint8_t* left = srcRow + index[Column];
    const __m128i taps = widenLow(_mm_unpacklo_epi8(load4(left), load4(left + 4)));
    const __m128i weights = _mm_shuffle_epi32(weightPairs, _MM_SHUFFLE(Column, Column, Column, Column));
    return _mm_srli_epi32(_mm_madd_epi16(taps, weights), kWeightBits - kByteFractionBits - 1);
  }

  // Averaging with 0 rounds that bit off.
  static __m128i rounded(__m128i a, __m128i b) { return _mm_avg_epu16(_mm_packs_epi32(a, b), _mm_setzero_si128()); }

  ptrdiff_t index[4];
  __m128i weightPairs;
};

// u (1 - w) + l w is near + (near - far) x -v, where v <= 1/2 is the weight of the farther row. As -65536 v fits a
// signed lane, one multiplication gives the floor of that term, and the bits it drops can't change the rounded byte.
class RowBlend {
 public:
  explicit RowBlend(int32_t lowerWeight)
      : nearRow(lowerWeight > kWeightOne / 2),
        farRow(1 - nearRow),
        factor(_mm_set1_epi16(int16_t(-minOf(lowerWeight, kWeightOne - lowerWeight) * (65536 / kWeightOne)))) {}

  __m128i bytes(WorkValues near, WorkValues far) const {
    return _mm_packus_epi16(blend(near.low, far.low), blend(near.high, far.high));
  }

  const int nearRow, farRow;  // 0 for the upper one, 1 for the lower

 private:
  __m128i blend(__m128i near, __m128i far) const {
    const __m128i change = _mm_mulhi_epi16(_mm_sub_epi16(near, far), factor);
    const __m128i half = _mm_set1_epi16(1 << (kByteFractionBits - 1));
    return _mm_srai_epi16(_mm_add_epi16(_mm_add_epi16(near, half), change), kByteFractionBits);
  }

  const __m128i factor;
};

// The two passes, for as many whole groups as there are. They return how far they came.

inline ptrdiff_t filterPixelGroups(const uint8_t* srcRow, const ResizeInterior& interior, int16_t* workRow) {
  const int32_t* xIndex = interior.xIndex;
  const uint16_t* xWeights = static_cast<const uint16_t*>(interior.xWeights);
  const ptrdiff_t end = inWholeGroups<4>(interior.width);
  for (ptrdiff_t x = 0; x < end; x += 4) {
    const WorkValues values = ColumnGroup(xIndex, xWeights, x).filter(srcRow);
    store16(workRow + 4 * x, values.low);
    store16(workRow + 4 * x + 8, values.high);
  }
  return end;
}

inline ptrdiff_t blendByteGroups(uint8_t* dstRow, ptrdiff_t count, int32_t weight, const int16_t* const* rows) {
  const RowBlend blend(weight);
  const int16_t *near = rows[blend.nearRow], *far = rows[blend.farRow];
  const ptrdiff_t end = inWholeGroups<16>(count);
  for (ptrdiff_t i = 0; i < end; i += 16) {
    store16(dstRow + i, blend.bytes({load16(near + i), load16(near + i + 8)}, {load16(far + i), load16(far + i + 8)}));
  }
  return end;
}

// Shortcut 1: at factor 1 the rows are copied.

// Whether every destination pixel lies right on a source pixel, and the columns follow each other.
inline bool isPlainCopy(const ResizeInterior& interior, ptrdiff_t pixelBytes) {
  const uint16_t* xWeights = static_cast<const uint16_t*>(interior.xWeights);
  const uint16_t* yWeights = static_cast<const uint16_t*>(interior.yWeights);
  for (ptrdiff_t x = 0; x < interior.width; ++x) {
    if (xWeights[2 * x + 1] != 0 || interior.xIndex[x] != interior.xIndex[0] + x * pixelBytes) return false;
  }
  for (ptrdiff_t y = 0; y < interior.height; ++y) {
    if (yWeights[y] != 0) return false;
  }
  return interior.width > 0;
}

inline void copyRows(const ResizeInterior& interior, ptrdiff_t pixelBytes) {
  const uint8_t* src = static_cast<const uint8_t*>(interior.pSrc) + interior.xIndex[0];
  uint8_t* dst = static_cast<uint8_t*>(interior.pDst);
  for (ptrdiff_t y = 0; y < interior.height; ++y) {
    memcpy(rowAt(dst, interior.dstStep, y), src + interior.yIndex[y], interior.width * pixelBytes);
  }
}

// Shortcut 2: where hardly a filtered row would serve twice, four-byte pixels go through both passes at once.

// It pays from about 1.75 source rows for each destination row, and needs a whole group of columns.
inline bool paysToShrinkInOnePass(const ResizeInterior& interior) {
  if (interior.width < 4 || interior.height < 2 || interior.srcStep == 0) return false;
  const ptrdiff_t last = interior.height - 1;
  const ptrdiff_t srcRows = (ptrdiff_t(interior.yIndex[last]) - interior.yIndex[0]) / interior.srcStep;
  return 4 * srcRows >= 7 * last;
}

// Destination row y. Blank groups are worth looking for: up to half of a turned frame's image is empty corners.
inline void shrinkRow(const ResizeInterior& interior, ptrdiff_t y) {
  const uint8_t* src = static_cast<const uint8_t*>(interior.pSrc);
  const ptrdiff_t step = interior.srcStep, width = interior.width;
  const RowBlend blend(static_cast<const uint16_t*>(interior.yWeights)[y]);
  const uint8_t* near = rowAt(src + interior.yIndex[y], step, blend.nearRow);
  const uint8_t* far = rowAt(src + interior.yIndex[y], step, blend.farRow);
  const uint8_t* nextUpper = src + interior.yIndex[minOf<ptrdiff_t>(y + 1, interior.height - 1)];
  uint8_t* dstRow = rowAt(static_cast<uint8_t*>(interior.pDst), interior.dstStep, y);
  const int32_t* xIndex = interior.xIndex;
  const uint16_t* xWeights = static_cast<const uint16_t*>(interior.xWeights);

  for (ptrdiff_t done = 0; done < width; done += 4) {
    const ptrdiff_t x = minOf(done, width - 4);  // the last group may overlap the one before
    const ColumnGroup group(xIndex, xWeights, x);
    group.prefetchFrom(nextUpper);
    group.prefetchFrom(nextUpper + step);
    const bool blank = group.isBlank(near, far);
    store16(dstRow + 4 * x, blank ? _mm_setzero_si128() : blend.bytes(group.filter(near), group.filter(far)));
  }
}

}  // namespace
}  // namespace vantrel
