// Linear interpolation, two taps, in fixed point or in floating point. Linear takes fixed point for bytes; LinearAlt
// takes it for all integers, and blends floats by another formula.
#include "primitives/resize/interior/linear_bytes.h"
#include "primitives/resize/interior/separable.h"

namespace vantrel {
namespace {

// Fixed point

constexpr int32_t roundedShift(int32_t value, int bits) { return (value + (1 << (bits - 1))) >> bits; }

// Each of the two passes rounds, halves upwards.
template <class T>
struct FixedLinear : PassFormat<T, 2, 1, std::conditional_t<sizeof(T) == 1, int16_t, T>, uint16_t> {
  using Work = typename FixedLinear::Work;
  static constexpr int kFractionBits = sizeof(T) == 1 ? kByteFractionBits : 0;
  static constexpr bool kUsesByteKernels = sizeof(T) == 1 && !kPlain;

  // A lower row without weight needn't be filtered.
  static ptrdiff_t tapRow(const ResizeInterior& interior, ptrdiff_t y, int tap) {
    const bool takesLower = tap == 1 && static_cast<const uint16_t*>(interior.yWeights)[y] != 0;
    return ptrdiff_t(interior.yIndex[y]) + (takesLower ? interior.srcStep : 0);
  }

  static bool tookShortcut(const ResizeInterior& interior, int32_t stride, int32_t channels) {
    if (!kUsesByteKernels || stride != channels) return false;
    if (isPlainCopy(interior, stride)) {
      copyRows(interior, stride);
      return true;
    }
    if (channels == 4 && paysToShrinkInOnePass(interior)) {
      for (ptrdiff_t y = 0; y < interior.height; ++y) shrinkRow(interior, y);
      return true;
    }
    return false;
  }

  template <int Channels>
  static void filterRow(const T* srcRow, const ResizeInterior& interior, Work* workRow) {
    const uint16_t* weights = static_cast<const uint16_t*>(interior.xWeights);
    const auto interpolate = [=](ptrdiff_t column, auto tap) {
      const auto p = productsOf(tap, weights + 2 * column);
      return Work(roundedShift(p(0) + p(1), kWeightBits - kFractionBits));
    };
    ptrdiff_t done = 0;
    if constexpr (kUsesByteKernels && Channels == 4) done = filterPixelGroups(srcRow, interior, workRow);
    filterColumns<FixedLinear, Channels, int32_t>(srcRow, interior, workRow, interpolate, done);
  }

  template <bool KeepsFourth>
  static void combineRows(T* dstRow, ptrdiff_t count, const uint16_t* rowWeight, const Work* const* rows) {
    const int32_t w = *rowWeight;
    ptrdiff_t done = 0;
    if constexpr (kUsesByteKernels && !KeepsFourth) done = blendByteGroups(dstRow, count, w, rows);
    combineValues<FixedLinear, KeepsFourth, int32_t>(dstRow, done, count, rows, [=](auto tap) {
      return T(roundedShift(tap(0) * (kWeightOne - w) + tap(1) * w, kWeightBits + kFractionBits));
    });
  }
};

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
