// The rows of the 5 x 5 Laplace and Gauss filters: three tap rows from each source row, and the sum of five of these.
#include "primitives/core/float_modes.h"
#include "primitives/filters/fixed/masks_5x5.h"
#include "primitives/filters/fixed/rows.h"

namespace vantrel {
namespace {

// One source row is an outer, inner or centre row for different results, so all three versions are
// made in one go and can be reused as the window moves down.
template <template <class> class Mask, class T, class L>
void makeTapRows(const void* srcRow, void* outerTaps, void* innerTaps, void* centreTaps, ptrdiff_t count) {
  using Tap = typename Mask<T>::Tap;
  alongRow<T>(count, [=](auto at) {
    // L sets how far apart the taps are: neighbours of the same channel lie kStride elements from
    // each other.
    const Taps<T, decltype(at)> w = {static_cast<const T*>(srcRow), L::kStride * sizeof(T), at};
    const auto rows = Mask<T>::template rows<L>(w[0] + w[4], w[1] + w[3], w[2]);
    // Stored as C1 whatever L is, so that no channel is skipped. AC4 has no loader of its own; its
    // kernel alone treats the fourth channel differently.
    at.write(C1(), static_cast<Tap*>(outerTaps), rows.outer);
    at.write(C1(), static_cast<Tap*>(innerTaps), rows.inner);
    at.write(C1(), static_cast<Tap*>(centreTaps), rows.centre);
  });
}

// The five taps come from five rows at the same position, so L matters only when the result is
// written.
template <template <class> class Mask, class T, class L, class Out = T>
void sumTapRows(const void* const (&rows)[5], void* dstRow, ptrdiff_t count) {
  using Tap = typename Mask<T>::Tap;
  const auto result = [](auto w) { return Mask<T>::result(w); };
  // Rounding bits of 0 mean to nearest, as the word version of gaussMean rounds. The int32_t
  // version uses nearestInt, which follows the thread: a sum of 100 gives 0 to nearest but 1 when
  // rounding up.
  if constexpr (std::is_same_v<Mask<T>, Gauss<uint8_t>>) {
    // The lanes know one rounding mode only. In any other the row goes element by element, like one of a wider type.
    if (CpuGetMxcsr() & kMxcsrRoundingBits) return passOverRows<Tap, L, Tap, Out>(rows, dstRow, count, result);
  }
  passOverRows<T, L, Tap, Out>(rows, dstRow, count, result);
}

}  // namespace

// The template arguments contain commas, so they have to come last, as the variable part.
#define DEFINE_ROW_FUNCTION(name, ...)                                                                 \
  void name(const void* srcRow, void* outerTaps, void* innerTaps, void* centreTaps, ptrdiff_t count) { \
    makeTapRows<__VA_ARGS__>(srcRow, outerTaps, innerTaps, centreTaps, count);                         \
  }
// Three loaders but two kernels: the distance between taps matters only across, so the kernel
// defined with C1 also serves C3 and C4.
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
