// The loaders and kernels of the 3 x 3 filters. In a loader the taps w[0], w[1], w[2] are the rows above, at and below
// the result; in a kernel they are the columns left of it, at it and right of it.
#include "primitives/filters/fixed/passes.h"
#include "primitives/filters/fixed/rows.h"

namespace vantrel {
namespace {

// Loaders

template <class T>
void columnSums111(const void* srcTop, void* workRow, ptrdiff_t count, int32_t srcStep) {
  // In a 16s image each of the three elements counts as itself + 32768, so the sum runs from 0 to
  // 196605 and is never negative. Byte sums stay within 765, which a 16-bit work row holds.
  passDown<T>(srcTop, workRow, count, srcStep,
              [](auto w) { return withOffset<3 * kUnsignedOffset<T>>(w[0] + w[1] + w[2]); });
}

// The weights 1 2 1 add up to 4, so a 16s sum carries 4 x 32768, where the plain column sum
// carries three.
template <class T>
void columnSums121(const void* srcTop, void* workRow, ptrdiff_t count, int32_t srcStep) {
  passDown<T>(srcTop, workRow, count, srcStep, [=](auto w) {
    if constexpr (kIsFloat<T>) {
      // Within the blocks the order follows the alignment of the bottom row.
      const bool aligned = srcStep % 4 == 0 && uintptr_t(rowAt(srcTop, srcStep, 2)) % 16 == 0;
      // Float addition is not associative, so the two orders can differ in the last bit. Elements
      // past the blocks take the order at the end whatever the alignment.
      if (!aligned && w.at.place() <= Place::SecondHalf) return (w[0] + 2 * w[1]) + w[2];
    }
    return withOffset<4 * kUnsignedOffset<T>>((w[0] + w[2]) + 2 * w[1]);
  });
}

// No offset is needed here, since it would cancel in the difference. A 16s difference can need 17
// bits, which the 32-bit work row has.
template <class T>
void columnDifferences(const void* srcTop, void* workRow, ptrdiff_t count, int32_t srcStep) {
  passDown<T>(srcTop, workRow, count, srcStep, [](auto w) { return w[2] - w[0]; });
}

// The sums across, with the orders in which floats are added.

template <class T, class L>
auto sum111(auto w) {
  // Only floats with four channels depend on the place in the row. Integers give the same sum in
  // any order.
  if constexpr (kIsFloat<T> && L::kStride == 4) {
    if (w.at.place() == Place::FirstHalf) return w[0] + (w[1] + w[2]);
    if (w.at.place() == Place::LastGroup) return (w[0] + w[2]) + w[1];
  }
  return (w[0] + w[1]) + w[2];
}

template <class T, class L>
auto sum121(auto w) {
  if constexpr (kIsFloat<T>) {
    // Adding the middle column once to each side gives it the weight 2: columns 1, 2, 3 make 3 + 5
    // = 8.
    if (L::kStride == 4) return (w[0] + w[1]) + (w[1] + w[2]);
    if (w.at.place() == Place::Single) return (w[0] + w[2]) + 2 * w[1];
  }
  return (w[0] + 2 * w[1]) + w[2];
}

// Weight x centre - the sum of the window.
template <class T, class L, int Weight>
auto centreMinusWindow(const void* centreRow, auto w) {
  // The work row counts nine elements with 32768 each, so the centre gets 9 x 32768 whatever its
  // weight, and the offsets cancel. In a flat 16s image of 100 with Weight 17 this is 1700 +
  // 294912 - 295812 = 800.
  const auto centre = withOffset<9 * kUnsignedOffset<T>>(Weight * w.at.read(static_cast<const T*>(centreRow)));
  if constexpr (kIsFloat<T> && L::kStride > 1) {
    const Place place = w.at.place();
    if (place == Place::LastGroup) return centre - ((w[0] + w[1]) + w[2]);
    const bool first = place == Place::FirstHalf;
    // This test comes before that of the stride, because a layout with four channels that keeps
    // the fourth has its own order.
    if (L::kKeepsFourth) return first ? (centre - w[0]) - (w[1] + w[2]) : (centre - (w[0] + w[1])) - w[2];
    if (L::kStride == 4) return first ? centre - (w[0] + (w[1] + w[2])) : centre - ((w[0] + w[1]) + w[2]);
    if (first) return (centre - (w[0] + w[1])) - w[2];
  }
  return ((centre - w[0]) - w[1]) - w[2];
}

// sum / 2^Bits; integers round half to even.
template <class T, int Bits>
auto dividedByPowerOfTwo(auto sum) {
  if constexpr (kIsFloat<T>) {
    return sum * (1.0f / (1 << Bits));
  } else {
    // With 4 bits a sum of 24 is 1.5 and becomes 2, and a sum of 40 is 2.5 and becomes 2 as well.
    return shiftToNearestEven(sum, Bits);
  }
}

// Kernels

template <class T, class L>
void verticalEdgeRow(const void* workRow, void* dstRow, ptrdiff_t count) {
  // An offset that both columns carry cancels here, so sums with or without one will do.
  passAcross<T, L>(workRow, dstRow, count, [](auto w) { return w[0] - w[2]; });
}

template <class T, class L>
void prewittRow(const void* workRow, void* dstRow, ptrdiff_t count) {
  // Nothing takes an offset out again, so the work row must hold plain numbers, as
  // columnDifferences makes them.
  passAcross<T, L>(workRow, dstRow, count, [](auto w) { return sum111<T, L>(w); });
}

template <class T, class L>
void sobelRow(const void* workRow, void* dstRow, ptrdiff_t count) {
  passAcross<T, L>(workRow, dstRow, count, [](auto w) { return sum121<T, L>(w); });
}

template <class T, class L>
void gaussRow(const void* workRow, void* dstRow, ptrdiff_t count) {
  passAcross<T, L>(workRow, dstRow, count, [](auto w) {
    // The weights down and across multiply to a total of 16, hence 16 offsets. They go before the
    // division, so that the rounding sees the true signed sum.
    return dividedByPowerOfTwo<T, 4>(withOffset<-16 * kUnsignedOffset<T>>(sum121<T, L>(w)));
  });
}

template <class T, class L>
void lowpassRow(const void* workRow, void* dstRow, ptrdiff_t count) {
  passAcross<T, L>(workRow, dstRow, count, [](auto w) {
    const auto sum = sum111<T, L>(w);
    if constexpr (kIsFloat<T>) {
      return sum * (1.0f / 9);
    } else if constexpr (sizeof(T) == 1) {
      // The 5, not 4, makes up for 7281 being a little too small: a sum of 5 gives 10 x 7281 =
      // 72810 and so 1, whereas 9 x 7281 = 65529 would give 0. A sum of 4 still gives 0, and the
      // largest, 2295, gives 255.
      return highProduct(sum + 5, 7281);  // 7281 = 2^16 / 9
    } else if constexpr (kRules == Rules::Sse2) {
      // Only this build follows the thread's rounding mode.
      return meanByFactor<9>(sum - 9 * kUnsignedOffset<T>);
    } else {
      // The division is unsigned, so the offset must stay in until after it. Nine elements of -1
      // sum to 294903, and (294903 + 4) / 9 - 32768 is -1 again.
      return meanByDivision<9>(sum) - kUnsignedOffset<T>;
    }
  });
}

// For bytes the result lies between -2040 and 2040, which an Out of int16_t keeps whole and one of
// the source type saturates.
template <class T, class L, class Out = T>
void laplaceRow(const void* centreRow, const void* workRow, void* dstRow, ptrdiff_t count) {
  passAcross<T, L, Out>(workRow, dstRow, count, [=](auto w) { return centreMinusWindow<T, L, 9>(centreRow, w); });
}

template <class T, class L>
void sharpenRow(const void* centreRow, const void* workRow, void* dstRow, ptrdiff_t count) {
  // The window includes the centre, so 17 leaves 16 x centre minus the eight neighbours. These
  // weights add up to 8, and a flat area keeps its value.
  passAcross<T, L>(workRow, dstRow, count,
                   [=](auto w) { return dividedByPowerOfTwo<T, 3>(centreMinusWindow<T, L, 17>(centreRow, w)); });
}

}  // namespace

FOR_EACH_FIXED_TYPE(DEFINE_FOR_TYPE, DEFINE_LOADER, ColSum111, columnSums111)
FOR_EACH_FIXED_TYPE(DEFINE_FOR_TYPE, DEFINE_LOADER, ColSum121, columnSums121)
FOR_EACH_FIXED_TYPE(DEFINE_FOR_TYPE, DEFINE_LOADER, ColDiff, columnDifferences)
DEFINE_LOADER(IN_BUILD(FixedFilterColSum111_8s), columnSums111<int8_t>)

FOR_EACH_FIXED_FORMAT(DEFINE_FOR_FORMAT, DEFINE_KERNEL, VertRow, verticalEdgeRow)
FOR_EACH_FIXED_FORMAT(DEFINE_FOR_FORMAT, DEFINE_KERNEL, PrewittHorizRow, prewittRow)
FOR_EACH_FIXED_FORMAT(DEFINE_FOR_FORMAT, DEFINE_KERNEL, SobelHorizRow, sobelRow)
FOR_EACH_FIXED_FORMAT(DEFINE_FOR_FORMAT, DEFINE_KERNEL, Gauss3x3Row, gaussRow)
FOR_EACH_FIXED_FORMAT(DEFINE_LOWPASS_ROW, 3x3, lowpassRow)

FOR_EACH_FIXED_FORMAT(DEFINE_FOR_FORMAT, DEFINE_CENTRE_KERNEL, Laplace3x3Row, laplaceRow)
FOR_EACH_FIXED_FORMAT(DEFINE_FOR_FORMAT, DEFINE_CENTRE_KERNEL, Sharpen3x3Row, sharpenRow)
DEFINE_CENTRE_KERNEL(IN_BUILD(FixedFilterLaplace3x3Row_8u16s_C1), laplaceRow<uint8_t, C1, int16_t>)
DEFINE_CENTRE_KERNEL(IN_BUILD(FixedFilterLaplace3x3Row_8s16s_C1), laplaceRow<int8_t, C1, int16_t>)

}  // namespace vantrel
