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

// The `Lanes` below are a vector, Bytes or Shorts, or a single element.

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

// a[0], b[0], a[1], b[1] and so on, and then the rest of the longer list.
template <class Lanes, int A, int B>
Sorted<Lanes, A + B> interleave(const Sorted<Lanes, A>& a, const Sorted<Lanes, B>& b) {
  Sorted<Lanes, A + B> all;
  UNROLLED for (int i = 0; i < A; ++i) all.at[i + minOf(i, B)] = a.at[i];
  UNROLLED for (int i = 0; i < B; ++i) all.at[i + minOf(i + 1, A)] = b.at[i];
  return all;
}

// All values of both lists: an odd-even merge. Each list is dealt into two halves, and a half of one is merged with a
// half of the other. When the two results are interleaved, only pairs of neighbours can be out of order.
//
// Merging even places with even ones leaves the pairs (1, 2), (3, 4) and so on; even places with odd ones, the pairs
// (0, 1), (2, 3). A caller that uses only the values from `First` on needs fewest comparisons if a pair starts there.
template <int First = 0, class Lanes, int A, int B>
Sorted<Lanes, A + B> merge(const Sorted<Lanes, A>& a, const Sorted<Lanes, B>& b) {
  if constexpr (A == 0) {
    return b;
  } else if constexpr (B == 0) {
    return a;
  } else if constexpr (A == 1 && B == 1) {
    return {minOf(a.at[0], b.at[0]), maxOf(a.at[0], b.at[0])};
  } else {
    constexpr int kFirstPair = First == 0 ? 1 : First % 2;
    auto all = interleave(merge<(First + 1) / 2>(everySecond<0>(a), everySecond<1 - kFirstPair>(b)),
                          merge<First / 2>(everySecond<1>(a), everySecond<kFirstPair>(b)));
    UNROLLED for (int i = kFirstPair; i + 1 < A + B; i += 2) order(all.at[i], all.at[i + 1]);
    return all;
  }
}

// The middle `Count` values of both lists.
template <int Count, class Lanes, int A, int B>
Sorted<Lanes, Count> mergeMiddle(const Sorted<Lanes, A>& a, const Sorted<Lanes, B>& b) {
  constexpr int kFirst = (A + B - Count) / 2;
  const auto all = merge<kFirst>(a, b);
  Sorted<Lanes, Count> middle;
  UNROLLED for (int i = 0; i < Count; ++i) middle.at[i] = all.at[kFirst + i];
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
  return {mergeMiddle<Candidates<Lanes, Area, A + B>::kCount>(a.values, b.values)};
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
