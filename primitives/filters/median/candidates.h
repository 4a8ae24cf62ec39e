// Medians from minima and maxima alone, for all lanes of a vector at once.
//
// A window is put together from parts, and neighbouring windows share parts. Of each part we keep the values that can
// still turn out to be the median, sorted. While n values of the window are missing, those are the middle n + 1: the
// missing ones can move the median by n places at most. So the lists grow, then shrink, and end as the median itself.
#pragma once

#include "primitives/core/numbers.h"

// For the function that holds a whole network. With every call inlined and every loop unrolled, all indices are
// constants: the lists live in registers, and comparisons whose results nobody uses vanish. That is too much for the
// sanitizers to instrument, so they get the same code as calls and loops.
#ifdef __SANITIZE_ADDRESS__
#define WHOLE_NETWORK
#define UNROLLED
#else
#define WHOLE_NETWORK [[gnu::flatten, gnu::noinline]]
#define UNROLLED _Pragma("GCC unroll 64")
#endif

namespace vantrel {
namespace {

// The `Lanes` below are one of these vectors, or a single element.
using Bytes [[gnu::vector_size(16)]] = uint8_t;
using Shorts [[gnu::vector_size(16)]] = int16_t;

template <class Lanes>
void order(Lanes& low, Lanes& high) {
  const Lanes lower = minOf(low, high);
  high = maxOf(low, high);
  low = lower;
}

template <class Lanes>
Lanes medianOfThree(Lanes a, Lanes b, Lanes c) {
  order(a, b);
  return clamp(c, a, b);
}

// Values that ascend in every lane.
template <class Lanes, int Count>
struct Sorted {
  Lanes at[Count];
};

// Every second value, from the one at `First` on.
template <int First, class Lanes, int Count>
auto everySecond(const Sorted<Lanes, Count>& list) {
  Sorted<Lanes, (Count - First + 1) / 2> half;
  UNROLLED for (int i = First; i < Count; i += 2) half.at[i / 2] = list.at[i];
  return half;
}

// All values of both lists: an odd-even merge.
template <class Lanes, int A, int B>
Sorted<Lanes, A + B> merge(const Sorted<Lanes, A>& a, const Sorted<Lanes, B>& b) {
  if constexpr (A == 0) {
    return b;
  } else if constexpr (B == 0) {
    return a;
  } else if constexpr (A == 1 && B == 1) {
    return {minOf(a.at[0], b.at[0]), maxOf(a.at[0], b.at[0])};
  } else {
    // Merge the values at even places, and those at odd places. Interleaved, only neighbours can be out of order.
    const auto evens = merge(everySecond<0>(a), everySecond<0>(b));
    const auto odds = merge(everySecond<1>(a), everySecond<1>(b));
    constexpr int kOdds = A / 2 + B / 2;
    Sorted<Lanes, A + B> all;
    UNROLLED for (int i = 0; i < A + B; ++i) {
      const bool fromOdds = i % 2 == 1 && i / 2 < kOdds;
      all.at[i] = fromOdds ? odds.at[i / 2] : evens.at[(i + 1) / 2];
    }
    UNROLLED for (int i = 1; i + 1 < A + B; i += 2) order(all.at[i], all.at[i + 1]);
    return all;
  }
}

// Sorts values that first fall and then rise: a bitonic merge. Comparing across the gap leaves two shorter runs of
// that kind, one wholly below the other.
template <int Count, class Lanes>
void sortValley(Lanes* values) {
  if constexpr (Count > 1) {
    constexpr int kGap = 1 << (31 - __builtin_clz(Count - 1));  // the largest power of two below Count
    UNROLLED for (int i = 0; i + kGap < Count; ++i) order(values[i], values[i + kGap]);
    sortValley<kGap>(values);
    sortValley<Count - kGap>(values + kGap);
  }
}

// The middle `Count` values of both lists.
template <int Count, class Lanes, int A, int B>
Sorted<Lanes, Count> mergeMiddle(const Sorted<Lanes, A>& a, const Sorted<Lanes, B>& b) {
  // Lay b backwards along a, overlapping by the kCut lowest values of each. The minima of the overlap are the kCut
  // lowest values of all; the rest forms a valley.
  constexpr int kCut = (A + B - Count) / 2;
  static_assert(kCut <= A && kCut <= B);
  Lanes valley[A + B - kCut];
  UNROLLED for (int i = 0; i < B; ++i) valley[i] = b.at[B - 1 - i];
  UNROLLED for (int i = 0; i < A; ++i) {
    Lanes& place = valley[B - kCut + i];
    place = i < kCut ? maxOf(place, a.at[i]) : a.at[i];
  }
  sortValley<A + B - kCut>(valley);
  Sorted<Lanes, Count> middle;
  UNROLLED for (int i = 0; i < Count; ++i) middle.at[i] = valley[i];
  return middle;
}

// What has to be kept of `Seen` values out of a window of `Area`.
template <class Lanes, int Area, int Seen>
struct Candidates {
  static constexpr int kCount = minOf(Seen, Area - Seen + 1);
  Sorted<Lanes, kCount> values;
};

// Two parts of a window taken together. Each has lost as many low values as high ones, so the middle of what is left
// is the middle of all.
template <class Lanes, int Area, int A, int B>
Candidates<Lanes, Area, A + B> operator+(const Candidates<Lanes, Area, A>& a, const Candidates<Lanes, Area, B>& b) {
  constexpr int kCount = Candidates<Lanes, Area, A + B>::kCount;
  if constexpr (kCount == A + B) {
    return {merge(a.values, b.values)};
  } else {
    return {mergeMiddle<kCount>(a.values, b.values)};
  }
}

// parts[0] + ... + parts[Count - 1], by halves.
template <int Count, class Part>
auto sumOf(const Part* parts) {
  if constexpr (Count == 1) {
    return *parts;
  } else {
    return sumOf<Count / 2>(parts) + sumOf<Count - Count / 2>(parts + Count / 2);
  }
}

// Compiles only for a window that is complete.
template <class Lanes, int Area>
Lanes medianOf(const Candidates<Lanes, Area, Area>& window) {
  return window.values.at[0];
}

}  // namespace
}  // namespace vantrel
