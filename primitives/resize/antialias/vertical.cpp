// The passes that write a destination row: the flush of a band row, and the column filter of the rows between.
#include "primitives/resize/antialias/kernels.h"
#include "primitives/resize/arithmetic.h"

namespace vantrel {
namespace {

// SSE2 rounds halves away from zero, the other builds to even.
template <class Element, class Real>
Element toElement(Real sum) {
  if constexpr (kRules == Rules::Sse2 && std::is_integral_v<Element>) return roundInDouble<Element>(sum);
  return nearestEven<Element>(sum);
}

template <class Element, class Real>
[[gnu::noinline]] void storeSums(const Real* __restrict sums, Element* dst, ptrdiff_t count, bool keepFourth) {
  if (!keepFourth) {
    for (ptrdiff_t i = 0; i < count; ++i) store(dst + i, toElement<Element>(sums[i]));
    return;
  }
  for (ptrdiff_t i = 0; i < count; i += 4) {
    for (int c = 0; c < 3; ++c) store(dst + i + c, toElement<Element>(sums[i + c]));
  }
}

template <class Element, class Real>
void flushRow(Real* accumRow, Element* dst, ptrdiff_t count, bool keepFourth) {
  if (count < 1) return;
  storeSums(accumRow, dst, count, keepFourth);
  memset(accumRow, 0, count * sizeof(Real));
}

// Adds the taps in turn, a stretch of the row at a time so that its sums stay in the first-level cache.
template <class Element, class Real>
[[gnu::noinline]] void filterColumns(const Real* ring, Element* dst, int32_t taps, ptrdiff_t count, int32_t first,
                                     const Real* weights, bool keepFourth) {
  constexpr ptrdiff_t kStretch = 1024;
  Real sums[kStretch];
  for (ptrdiff_t begin = 0; begin < count; begin += kStretch) {
    const ptrdiff_t length = minOf(kStretch, count - begin);
    const auto tapRow = [&](int32_t k) { return ring + (first + k) % taps * count + begin; };
    for (ptrdiff_t i = 0; i < length; ++i) sums[i] = tapRow(0)[i] * weights[0];
    for (int32_t k = 1; k < taps; k += 2) {
      const Real *upper = tapRow(k), *lower = tapRow(k + 1);
      for (ptrdiff_t i = 0; i < length; ++i) sums[i] = (sums[i] + upper[i] * weights[k]) + lower[i] * weights[k + 1];
    }
    storeSums(sums, dst + begin, length, keepFourth);
  }
}

}  // namespace

#define DEFINE_FLUSH_ROW(type, layout)                                                                            \
  void IN_BUILD(ResizeAntialiasFlushRow_##type##_##layout)(AntialiasReal<Element_##type> * accumRow,              \
                                                           Element_##type * dst, int32_t width, int32_t stride) { \
    flushRow(accumRow, dst, ptrdiff_t(width) * stride, stride > layout::kChannels);                               \
  }
FOR_EACH_ANTIALIAS_FORMAT(DEFINE_FLUSH_ROW)

#if !BUILD_IS(Sse2)
#define DEFINE_COLUMN_FILTER(type, layout)                                                                        \
  void IN_BUILD(ResizeAntialiasColumnFilter_##type##_##layout)(                                                   \
      const AntialiasReal<Element_##type>* ring, Element_##type* dst, int32_t taps, int32_t width, int32_t first, \
      const AntialiasReal<Element_##type>* weights, int32_t stride) {                                             \
    filterColumns(ring, dst, taps, ptrdiff_t(width) * stride, first, weights, stride > layout::kChannels);        \
  }
FOR_EACH_ANTIALIAS_FORMAT(DEFINE_COLUMN_FILTER)
#endif

}  // namespace vantrel
