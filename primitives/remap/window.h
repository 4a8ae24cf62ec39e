// What every sampler works on: a view of pixels in any layout, the window of taps around a point, and its weighted sum.
#pragma once

#include "primitives/core/numbers.h"
#include "primitives/remap/remap.h"

namespace vantrel {
namespace {

// The SSE2 build samples mostly in double precision, the later builds in the precision of the map.
constexpr bool kSse2Rules = kRules == Rules::Sse2;
template <class Coordinate>
using BuildPrecision = std::conditional_t<kSse2Rules, double, Coordinate>;

// A Layout as a value, so that all six share one sampler.
struct PixelShape {
  int32_t stride;
  int32_t channels;  // or planes
  bool planar;

  bool operator==(const PixelShape&) const = default;
};

template <class Layout>
constexpr PixelShape kShapeOf = {Layout::kStride, Layout::kPlanar ? Layout::kPlanes : Layout::kChannels,
                                 Layout::kPlanar};

// An image as seen from one of its pixels. Element is const for a source.
template <class Element>
struct PixelView {
  using Value = std::remove_const_t<Element>;

  const void* origin;  // the first element, or an array of plane pointers
  ptrdiff_t step;
  PixelShape shape;
  ptrdiff_t offset = 0;  // in bytes

  PixelView at(ptrdiff_t x, ptrdiff_t y = 0) const {
    return {origin, step, shape, offset + y * step + x * shape.stride * ptrdiff_t(sizeof(Element))};
  }
  Value get(int32_t channel) const { return load<Value>(address(channel)); }
  void set(int32_t channel, Value value) const { store(address(channel), value); }

  Element* address(int32_t channel) const {
    Element* first = shape.planar ? load<Element*>((Element* const*)origin + channel) : (Element*)origin + channel;
    return (Element*)((const char*)first + offset);
  }
};

// An image to sample, up to the last column and row that may be read.
template <class Element>
struct SampleSource {
  PixelView<const Element> pixels;
  int32_t maxX, maxY;
};

// Copies a pixel of the source, or the nearest one if it lies outside.
template <class Element>
void copyPixel(const SampleSource<Element>& src, int32_t column, int32_t row, PixelView<Element> dst) {
  const PixelView<const Element> pixel = src.pixels.at(clamp(column, 0, src.maxX), clamp(row, 0, src.maxY));
  for (int32_t channel = 0; channel < dst.shape.channels; ++channel) dst.set(channel, pixel.get(channel));
}

// A coordinate as the pixel at or before it, and its distance from there.
template <class Real>
struct TapPosition {
  int32_t base;
  Real fraction;
};

// A coordinate less than 1e-7 below a whole number counts as that number, with a fraction just below 0. The
// nudge is added in the precision Sum.
template <class Sum, class Real>
TapPosition<Real> nudgedPosition(Real coord) {
  const int32_t base = truncateToInt(Sum(coord) + Sum(1e-7));
  return {base, coord - Real(base)};
}

// One value for each of the N taps of an axis.
template <class T, int N>
struct PerTap {
  T values[N];

  T& operator[](int tap) { return values[tap]; }
  const T& operator[](int tap) const { return values[tap]; }
};

// The taps base - (N / 2 - 1) … base + N / 2, each limited to 0 … max. Unsigned sums let any base through.
template <int N>
PerTap<int32_t, N> tapsAround(int32_t base, int32_t max) {
  PerTap<int32_t, N> taps;
  for (int k = 0; k < N; ++k) taps[k] = clamp(int32_t(uint32_t(base) + uint32_t(k - (N / 2 - 1))), 0, max);
  return taps;
}

// N x N source pixels.
template <class Element, int N>
struct TapWindow {
  PixelView<const Element> pixels;
  PerTap<int32_t, N> columns, rows;

