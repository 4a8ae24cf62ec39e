// The rows of the 5 x 5 high-pass and low-pass: sums of five rows that slide down the image, and five of these across.
// Float sums are never formed afresh, so they carry their rounding errors down, and with four channels also across.
#include "primitives/filters/fixed/passes.h"
#include "primitives/filters/fixed/rows.h"

namespace vantrel {
namespace {

// What each element adds to a sum besides itself: the SSE2 build keeps plain sums.
template <class T>
constexpr int32_t kOffset = kRules == Rules::Sse2 ? 0 : kUnsignedOffset<T>;

auto sumInOrder(auto w) { return w[0] + w[1] + w[2] + w[3] + w[4]; }

template <class T>
void startSums(const void* srcTop, void* sums, ptrdiff_t count, int32_t srcStep) {
  passDown<T>(srcTop, sums, count, srcStep, [](auto w) { return withOffset<5 * kOffset<T>>(sumInOrder(w)); });
}

template <class T>
void slideSums(const void* srcTop, void* sums, ptrdiff_t count, int32_t srcStep) {
  auto* work = static_cast<WorkOf<T>*>(sums);
  applyTaps<T, C1>(static_cast<const T*>(srcTop), srcStep, work, count,
                   [=](auto w) { return (w.at.read(work) - w[0]) + w[5]; });
}

// The sum of the window, for the elements of one row from left to right.
template <class T, class L>
struct WindowSum {
  auto operator()(auto w) const { return sumInOrder(w); }
};

template <>
struct WindowSum<float, C1> {
  float operator()(auto w) const {
    return w.at.place() == Place::Single ? sumInOrder(w) : ((w[0] + w[4]) + (w[1] + w[2])) + w[3];
  }
};

template <>
struct WindowSum<float, C3> {
  float operator()(auto w) const {
    const float three = w.at.index % 8 < 4 ? (w[0] + w[2]) + w[1] : (w[0] + w[1]) + w[2];
    return w.at.place() <= Place::SecondHalf ? (three + w[3]) + w[4] : (three + w[4]) + w[3];
  }
};

// With four channels the sum slides along the row.
struct SlidingWindowSum {
  float operator()(auto w) {
    float& sum = running[w.at.index % 4];
    return sum = w.at.index < 4 ? sumInOrder(w) : (sum - w[-1]) + w[4];
  }
  float running[4] = {};
};

template <>
struct WindowSum<float, C4> : SlidingWindowSum {};
template <>
struct WindowSum<float, AC4> : SlidingWindowSum {};

template <class T, class L>
void hipassRow(const void* centreRow, const void* sums, void* dstRow, ptrdiff_t count) {
  WindowSum<T, L> windowSum;
  passAcross<T, L>(sums, dstRow, count, [&](auto w) {
    return withOffset<25 * kOffset<T>>(25 * w.at.read(static_cast<const T*>(centreRow))) - windowSum(w);
  });
}

template <class T, class L>
void lowpassRow(const void* sums, void* dstRow, ptrdiff_t count) {
  WindowSum<T, L> windowSum;
  passAcross<T, L>(sums, dstRow, count, [&](auto w) {
    const auto sum = windowSum(w);
    if constexpr (kIsFloat<T>) {
      return sum * 0.04f;
    } else if constexpr (sizeof(T) == 1) {
      return highProduct(sum + 13, 10485) >> 2;  // 10485 = 2^18 / 25
    } else if constexpr (kRules == Rules::Sse2 || L::kKeepsFourth) {
      // Only these follow the thread's rounding mode.
      return meanByFactor<25>(sum - 25 * kOffset<T>);
    } else {
      return meanByDivision<25>(sum) - kOffset<T>;
    }
  });
}

}  // namespace

FOR_EACH_FIXED_TYPE(DEFINE_FOR_TYPE, DEFINE_LOADER, ColSum5Init, startSums)
FOR_EACH_FIXED_TYPE(DEFINE_FOR_TYPE, DEFINE_LOADER, ColSum5Slide, slideSums)
FOR_EACH_FIXED_FORMAT(DEFINE_FOR_FORMAT, DEFINE_CENTRE_KERNEL, Hipass5x5Row, hipassRow)
FOR_EACH_FIXED_FORMAT(DEFINE_LOWPASS_ROW, 5x5, lowpassRow)

}  // namespace vantrel
