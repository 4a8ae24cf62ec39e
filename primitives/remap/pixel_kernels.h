// The four call shapes of a pixel kernel, each turned into `weigh(window, x, y, dst)` for a window of N x N taps.
#pragma once

#include "primitives/remap/window.h"

namespace vantrel {
namespace {

// Lets one weighing routine serve interleaved and planar pixels, with taps that are neighbours or
// taps that are placed one by one. A generated kernel describes its pixels with a PixelShape,
// wraps the source pointers in a view that starts at the top left tap, and has directWindow or
// clampedWindow add the tap offsets. It then hands the window, the unchanged x and y and a
// one-pixel destination view to `weigh`. Nothing is checked or limited on the way, so the caller
// must see to it that all N x N taps can be read.
template <class Element, int N>
TapWindow<Element, N> directWindow(PixelView<const Element> firstTap) {
  TapWindow<Element, N> window = {firstTap, {}, {}};
  // Offsets count pixels across and rows down from the first tap: 0, 1, 2, 3 on both axes for N =
  // 4.
  for (int k = 0; k < N; ++k) window.columns[k] = window.rows[k] = k;
  return window;
}

// Taps may coincide: a distance of 0 reads the same column or row again, which is how an edge
// pixel is repeated.
template <class Element, int N>
TapWindow<Element, N> clampedWindow(PixelView<const Element> firstTap, const int32_t* tapColumns,
                                    const int32_t* tapRows) {
  TapWindow<Element, N> window = {firstTap, {}, {}};
  // Entry 0 of either array is never read. The first tap is the origin, and its offsets stay at
  // the zeros set above.
  for (int k = 1; k < N; ++k) {
    window.columns[k] = tapColumns[k];
    // Row distances are summed, unlike column distances. For rows 0, 0, 1, 2 at the top edge,
    // `tapRows` holds 0, 1, 1 from entry 1 on, while `tapColumns` for the same columns holds 0, 1,
    // 2.
    window.rows[k] = window.rows[k - 1] + tapRows[k];
  }
  return window;
}

// `column` counts pixels, whereas the source's offset counts bytes. The step can be 0 because only
// one row is ever addressed.
template <class Element>
PixelView<Element> planarPixel(Element* const* rows, int32_t column, PixelShape shape) {
  return PixelView<Element>{rows, 0, shape}.at(column);
}

}  // namespace
}  // namespace vantrel

// The interleaved and the planar kernel for taps that are neighbours in the source.
#define DEFINE_DIRECT_PIXEL_KERNELS(name, planarName, weigh, N, Element, Position)                                \
  void name(const Element* srcTap, int32_t srcStep, int32_t pixelStride, Element* dstPixel, int32_t channels,     \
            Position x, Position y) {                                                                             \
    const PixelShape shape = {pixelStride, channels, false};                                                      \
    weigh(directWindow<Element, N>({srcTap, srcStep, shape}), x, y, {dstPixel, 0, shape});                        \
  }                                                                                                               \
  void planarName(const Element* const* srcPlanes, int32_t srcStep, ptrdiff_t srcOffset, Element* const* dstRows, \
                  int32_t column, int32_t planes, Position x, Position y) {                                       \
    const PixelShape shape = {1, planes, true};                                                                   \
    weigh(directWindow<Element, N>({srcPlanes, srcStep, shape, srcOffset}), x, y,                                 \
          planarPixel(dstRows, column, shape));                                                                   \
  }

// The same for taps that two arrays place.
#define DEFINE_CLAMPED_PIXEL_KERNELS(name, planarName, weigh, N, Element, Position)                               \
  void name(const Element* srcTap, int32_t srcStep, int32_t pixelStride, Element* dstPixel, int32_t channels,     \
            Position x, Position y, const int32_t* tapColumns, const int32_t* tapRows) {                          \
    const PixelShape shape = {pixelStride, channels, false};                                                      \
    weigh(clampedWindow<Element, N>({srcTap, srcStep, shape}, tapColumns, tapRows), x, y, {dstPixel, 0, shape});  \
  }                                                                                                               \
  void planarName(const Element* const* srcPlanes, int32_t srcStep, ptrdiff_t srcOffset, Element* const* dstRows, \
                  int32_t column, int32_t planes, Position x, Position y, const int32_t* tapColumns,              \
                  const int32_t* tapRows) {                                                                       \
    const PixelShape shape = {1, planes, true};                                                                   \
    weigh(clampedWindow<Element, N>({srcPlanes, srcStep, shape, srcOffset}, tapColumns, tapRows), x, y,           \
          planarPixel(dstRows, column, shape));                                                                   \
  }

// One of the two pairs for an element type: DEFINE_PIXEL_KERNELS(DIRECT, RemapCubicPixel, weigh, 4, 8u) defines
// RemapCubicPixel_8u and RemapCubicPixelPlanar_8u.
#define DEFINE_PIXEL_KERNELS(form, stem, weigh, N, type)                                                          \
  DEFINE_##form##_PIXEL_KERNELS(IN_BUILD(stem##_##type), IN_BUILD(stem##Planar_##type), weigh, N, Element_##type, \
                                RemapCoordinate<Element_##type>)
