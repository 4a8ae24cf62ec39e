// The 3 x 3 Gauss filter for 8u AC4, faster than its row functions can be: no byte is widened. For per-build sources.
//
// Two things about the weighted sum fit a byte each. Its lowest eight bits give the lowest four bits of the result,
// rounding and all. A chain of averages gives the result or up to two more, since each of them rounds up.
#pragma once

#include "primitives/filters/fixed/job.h"
#include "primitives/filters/taps.h"

namespace vantrel {
namespace {

// Both with the weights 1 2 1.
inline __m128i wrappedSum(__m128i a, __m128i b, __m128i c) {
  return _mm_add_epi8(_mm_add_epi8(_mm_add_epi8(a, c), b), b);
}
inline __m128i roughMean(__m128i a, __m128i b, __m128i c) { return _mm_avg_epu8(_mm_avg_epu8(a, c), b); }

// The shifts move words, so only the low four bits of each byte mean anything after them.
inline __m128i exactMean(__m128i rough, __m128i sum) {
  const __m128i odd = _mm_srli_epi16(sum, 4) & _mm_set1_epi8(1);
  const __m128i lowBits = _mm_srli_epi16(_mm_add_epi8(_mm_add_epi8(sum, _mm_set1_epi8(7)), odd), 4);
  const __m128i excess = _mm_sub_epi8(rough, lowBits) & _mm_set1_epi8(15);
  return _mm_sub_epi8(rough, excess);
}

inline bool suitsByteGauss(const FixedFilterJob& job) { return job.isColorBytes() && job.width >= 4; }

// `work` has two bytes per element of a row with its margins.
inline void gaussInBytes(const FixedFilterJob& job, uint8_t* work) {
  uint8_t *const sums = work, *const means = work + roundUp(job.rowElements(1), 16);
  const ptrdiff_t step = job.srcStep;
  for (ptrdiff_t y = 0; y < job.height; ++y) {
    const auto* top = static_cast<const uint8_t*>(job.srcRow(y - 1, 1));
    coverWithGroups<16>(job.rowElements(1), [=](ptrdiff_t i) {
      const __m128i above = load16(top + i), middle = load16(top + step + i), below = load16(top + 2 * step + i);
      store16(sums + i, wrappedSum(above, middle, below));
      store16(means + i, roughMean(above, middle, below));
    });

    auto* dstRow = static_cast<uint8_t*>(job.dstRow(y));
    coverWithGroups<16>(job.rowElements(), [=](ptrdiff_t i) {
      const __m128i sum = wrappedSum(load16(sums + i), load16(sums + i + 4), load16(sums + i + 8));
      const __m128i rough = roughMean(load16(means + i), load16(means + i + 4), load16(means + i + 8));
      store16(dstRow + i, keepFourth(exactMean(rough, sum), load16(dstRow + i)));
    });
  }
}

}  // namespace
}  // namespace vantrel
