// The 5 x 5 Laplace and Gauss masks as formulas. They read the same across and down. For per-build sources.
#pragma once

#include "primitives/core/build.h"
#include "primitives/filters/fixed/passes.h"

namespace vantrel {
namespace {

// What the outer, the inner and the centre row of a mask make of five pixels.
template <class Number>
struct MaskRows {
  Number outer, inner, centre;
};

// A mask brings the type of its tap rows, its three rows, and the way from five taps to a result. Its rows are
// symmetric, so they take the sum of the far pair of pixels, that of the near pair, and the middle pixel.

template <class T>
struct Laplace {
  using Tap = WorkOf<T>;

  template <class L, class Number>
  static MaskRows<Number> rows(Number far, Number near, Number middle) {
    if constexpr (kIsFloat<T>) {
      return floatRows<L>(0 - far, 3 * near, middle);
    } else {
      // Outside the SSE2 build the C1 and C3 rows carry offsets. They cancel, since the weights add up to 0.
      constexpr int32_t kOffset = kRules != Rules::Sse2 && L::kStride < 4 ? kUnsignedOffset<T> : 0;
      return {withOffset<-12 * kOffset>(0 - far - 3 * near - 4 * middle), 6 * middle - 3 * far,
              withOffset<24 * kOffset>(20 * middle + 6 * near - 4 * far)};
    }
  }

  // Each layout builds the weights 4 and 20 from other rounded pieces.
  template <class L>
  static MaskRows<float> floatRows(float minusFar, float near3, float middle) {
    const float middle3 = 3 * middle;
    const float middle4 = L::kStride == 1 ? 4 * middle : middle + middle3;
    const float middle20 = L::kStride == 4 ? 20 * middle : 2 * middle4 + 4 * middle3;
    const float minusFar4 = L::kStride == 1 ? 4 * minusFar : minusFar + 3 * minusFar;
    const float outer = L::kStride == 4 ? ((minusFar - near3) - middle) - middle3 : (minusFar - near3) - middle4;
    return {outer, 3 * minusFar + 2 * middle3, (minusFar4 + 2 * near3) + middle20};
  }

  static auto result(auto w) { return w[0] + w[1] + w[2] + w[3] + w[4]; }
};

constexpr float kGaussFactor = 1.0f / 571;

// (outer + inner + centre) / 571, by the thread's rounding mode.
inline int32_t gaussMean(int32_t outer, int32_t inner, int32_t centre) {
  return nearestInt(float(outer + inner + centre) * kGaussFactor);
}

// sum / 571 to nearest, though the sum needs 18 bits: an estimate that is never too high takes out so much that the
// rest fits a lane, wrap as it may on the way. rest x 29382 / 2^24 is (rest - 1) / 571, rounded down.
inline EightWords gaussMean(EightWords sum, EightWords estimate) {
  const EightWords rest = -571 * estimate + sum + 286;
  return estimate + (highProduct(rest, 29382) >> 8);
}

inline EightWords gaussMean(EightWords outer, EightWords inner, EightWords centre) {
  return gaussMean(outer + inner + centre, highProduct(_mm_avg_epu16(inner.lanes, centre.lanes), 2 * 65536 / 571));
}

inline SixteenWords gaussMean(SixteenWords outer, SixteenWords inner, SixteenWords centre) {
  return {gaussMean(outer.low, inner.low, centre.low), gaussMean(outer.high, inner.high, centre.high)};
}

template <class T>
struct Gauss {
  using Tap = std::conditional_t<sizeof(T) == 1, uint16_t, WorkOf<T>>;  // the centre row reaches 255 x 255

  template <class L, class Number>
  static MaskRows<Number> rows(Number far, Number near, Number middle) {
    if constexpr (kIsFloat<T>) {
      return {2 * far + 7 * near + 12 * middle, 7 * far + 31 * near + 52 * middle, 12 * far + 52 * near + 127 * middle};
    } else {
      // The same with a third fewer products. base weighs 1 3 6.
      const Number both = near + middle, base = far + 3 * (both + middle);
      return {base + base + near, 7 * base + 10 * both, 12 * base + 16 * both + 39 * middle};
    }
  }

  static auto result(auto w) {
    if constexpr (sizeof(T) == 1) {
      return gaussMean(w[0] + w[4], w[1] + w[3], w[2]);
    } else if constexpr (kIsFloat<T>) {
      return (w[0] + w[1] + w[2] + w[3] + w[4]) * kGaussFactor;
    } else {
      return nearestInt((w[0] + w[1] + w[2] + w[3] + w[4]) * (1.0 / 571));
    }
  }
};

}  // namespace
}  // namespace vantrel
