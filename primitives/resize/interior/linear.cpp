// Linear interpolation, two taps, in fixed point or in floating point. Linear takes fixed point for bytes; LinearAlt
// takes it for all integers, and blends floats by another formula. The Rotate effect runs Linear on four-byte pixels.
#include "primitives/resize/interior/separable.h"

namespace vantrel {
namespace {

// Fixed point

constexpr int kByteFractionBits = 6;  // what a work row keeps of a value's fraction, if the image holds bytes

constexpr int32_t roundedShift(int32_t value, int bits) { return (value + (1 << (bits - 1))) >> bits; }

// The row pass of four-byte pixels, for as many whole groups of four columns as there are. Returns their columns.
inline ptrdiff_t filterPixelGroups(const uint8_t* srcRow, const ResizeInterior& interior, int16_t* workRow) {
  const int32_t* xIndex = interior.xIndex;
  const uint16_t* weights = static_cast<const uint16_t*>(interior.xWeights);
  // The sums of one column with one bit too many. Averaging with 0 then rounds that bit off.
  const auto sums = [=](ptrdiff_t column, __m128i weightPair) {
    const uint8_t* left = srcRow + xIndex[column];
    const __m128i tapPairs = widenLow(_mm_unpacklo_epi8(load4(left), load4(left + 4)));
    return _mm_srli_epi32(_mm_madd_epi16(tapPairs, weightPair), kWeightBits - kByteFractionBits - 1);
  };
  const auto rounded = [](__m128i a, __m128i b) { return _mm_avg_epu16(_mm_packs_epi32(a, b), _mm_setzero_si128()); };

  const ptrdiff_t end = interior.width & -4;
  for (ptrdiff_t x = 0; x < end; x += 4) {
    const __m128i pairs = load16(weights + 2 * x);
    store16(workRow + 4 * x,
            rounded(sums(x, _mm_shuffle_epi32(pairs, 0x00)), sums(x + 1, _mm_shuffle_epi32(pairs, 0x55))));
    store16(workRow + 4 * x + 8,
            rounded(sums(x + 2, _mm_shuffle_epi32(pairs, 0xAA)), sums(x + 3, _mm_shuffle_epi32(pairs, 0xFF))));
  }
  return end;
}

// The blend into bytes, for as many whole groups of sixteen values as there are. Returns their values.
// u (1 - w) + l w is near + (near - far) x -v, where v <= 1/2 is the weight of the farther row. As -65536 v fits a
// signed lane, one multiplication gives the floor of that term, and the bits it drops can't change the rounded byte.
inline ptrdiff_t blendByteGroups(uint8_t* dstRow, ptrdiff_t count, int32_t weight, const int16_t* const* rows) {
  const bool lowerIsNear = weight > kWeightOne / 2;
  const int16_t *near = rows[lowerIsNear], *far = rows[!lowerIsNear];
  const int32_t farWeight = lowerIsNear ? kWeightOne - weight : weight;
  const __m128i factor = _mm_set1_epi16(int16_t(-farWeight * (1 << (16 - kWeightBits))));
  const __m128i half = _mm_set1_epi16(1 << (kByteFractionBits - 1));
  const auto blend = [=](ptrdiff_t i) {
    const __m128i base = load16(near + i), change = _mm_mulhi_epi16(_mm_sub_epi16(base, load16(far + i)), factor);
    return _mm_srai_epi16(_mm_add_epi16(_mm_add_epi16(base, half), change), kByteFractionBits);
  };

  const ptrdiff_t end = count & -16;
  for (ptrdiff_t i = 0; i < end; i += 16) store16(dstRow + i, _mm_packus_epi16(blend(i), blend(i + 8)));
  return end;
}

// Each of the two passes rounds, halves upwards.
template <class T>
struct FixedLinear : PassFormat<T, 2, 1, std::conditional_t<sizeof(T) == 1, int16_t, T>, uint16_t> {
  using Work = typename FixedLinear::Work;
  static constexpr int kFractionBits = sizeof(T) == 1 ? kByteFractionBits : 0;
  static constexpr bool kHasGroups = sizeof(T) == 1 && !kPlain;

  // A lower row without weight needn't be filtered.
  static ptrdiff_t tapRow(const ResizeInterior& interior, ptrdiff_t y, int tap) {
    const bool takesLower = tap == 1 && static_cast<const uint16_t*>(interior.yWeights)[y] != 0;
    return ptrdiff_t(interior.yIndex[y]) + (takesLower ? interior.srcStep : 0);
  }

