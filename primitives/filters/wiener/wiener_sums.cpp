// The totals and means of an image's channels, for the noise estimate. A float sum is spread over lanes that are added
// up at the end of each row; which value goes to which lane is part of the result.
#include "primitives/core/numbers.h"
#include "primitives/filters/wiener/wiener.h"

namespace vantrel {
namespace {

// Element i of a row at any address.
template <class Element>
Element elementAt(const void* row, ptrdiff_t i) {
  return load<Element>(rowAt(row, sizeof(Element), i));
}

template <class Real, int Count>
Real joinLanes(const Real (&lanes)[Count]) {
  if constexpr (Count == 2) {
    return lanes[0] + lanes[1];
  } else {
    return (lanes[0] + lanes[2]) + (lanes[1] + lanes[3]);
  }
}

// Each of the following adds one row to the totals.

template <class Element, class Layout>
void addIntegerRow(const void* row, int32_t width, int64_t* totals) {
  for (ptrdiff_t x = 0; x < width; ++x) {
    for (int c = 0; c < Layout::kChannels; ++c) totals[c] += elementAt<Element>(row, Layout::kStride * x + c);
  }
}

// Pixel x goes to lane x mod 2 of its channel; in C3 to lane x mod 4.
template <class Layout>
void addFloatRow(const void* row, int32_t width, double* totals) {
  constexpr int kLanes = Layout::kStride == 3 ? 4 : 2, kGroup = kLanes * Layout::kStride;
  const ptrdiff_t count = ptrdiff_t(width) * Layout::kStride;
  float group[kGroup] = {};
  ptrdiff_t first = 0;
  for (; first + kGroup <= count; first += kGroup) {
    for (int i = 0; i < kGroup; ++i) group[i] += elementAt<float>(row, first + i);
  }
  for (int i = 0; i < count % kGroup; ++i) group[i] += elementAt<float>(row, first + i);

  for (int c = 0; c < Layout::kChannels; ++c) {
    float lanes[kLanes];
    for (int lane = 0; lane < kLanes; ++lane) lanes[lane] = group[lane * Layout::kStride + c];
    totals[c] += joinLanes(lanes);
  }
}

// One channel has 16 lanes, in four vectors, and fills them by the row's address as aligned loads would.
template <>
[[maybe_unused]] void addFloatRow<C1>(const void* row, int32_t width, double* totals) {
  constexpr int A = 0, B = 4, C = 8, D = 12;
  float lanes[16] = {};
  ptrdiff_t next = 0;
  // Adds the next `count` elements to the lanes from `first` on, if there are as many left.
  const auto take = [&](int count, int first) {
    if (width - next < count) return false;
    for (int i = 0; i < count; ++i) lanes[first + i] += elementAt<float>(row, next++);
    return true;
  };

  if (uintptr_t(row) % 4 != 0) {
    while (take(4, A)) continue;
  } else {
    const int head = -uintptr_t(row) % 16 / 4;
    if (width >= head) {
      take(head & 2, A);
      take(head & 1, B);
    }
    while (take(16, A)) continue;
    take(8, A);
    take(4, C);
  }
  take(2, D);
  take(1, C);

  const auto joined = [&](int i) { return (lanes[A + i] + lanes[B + i]) + (lanes[C + i] + lanes[D + i]); };
  *totals += joined(0) + joined(2);
  *totals += joined(1) + joined(3);
}

// Here the builds differ: whole blocks of pixels are spread over lanes, the pixels left over are added one by one.
constexpr int kDoubleBlock = kRules == Rules::Avx ? 16 : kRules == Rules::Ssse3 ? 2 : 8;
constexpr int kDoubleLanes = kRules == Rules::Avx ? 4 : 2;

void addRowInDouble(const void* row, int32_t width, double* totals) {
  const ptrdiff_t inBlocks = width - width % kDoubleBlock;
  for (int c = 0; c < 3; ++c) {
    double lanes[kDoubleLanes] = {totals[c]};
    for (ptrdiff_t x = 0; x < inBlocks; ++x) lanes[x % kDoubleLanes] += elementAt<float>(row, 4 * x + c);
    totals[c] = joinLanes(lanes);
    for (ptrdiff_t x = inBlocks; x < width; ++x) totals[c] += elementAt<float>(row, 4 * x + c);
  }
}

template <int Channels, class Total>
void sumRows(void (*addRow)(const void*, int32_t, Total*), const void* src, int32_t step, int32_t width, int32_t height,
             double* sums) {
  Total totals[Channels] = {};
  for (int32_t y = 0; y < height; ++y) addRow(rowAt(src, step, y), width, totals);
  for (int c = 0; c < Channels; ++c) sums[c] = double(totals[c]);
}

template <class Element, class Layout>
void sumImage(const void* src, int32_t step, int32_t width, int32_t height, double* sums) {
  if constexpr (std::is_integral_v<Element>) {
    sumRows<Layout::kChannels>(addIntegerRow<Element, Layout>, src, step, width, height, sums);
  } else {
    sumRows<Layout::kChannels>(addFloatRow<Layout>, src, step, width, height, sums);
  }
}

}  // namespace

#define DEFINE_SUMS(type, layout)                                                                              \
  void IN_BUILD(WienerRowSums_##type##_##layout)(const void* src, int32_t step, int32_t width, int32_t height, \
                                                 double* sums) {                                               \
    sumImage<Element_##type, layout>(src, step, width, height, sums);                                          \
  }
#if BUILD_IS(Avx)
DEFINE_SUMS(32f, AC4)
DEFINE_SUMS(32f, C4)
#else
FOR_EACH_WIENER_FORMAT(DEFINE_SUMS)
#endif

Status IN_BUILD(WienerChannelSums_32f_AC4)(const float* src, int32_t step, int32_t width, int32_t height, double* sums,
                                           int32_t hint) {
  if (!src || !sums) return StatusNullPointer;
  if (width < 1 || height < 1) return StatusBadSize;
  if (hint == WienerSumInDouble) {
    sumRows<3>(addRowInDouble, src, step, width, height, sums);
  } else {
    IN_BUILD(WienerRowSums_32f_AC4)(src, step, width, height, sums);
  }
  return StatusOk;
}

Status IN_BUILD(WienerNoiseAccumulate)(const float* src, int32_t step, int32_t width, int32_t height, double* means,
                                       int32_t hint) {
  if (const Status status = IN_BUILD(WienerChannelSums_32f_AC4)(src, step, width, height, means, hint)) return status;
  const double perPixel = 1 / (double(width) * height);
  for (int c = 0; c < 3; ++c) means[c] *= perPixel;
  return StatusOk;
}

}  // namespace vantrel
