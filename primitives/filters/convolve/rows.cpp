// The row kernels of the convolution.
#include "primitives/core/numbers.h"
#include "primitives/core/simd.h"
#include "primitives/filters/convolve/convolve.h"

namespace vantrel {
namespace {

// The taps of a row or a column, `step` bytes apart.
template <class Element>
struct TapLine {
  const Element* first;
  // In bytes, whatever the element type. A step of one pixel makes the taps run along a row, a
  // step of one source row makes them run down a column.
  ptrdiff_t step;
  int32_t taps;

  const Element* tap(int32_t t) const { return rowAt(first, step, t); }

  // The wrapping sum for element i.
  template <class WeightOfTap>
  uint32_t sumAt(ptrdiff_t i, WeightOfTap weightOf) const {
    // Unsigned, because the total may pass 32 bits and has to wrap; a negative product is added
    // modulo 2^32.
    uint32_t sum = 0;
    for (int32_t t = 0; t < taps; ++t) sum += tap(t)[i] * weightOf(t);
    return sum;
  }
};

// The element-by-element way, for leftovers and for 16-bit sources. Tap t finds its weight in
// block t / 2 at word t % 2, so tap 5 uses the second word of block 2.
template <class Element>
void accumulateSingly(TapLine<Element> line, const ConvolveWeightBlock* weights, int32_t* sums, ptrdiff_t begin,
                      ptrdiff_t end, bool add) {
  const auto weightOf = [=](int32_t t) { return weights[t / 2].words[t % 2]; };
  // The old sum is read only when adding, so the first row of a window may start with
  // uninitialised sums.
  for (ptrdiff_t i = begin; i < end; ++i) sums[i] = int32_t(line.sumAt(i, weightOf) + (add ? sums[i] : 0));
}

// Adds a x first + b x second to sixteen sums.
inline void addTapPair(__m128i sums[4], __m128i first, __m128i second, const ConvolveWeightBlock& block) {
  // Interleaving puts the bytes of both taps side by side, so that each multiply-add yields one
  // element's a x first + b x second. Bytes 10 and 20 with weights 3 and -1 give 30 - 20 = 10.
  const __m128i low = _mm_unpacklo_epi8(first, second), high = _mm_unpackhi_epi8(first, second);
  const __m128i pairs[] = {widenLow(low), widenHigh(low), widenLow(high), widenHigh(high)};
  for (int k = 0; k < 4; ++k) sums[k] = _mm_add_epi32(sums[k], _mm_madd_epi16(pairs[k], load16(block.words)));
}

// Sixteen elements at a time pass through all taps before their sums are stored. The vector loop
// stops where fewer than sixteen remain, so it reads no further along a tap than `count` elements;
// of 20, the last 4 are done singly.
inline void accumulateBytes(TapLine<uint8_t> line, const ConvolveWeightBlock* weights, int32_t* sums, ptrdiff_t count,
                            bool add) {
  ptrdiff_t i = 0;
  for (; i + 16 <= count; i += 16) {
    __m128i group[4];
    for (int k = 0; k < 4; ++k) group[k] = add ? load16(sums + i + 4 * k) : _mm_setzero_si128();
    int32_t t = 0;
    for (; t + 1 < line.taps; t += 2) {
      addTapPair(group, load16(line.tap(t) + i), load16(line.tap(t + 1) + i), weights[t / 2]);
    }
    // An odd last tap is paired with zeros, so no pixel beyond it is read. With three taps, tap 2
    // uses block 1.
    if (t < line.taps) addTapPair(group, load16(line.tap(t) + i), _mm_setzero_si128(), weights[t / 2]);
    for (int k = 0; k < 4; ++k) store16(sums + i + 4 * k, group[k]);
  }
  accumulateSingly(line, weights, sums, i, count, add);
}

// The two ways of scaling four sums. Neither lets a large sum wrap.

struct ScaleByFactor {
  float factor;

  __m128i operator()(__m128i sums) const {
    // The conversion turns a float too large for 32 bits into the most negative integer, which
    // would saturate to the low end instead of the high one. Hence the cap before it. Very
    // negative values need none, as they end at the low end anyway.
    return _mm_cvtps_epi32(_mm_min_ps(_mm_cvtepi32_ps(sums) * factor, _mm_set1_ps(INT16_MAX)));
  }
};

// The shift must be at least 1, since half of the divisor is formed from shift - 1; scaleRow sends
// 0 to the factor instead.
struct ScaleByShift {
  int32_t shift;