  template <int Channels>
  static void filterRow(const T* srcRow, const ResizeInterior& interior, Work* workRow) {
    const uint16_t* weights = static_cast<const uint16_t*>(interior.xWeights);
    const auto interpolate = [=](ptrdiff_t column, auto tap) {
      const auto p = productsOf(tap, weights + 2 * column);
      return Work(roundedShift(p(0) + p(1), kWeightBits - kFractionBits));
    };
    ptrdiff_t done = 0;
    if constexpr (kHasGroups && Channels == 4) done = filterPixelGroups(srcRow, interior, workRow);
    filterColumns<FixedLinear, Channels, int32_t>(srcRow, interior, workRow, interpolate, done);
  }

  template <bool KeepsFourth>
  static void combineRows(T* dstRow, ptrdiff_t count, const uint16_t* rowWeight, const Work* const* rows) {
    const int32_t w = *rowWeight;
    ptrdiff_t done = 0;
    if constexpr (kHasGroups && !KeepsFourth) done = blendByteGroups(dstRow, count, w, rows);
    combineValues<FixedLinear, KeepsFourth, int32_t>(dstRow, done, count, rows, [=](auto tap) {
      return T(roundedShift(tap(0) * (kWeightOne - w) + tap(1) * w, kWeightBits + kFractionBits));
    });
  }
};

// Whether every destination pixel lies right on a source pixel, and the columns follow each other: as at factor 1.
bool isPlainCopy(const ResizeInterior& interior, ptrdiff_t stride) {
  const uint16_t* xWeights = static_cast<const uint16_t*>(interior.xWeights);
  const uint16_t* yWeights = static_cast<const uint16_t*>(interior.yWeights);
  for (ptrdiff_t x = 0; x < interior.width; ++x) {
    if (xWeights[2 * x + 1] != 0 || interior.xIndex[x] != interior.xIndex[0] + x * stride) return false;
  }
  for (ptrdiff_t y = 0; y < interior.height; ++y) {
    if (yWeights[y] != 0) return false;
  }
  return interior.width > 0;
}

bool tookShortcut(FixedLinear<uint8_t>, const ResizeInterior& interior, int32_t stride, int32_t channels) {
  if (stride != channels || !isPlainCopy(interior, stride)) return false;
  const uint8_t* src = static_cast<const uint8_t*>(interior.pSrc) + interior.xIndex[0];
  uint8_t* dst = static_cast<uint8_t*>(interior.pDst);
  for (ptrdiff_t y = 0; y < interior.height; ++y) {
    memcpy(rowAt(dst, interior.dstStep, y), src + interior.yIndex[y], size_t(interior.width) * stride);
  }
  return true;
}

// Floating point

// Rows blend as u + (l - u) w, or with WeighsBoth as u (1 - w) + l w.
template <class T, bool WeighsBoth>
struct FloatLinear : PassFormat<T, 2, 1> {
  using Real = Stored<T>;

  template <int Channels>
  static void filterRow(const T* srcRow, const ResizeInterior& interior, Real* workRow) {
    const Real* fractions = static_cast<const Real*>(interior.xWeights);
    filterColumns<FloatLinear, Channels, Summed<T>>(srcRow, interior, workRow, [=](ptrdiff_t column, auto tap) {
      return tap(0) + (tap(1) - tap(0)) * fractions[column];
    });
  }

  template <bool KeepsFourth>
  static void combineRows(T* dstRow, ptrdiff_t count, const Real* fraction, const Real* const* rows) {
    // AVX always weighs both for whole rows of floats.
    constexpr bool kBoth = WeighsBoth || (kRules == Rules::Avx && std::is_same_v<T, float> && !KeepsFourth);
    const Summed<T> w = *fraction;
    combineValues<FloatLinear, KeepsFourth, Summed<T>>(dstRow, 0, count, rows, [=](auto tap) {
      return roundSum<T>(kBoth ? tap(0) * (1 - w) + tap(1) * w : tap(0) + (tap(1) - tap(0)) * w);
    });
  }
};

template <class T>
using Linear = std::conditional_t<sizeof(T) == 1, FixedLinear<T>, FloatLinear<T, false>>;
template <class T>
using LinearAlt = std::conditional_t<std::is_integral_v<T>, FixedLinear<T>, FloatLinear<T, true>>;

}  // namespace

FOR_EACH_TYPE(DEFINE_FAMILY, Linear, BlendRows)

DEFINE_FAMILY(LinearAlt, BlendRows, 8u)
DEFINE_FAMILY(LinearAlt, BlendRows, 16u)
DEFINE_FAMILY(LinearAlt, BlendRows, 16s)
DEFINE_FAMILY(LinearAlt, BlendRows, 32f)

// The fixed-point blend of 16-bit rows on its own. Its stem differs by build.
#if BUILD_IS(Sse2)
DEFINE_COMBINE_PASS(ResizeLinearBlendRowsFixed_16u, FixedLinear<uint16_t>, false)
#elif !BUILD_IS(Plain)
DEFINE_COMBINE_PASS(ResizeLinearBlendRowsQ14_16u, FixedLinear<uint16_t>, false)
#endif

}  // namespace vantrel
