// The passes that write a destination row: the flush of a band row, and the column filter of the rows between.
#include "primitives/resize/antialias/kernels.h"
#include "primitives/resize/arithmetic.h"
#include "primitives/resize/summing.h"

namespace vantrel {
namespace {

// SSE2 rounds halves away from zero, the other builds to even.
template <class Element, class Real>
Element toElement(Real sum) {
  if constexpr (kRules == Rules::Sse2 && std::is_integral_v<Element>) return roundInDouble<Element>(sum);
  return nearestEven<Element>(sum);
}

template <int Channels, class Element, class Real>
void storeSums(const Real* __restrict sums, Element* dst, int32_t width, int32_t stride) {
  forEachChannel<Channels>(width, stride, [=](ptrdiff_t i) { store(dst + i, toElement<Element>(sums[i])); });
}

template <int Channels, class Element, class Real>
void flushRow(Real* accumRow, Element* dst, int32_t width, int32_t stride) {
  storeSums<Channels>(accumRow, dst, width, stride);
  forEachChannel<Channels>(width, stride, [=](ptrdiff_t i) { accumRow[i] = 0; });
}

// Adds the taps, an odd number, in turn: a stretch of the row at a time so that its sums stay in the first-level cache.
template <int Channels, class Element, class Real>
void filterColumns(const Real* ring, Element* dst, int32_t taps, int32_t width, int32_t first, const Real* weights,
                   int32_t stride) {
  constexpr int32_t kStretch = 256;  // pixels
  Real sums[kStretch * 4];
  stride = strideOf<Channels>(stride == 3 ? 3 : 4);
  const ptrdiff_t rowLength = ptrdiff_t(width) * stride;
  for (ptrdiff_t begin = 0; begin < width; begin += kStretch) {
    const int32_t length = minOf<ptrdiff_t>(kStretch, width - begin);
    const auto tapRow = [&](int32_t k) { return ring + (first + k) % taps * rowLength + begin * stride; };
    const Real* top = tapRow(0);
    forEachChannel<Channels>(length, stride, [&](ptrdiff_t i) { sums[i] = top[i] * weights[0]; });
    for (int32_t k = 1; k < taps; k += 2) {
      const Real *upper = tapRow(k), *lower = tapRow(k + 1);
      const auto addTwoTaps = [&](ptrdiff_t i) {
        sums[i] = sums[i] + upper[i] * weights[k] + lower[i] * weights[k + 1];
      };
      forEachChannel<Channels>(length, stride, addTwoTaps);
    }
    storeSums<Channels>(sums, dst + begin * stride, length, stride);
  }
}

}  // namespace

// clang-format off
#define DEFINE_FLUSH_ROW(type, layout)                                                               \
  void IN_BUILD(ResizeAntialiasFlushRow_##type##_##layout)(                                          \
      AntialiasReal<Element_##type>* accumRow, Element_##type* dst, int32_t width, int32_t stride) { \
    flushRow<layout::kChannels>(accumRow, dst, width, stride);                                       \
  }
// clang-format on
FOR_EACH_ANTIALIAS_FORMAT(DEFINE_FLUSH_ROW)

#if !BUILD_IS(Sse2)
#define DEFINE_COLUMN_FILTER(type, layout)                                                                        \
  void IN_BUILD(ResizeAntialiasColumnFilter_##type##_##layout)(                                                   \
      const AntialiasReal<Element_##type>* ring, Element_##type* dst, int32_t taps, int32_t width, int32_t first, \
      const AntialiasReal<Element_##type>* weights, int32_t stride) {                                             \
    filterColumns<layout::kChannels>(ring, dst, taps, width, first, weights, stride);                             \
  }
FOR_EACH_ANTIALIAS_FORMAT(DEFINE_COLUMN_FILTER)
#endif

}  // namespace vantrel
