// The rows of the 5 x 5 Laplace and Gauss filters: three tap rows from each source row, and the sum of five of these.
#include "primitives/core/float_modes.h"
#include "primitives/filters/fixed/passes.h"
#include "primitives/filters/fixed/rows.h"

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
int32_t gaussMean(int32_t outer, int32_t inner, int32_t centre) {
  return nearestInt(float(outer + inner + centre) * kGaussFactor);
}

// The same to nearest, though the sum needs 18 bits: an estimate that is never too high takes out so much that the
// rest fits a lane, wrap as it may on the way. rest x 29382 / 2^24 is (rest - 1) / 571, rounded down.
WordLanes gaussMean(WordLanes outer, WordLanes inner, WordLanes centre) {
  const WordLanes half = {_mm_avg_epu16(inner.low, centre.low), _mm_avg_epu16(inner.high, centre.high)};
  const WordLanes estimate = highProduct(half, 2 * 65536 / 571);
  const WordLanes rest = outer + inner + centre + 286 - 571 * estimate;
  return estimate + (highProduct(rest, 29382) >> 8);
}

template <class T>
struct Gauss {
  using Tap = std::conditional_t<sizeof(T) == 1, uint16_t, WorkOf<T>>;  // the centre row reaches 255 x 255

  template <class L, class Number>
  static MaskRows<Number> rows(Number far, Number near, Number middle) {
    return {2 * far + 7 * near + 12 * middle, 7 * far + 31 * near + 52 * middle, 12 * far + 52 * near + 127 * middle};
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

template <template <class> class Mask, class T, class L>
void makeTapRows(const void* srcRow, void* outerTaps, void* innerTaps, void* centreTaps, ptrdiff_t count) {
  using Tap = typename Mask<T>::Tap;
  alongRow<T>(count, [=](auto at) {
    const Taps<T, decltype(at)> w = {static_cast<const T*>(srcRow), L::kStride * sizeof(T), at};
    const auto rows = Mask<T>::template rows<L>(w[0] + w[4], w[1] + w[3], w[2]);
    at.write(C1(), static_cast<Tap*>(outerTaps), rows.outer);
    at.write(C1(), static_cast<Tap*>(innerTaps), rows.inner);
    at.write(C1(), static_cast<Tap*>(centreTaps), rows.centre);
  });
}

template <template <class> class Mask, class T, class L, class Out = T>
void sumTapRows(const void* const (&rows)[5], void* dstRow, ptrdiff_t count) {
  using Tap = typename Mask<T>::Tap;
  const auto result = [](auto w) { return Mask<T>::result(w); };
  if constexpr (std::is_same_v<Mask<T>, Gauss<uint8_t>>) {
    // The lanes know one rounding mode only. In any other the row goes element by element, like one of a wider type.
    if (CpuGetMxcsr() & kMxcsrRoundingBits) return passOverRows<Tap, L, Tap, Out>(rows, dstRow, count, result);
  }
  passOverRows<T, L, Tap, Out>(rows, dstRow, count, result);
}

}  // namespace

#define DEFINE_ROW_FUNCTION(name, ...)                                                                 \
  void name(const void* srcRow, void* outerTaps, void* innerTaps, void* centreTaps, ptrdiff_t count) { \
    makeTapRows<__VA_ARGS__>(srcRow, outerTaps, innerTaps, centreTaps, count);                         \
  }
#define DEFINE_TAP_ROWS(Mask, type)                                                               \
  DEFINE_ROW_FUNCTION(IN_BUILD(FixedFilter##Mask##5x5Load_##type##_C1), Mask, Element_##type, C1) \
  DEFINE_ROW_FUNCTION(IN_BUILD(FixedFilter##Mask##5x5Load_##type##_C3), Mask, Element_##type, C3) \
  DEFINE_ROW_FUNCTION(IN_BUILD(FixedFilter##Mask##5x5Load_##type##_C4), Mask, Element_##type, C4) \
  DEFINE_FIVE_ROW_KERNEL(OWN_NAME(TAP_SUM_ROW(Mask, type)), sumTapRows<Mask, Element_##type, C1>) \
  DEFINE_FIVE_ROW_KERNEL(IN_BUILD(FixedFilter##Mask##5x5Row_##type##_AC4), sumTapRows<Mask, Element_##type, AC4>)
FOR_EACH_FIXED_TYPE(DEFINE_TAP_ROWS, Laplace)
FOR_EACH_FIXED_TYPE(DEFINE_TAP_ROWS, Gauss)

DEFINE_ROW_FUNCTION(OWN_NAME(LAPLACE_5X5_LOAD_8S), Laplace, int8_t, C1)
DEFINE_FIVE_ROW_KERNEL(OWN_NAME(LAPLACE_5X5_ROW_8U16S), sumTapRows<Laplace, uint8_t, C1, int16_t>)

#if BUILD_IS(Sse2) || BUILD_IS(Avx)
DEFINE_FIVE_ROW_KERNEL(IN_BUILD(FixedFilterLaplace5x5Row_32f), sumTapRows<Laplace, float, C1>)
DEFINE_FIVE_ROW_KERNEL(IN_BUILD(FixedFilterGauss5x5Row_32f), sumTapRows<Gauss, float, C1>)
#endif

}  // namespace vantrel