  __m128i operator()(__m128i sums) const {
    const int32_t half = 1 << (shift - 1);
    // The quotient is rounded down, also for negative sums, so the rest is never negative. An odd
    // quotient adds 1 to the rest, which tips a tie upwards to the even neighbour. With shift 2,
    // sum 6 has quotient 1 and rest 2, and 3 > 2 makes it 2; sum 10 has quotient 2 and rest 2, and
    // stays 2.
    const Ints quotient = Ints(sums) >> shift, rest = Ints(sums) & (2 * half - 1);
    return __m128i(quotient - (rest + (quotient & 1) > half));  // a comparison gives -1 where it holds
  }
};

template <class L, class Element, class Scale>
void scaleRowBy(Scale scale, const int32_t* sums, ptrdiff_t count, Element* dst) {
  ptrdiff_t i = 0;
  if constexpr (std::is_same_v<Element, uint8_t>) {
    // Two saturating packs limit the results to a byte: 70000 becomes 32767 and then 255, and -5
    // becomes 0.
    const auto eight = [=](const int32_t* at) { return _mm_packs_epi32(scale(load16(at)), scale(load16(at + 4))); };
    for (; i + 16 <= count; i += 16) {
      const __m128i bytes = _mm_packus_epi16(eight(sums + i), eight(sums + i + 8));
      // The store covers fourth bytes too, so their present values are loaded from the destination
      // and put back.
      store16(dst + i, L::kKeepsFourth ? keepFourth(bytes, load16(dst + i)) : bytes);
    }
  }
  // Leftover bytes and all 16-bit elements come here. They use the same scale operator, so
  // rounding doesn't depend on which loop takes an element. The vector loop ends at a multiple of
  // 16, which keeps i % 4 in step with the pixels.
  for (; i < count; ++i) {
    if (!L::kKeepsFourth || i % 4 != 3) dst[i] = saturate<Element>(_mm_cvtsi128_si32(scale(load4(sums + i))));
  }
}

template <class L, class Element>
void scaleRow(const int32_t* sums, ptrdiff_t count, Element* dst, float scale, int32_t shift) {
  if (shift == 0) {
    scaleRowBy<L>(ScaleByFactor{scale}, sums, count, dst);
  } else {
    scaleRowBy<L>(ScaleByShift{shift}, sums, count, dst);
  }
}

}  // namespace

// Taps lie one pixel apart, so each channel is summed with its own kind. Row 0 of a window must
// come first, as it overwrites the sums left by the previous window.
#define DEFINE_ACCUMULATE(L)                                                                                        \
  void IN_BUILD(ConvolveRowAccumulate_8u_##L)(const uint8_t* srcRow, int32_t* sums, int32_t width,                  \
                                              const ConvolveWeightBlock* weights, int32_t taps, int32_t rowIndex) { \
    accumulateBytes({srcRow, L::kStride, taps}, weights, sums, ptrdiff_t(width) * L::kStride, rowIndex != 0);       \
  }
DEFINE_ACCUMULATE(C1)
DEFINE_ACCUMULATE(C3)
DEFINE_ACCUMULATE(AC4)

void IN_BUILD(ConvolveRowAccumulate_16s_C1)(const int16_t* srcRow, int32_t* sums, int32_t width,
                                            const ConvolveWeightBlock* weights, int32_t taps, int32_t rowIndex) {
  // The tap step is in bytes, so neighbouring 16-bit elements are sizeof apart.
  accumulateSingly<int16_t>({srcRow, sizeof *srcRow, taps}, weights, sums, 0, width, rowIndex != 0);
}

void IN_BUILD(ConvolveColumn_8u)(const uint8_t* src, int32_t* sums, int32_t count, const ConvolveWeightBlock* weights,
                                 int32_t taps, int32_t /*rowIndex*/, int32_t srcStep) {
  // Here `count` is in elements, not pixels, and one call covers all taps of the column.
  accumulateBytes({src, srcStep, taps}, weights, sums, count, false);
}

// A group of four taps takes five blocks, and the second word of a group's k-th block is its k-th
// weight. Tap t therefore skips one extra block per earlier group. With 6 taps, tap 4 opens the
// second group and uses block 4 + 4 / 4 = 5; with 5 taps there is one group, and tap 4 uses block
// 4 + 3 / 4 = 4.
void IN_BUILD(ConvolveColumnPair_8u)(const uint8_t* src, int32_t* sums, int32_t count,
                                     const ConvolveWeightBlock* blocks, int32_t taps, int32_t /*rowIndex*/,
                                     int32_t srcStep, int32_t rowOffset) {
  if (count < 8) return;
  // Every group before that of tap t has one block more than taps.
  const auto weightOf = [=](int32_t t) { return blocks[t + minOf(t, taps - 2) / 4].words[1]; };
  for (int row = 0; row < 2; ++row) {
    // The second window starts one source row lower: with three taps the rows are 0 to 2, then 1
    // to 3.
    const TapLine<uint8_t> line = {rowAt(src, srcStep, row), srcStep, taps};
    for (ptrdiff_t i = 0; i < count; ++i) rowAt(sums, rowOffset, row)[i] = int32_t(line.sumAt(i, weightOf));
  }
}

void IN_BUILD(ConvolveRowScale_8u)(const int32_t* sums, ptrdiff_t count, uint8_t* dst, float scale, int32_t shift) {
  scaleRow<C1>(sums, count, dst, scale, shift);
}

void IN_BUILD(ConvolveRowScale_8u_AC4)(const int32_t* sums, ptrdiff_t count, uint8_t* dst, float scale, int32_t shift) {
  // Rounding the count down drops an incomplete last pixel: 10 sums write 8 elements at most.
  scaleRow<AC4>(sums, count & -4, dst, scale, shift);
}

void IN_BUILD(ConvolveRowScale_16s)(const int32_t* sums, ptrdiff_t count, int16_t* dst, float scale, int32_t shift) {
  // The byte-only vector loop is left out for this type. The factor's cap equals the largest
  // 16-bit value, so it changes no saturated result.
  scaleRow<C1>(sums, count, dst, scale, shift);
}

// Only the second SSSE3 build has this kernel, and its two masks in the pool.
#if BUILD_IS(Ssse3b)
void ConvolveRowScale_16s_AC4_Ssse3b(const int32_t* sums, ptrdiff_t count, int16_t* dst, float scale, int32_t shift) {
  // The count isn't cut to whole pixels here: with 10 sums, elements 8 and 9 are written, while 3
  // and 7 are left alone.
  scaleRow<AC4>(sums, count, dst, scale, shift);
}
#endif

// In a shuffle a number is the byte to take, and 255 gives 0.
// clang-format off
alignas(16) const uint8_t IN_BUILD(kConvolveConstantPool)[] = {
      0,   0,   0,   0,   0,   0,   0,   0,   0,   0,   0,   0,   0,   0,   0,   0,
      0,   0,   0, 255,   0,   0,   0, 255,   0,   0,   0, 255,   0,   0,   0, 255,  // fourth bytes
    255, 255, 255,   0, 255, 255, 255,   0, 255, 255, 255,   0, 255, 255, 255,   0,  // colour bytes
      0, 255,   1, 255,   1, 255,   2, 255,   2, 255,   3, 255,   3, 255,   4, 255,  // pairs of neighbouring bytes
      2, 255,   3, 255,   3, 255,   4, 255,   4, 255,   5, 255,   5, 255,   6, 255,
      3, 255,   4, 255,   4, 255,   5, 255,   5, 255,   6, 255,   6, 255,   7, 255,
      0, 255, 255, 255,   1, 255, 255, 255,   2, 255, 255, 255,   3, 255, 255, 255,  // single bytes
      2, 255, 255, 255,   3, 255, 255, 255,   4, 255, 255, 255,   5, 255, 255, 255,
      4, 255, 255, 255,   5, 255, 255, 255,   6, 255, 255, 255,   7, 255, 255, 255,
      0, 255,   3, 255,   1, 255,   4, 255,   2, 255,   5, 255,   3, 255,   6, 255,  // pairs three bytes apart
      0, 255,   4, 255,   1, 255,   5, 255,   2, 255,   6, 255,   3, 255,   7, 255,  // pairs four bytes apart
      1,   0,   0,   0,   1,   0,   0,   0,   1,   0,   0,   0,   1,   0,   0,   0,  // 32-bit ones
      0,   1,   2,   3,   2,   3,   4,   5,   4,   5,   6,   7,   6,   7,   8,   9,  // pairs of neighbouring words
      4,   5, 255, 255,   6,   7, 255, 255,   8,   9, 255, 255,  10,  11, 255, 255,  // single words
#if BUILD_IS(Ssse3b)
      0,   0,   0,   0,   0,   0, 255, 255,   0,   0,   0,   0,   0,   0, 255, 255,  // fourth words
    255, 255, 255, 255, 255, 255,   0,   0, 255, 255, 255, 255, 255, 255,   0,   0,  // colour words
#endif
};
// clang-format on

}  // namespace vantrel
