// The taps that the Sobel passes are named after, and the two loops that apply them.
#pragma once

#include "primitives/core/numbers.h"
#include "primitives/core/pixels.h"

namespace vantrel {
namespace {

// From left to right, or from top to bottom. Sums are taken modulo 2^16; those of gray pixels always fit.
template <int... Weights>
struct Taps {
  static constexpr int kLength = sizeof...(Weights);
  static constexpr int kWeights[] = {Weights...};

  // dst[x] from the pixels src[x] to src[x + kLength - 1].
  static void across(const uint8_t* src, int16_t* __restrict dst, ptrdiff_t count) {
    for (ptrdiff_t x = 0; x < count; ++x) {
      int16_t sum = 0;
      for (int i = 0; i < kLength; ++i) sum += kWeights[i] * src[x + i];
      dst[x] = sum;
    }
  }

  // dst[x] from column x of rows[0] to rows[kLength - 1].
  template <bool AddToDst = false>
  static void down(const int16_t* const* rows, int16_t* __restrict dst, ptrdiff_t width) {
    for (ptrdiff_t x = 0; x < width; ++x) {
      int16_t sum = AddToDst ? dst[x] : 0;
      for (int i = 0; i < kLength; ++i) sum += kWeights[i] * rows[i][x];
      dst[x] = sum;
    }
  }
};

using DerivFwd3 = Taps<-1, 0, 1>;
using DerivFwd5 = Taps<-1, -2, 0, 2, 1>;
using DerivBwd3 = Taps<1, 0, -1>;
using DerivBwd5 = Taps<1, 2, 0, -2, -1>;
using SecondDeriv3 = Taps<1, -2, 1>;
using SecondDeriv5 = Taps<1, 0, -2, 0, 1>;
using Smooth3 = Taps<1, 2, 1>;
using Smooth5 = Taps<1, 4, 6, 4, 1>;
using NegSmooth3 = Taps<-1, -2, -1>;
using NegSmooth5 = Taps<-1, -4, -6, -4, -1>;
using Scharr3 = Taps<3, 10, 3>;
using Box3 = Taps<1, 1, 1>;
using Box5 = Taps<1, 1, 1, 1, 1>;

// The two halves of a Split181 row.
using SplitNeighbours = Taps<1, 0, 1>;
using SplitCentre = Taps<0, 8, 0>;

constexpr int kMaxTaps = 5;

// The elements that a row filtered across takes up; a Split181 row takes twice as many.
constexpr ptrdiff_t paddedWidth(ptrdiff_t width) { return roundUp(width, 8); }

}  // namespace
}  // namespace vantrel