  Element tap(int32_t channel, int column, int row) const { return pixels.at(columns[column], rows[row]).get(channel); }
};

// The window around a pixel. Where it overhangs the source, it repeats the source's edge.
template <int N, class Element>
TapWindow<Element, N> windowAround(const SampleSource<Element>& src, int32_t baseX, int32_t baseY) {
  return {src.pixels, tapsAround<N>(baseX, src.maxX), tapsAround<N>(baseY, src.maxY)};
}

template <int N, class Element>
bool windowFits(const SampleSource<Element>& src, int32_t baseX, int32_t baseY) {
  return baseX >= N / 2 - 1 && baseX <= src.maxX - N / 2 && baseY >= N / 2 - 1 && baseY <= src.maxY - N / 2;
}

// The orders in which terms are added. They decide a result's last bit, and so are part of the contract.

constexpr auto sumInOrder = []<class T, int N>(const PerTap<T, N>& terms) {
  T sum = terms[0];
  for (int k = 1; k < N; ++k) sum += terms[k];
  return sum;
};

constexpr auto sumLastFirst = []<class T, int N>(const PerTap<T, N>& terms) {
  T sum = terms[N - 1];
  for (int k = 0; k < N - 1; ++k) sum += terms[k];
  return sum;
};

constexpr auto sumAdjacentPairs = []<class T, int N>(const PerTap<T, N>& terms) {
  T sum = terms[0] + terms[1];
  for (int k = 2; k < N; k += 2) sum += terms[k] + terms[k + 1];
  return sum;
};

constexpr auto sumAlternatePairs = []<class T>(const PerTap<T, 4>& terms) {
  return (terms[0] + terms[2]) + (terms[1] + terms[3]);
};

// For each channel: weighs and sums every row of the window, then weighs those sums and has `finish` make an element.
template <class Element, int N, class Real, class SumRow, class Finish>
void weighWindow(const TapWindow<Element, N>& window, const PerTap<Real, N>& xWeights, const PerTap<Real, N>& yWeights,
                 PixelView<Element> dst, SumRow sumRow, Finish finish) {
  for (int32_t channel = 0; channel < dst.shape.channels; ++channel) {
    PerTap<Real, N> rows;
    for (int r = 0; r < N; ++r) {
      PerTap<Real, N> taps;
      for (int k = 0; k < N; ++k) taps[k] = Real(window.tap(channel, k, r)) * xWeights[k];
      rows[r] = sumRow(taps) * yWeights[r];
    }
    dst.set(channel, finish(rows));
  }
}

// The sum in double precision. Integers round halves away from zero; a float too small to be normal becomes +0.
template <class Element, int N>
void weighInDouble(const TapWindow<Element, N>& window, const PerTap<double, N>& xWeights,
                   const PerTap<double, N>& yWeights, PixelView<Element> dst) {
  // Interleaved images start with the last row, except in the SSE2 build's Lanczos-3.
  const bool lastRowFirst = !dst.shape.planar && !(kSse2Rules && N == 6);
  weighWindow(window, xWeights, yWeights, dst, sumInOrder, [=](const PerTap<double, N>& rows) {
    const double sum = lastRowFirst ? sumLastFirst(rows) : sumInOrder(rows);
    const bool flush = std::is_same_v<Element, float> && __builtin_fabs(sum) < 0x1p-126;
    return halfAway<Element>(flush ? 0 : sum);
  });
}

// The later builds' 4 x 4 sum, in the precision of the weights; ties round to even. Its order is that of vector lanes:
// they hold a row's taps where these are adjacent in memory, and a pixel's channels otherwise.
template <class Element, class Real>
void weighInLanes(const TapWindow<Element, 4>& window, const PerTap<Real, 4>& xWeights, const PerTap<Real, 4>& yWeights,
                  PixelView<Element> dst) {
  const auto weigh = [&](auto sumRow, auto sumColumn) {
    weighWindow(window, xWeights, yWeights, dst, sumRow,
                [=](const PerTap<Real, 4>& rows) { return nearestEven<Element>(sumColumn(rows)); });
  };
  const bool adjacentTaps = dst.shape.stride == 1;
  if constexpr (std::is_same_v<Real, float>) {
    adjacentTaps ? weigh(sumAdjacentPairs, sumAlternatePairs) : weigh(sumAdjacentPairs, sumAdjacentPairs);
  } else {
    adjacentTaps ? weigh(sumAlternatePairs, sumAlternatePairs) : weigh(sumInOrder, sumInOrder);
  }
}

}  // namespace
}  // namespace vantrel
