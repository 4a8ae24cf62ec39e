// What supersampling and the filter path share: the orders in which a run of floats is added, which decide the last bit
// and differ by build, and the walk over the channels of a row.
#pragma once

#include <cstddef>

#include "primitives/core/build.h"

namespace vantrel {
namespace {

// How partial sums become one.
enum class Fold {
  Halves,      // the upper half onto the lower, again and again: (0 + 2) + (1 + 3)
  Neighbours,  // the same down to four, then (0 + 1) + (2 + 3)
  EvenAndOdd,  // (0 + 2 + 4 + 6) + (1 + 3 + 5 + 7)
};

// Whole groups of `group` terms are dealt out to `lanes` partial sums, which are then folded. The terms left over
// follow one by one. So do those before the first group, which waits for a place that is a multiple of `alignment`.
struct SumOrder {
  int lanes, group;
  Fold fold = Fold::Neighbours;
  int alignment = 1;
};

constexpr SumOrder kInTurn = {1, 1};

constexpr SumOrder orderByBuild(SumOrder sse2, SumOrder ssse3, SumOrder sse41, SumOrder avx) {
  return kRules == Rules::Sse2 ? sse2 : kRules == Rules::Ssse3 ? ssse3 : kRules == Rules::Sse41 ? sse41 : avx;
}

// Uses up the lanes.
template <int Lanes, Fold How, class Value>
Value foldLanes(Value* lane) {
  if constexpr (Lanes == 1) {
    return lane[0];
  } else if constexpr (How == Fold::EvenAndOdd) {
    for (int i = 2; i < Lanes; ++i) lane[i % 2] = lane[i % 2] + lane[i];
    return lane[0] + lane[1];
  } else if constexpr (How == Fold::Neighbours && Lanes == 4) {
    return (lane[0] + lane[1]) + (lane[2] + lane[3]);
  } else {
    for (int i = 0; i < Lanes / 2; ++i) lane[i] = lane[i] + lane[i + Lanes / 2];
    return foldLanes<Lanes / 2, How>(lane);
  }
}

// sum + term(begin) + ... + term(end - 1) in the given order. `sum` opens the first lane.
template <SumOrder Order, class Value, class Term>
Value addTerms(Value sum, ptrdiff_t begin, ptrdiff_t end, Term term) {
  ptrdiff_t place = begin;
  for (; place < end && place % Order.alignment != 0; ++place) sum = sum + term(place);
  if (Order.lanes > 1 && end - place >= Order.group) {
    Value lane[Order.lanes] = {sum};
    for (; end - place >= Order.group; place += Order.group) {
      for (int i = 0; i < Order.group; ++i) lane[i % Order.lanes] = lane[i % Order.lanes] + term(place + i);
    }
    sum = foldLanes<Order.lanes, Order.fold>(lane);
  }
  for (; place < end; ++place) sum = sum + term(place);
  return sum;
}

// Only three-channel pixels have a stride that isn't known beforehand.
template <int Channels>
constexpr ptrdiff_t strideOf(int32_t stride) {
  return Channels == 3 ? stride : Channels;
}

// Calls visit(i) for every element i that is a channel of one of `width` pixels, and so for no spare fourth element.
template <int Channels, class Visit>
void forEachChannel(ptrdiff_t width, int32_t stride, Visit visit) {
  if (strideOf<Channels>(stride) == Channels) {
    for (ptrdiff_t i = 0; i < width * Channels; ++i) visit(i);
    return;
  }
  for (ptrdiff_t x = 0; x < width; ++x) {
    for (int c = 0; c < Channels; ++c) visit(x * stride + c);
  }
}

}  // namespace
}  // namespace vantrel
