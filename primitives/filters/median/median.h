// Median filters. Each colour byte becomes the exact middle value of its window; fourth bytes are never changed. They
// know no borders: the caller supplies readable pixels around the region, and a destination apart from the source.
//
// Start at median_filter.cpp, which picks the path. candidates.h has the idea behind the two fast ones,
// median_kernels.cpp for small windows and median_strips.cpp for large squares.
#pragma once

#include "primitives/core/build.h"
#include "primitives/core/memory.h"
#include "primitives/core/modes.h"
#include "primitives/core/pixels.h"
#include "primitives/core/rows.h"
#include "primitives/core/status.h"

namespace vantrel {

// Any window with odd sides; that of pixel (x, y) starts at (x - anchorX, y - anchorY). The shape decides the path:
//   5 x 5, 7 x 7, 9 x 9         MedianStrips_8u_AC4, or, if that declines, one of those below
//   1 x 1                       a copy
//   3 x 3, 5 x 5                MedianSmallSquare
//   3 x 1, 5 x 1, 1 x 3, 1 x 5  MedianHoriz, MedianVert
//   all others                  MedianHistogram_8u_AC4
PRIMITIVE_WITH_TWIN(FilterMedian,
                    Status(const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, int32_t width,
                           int32_t height, int32_t maskW, int32_t maskH, int32_t anchorX, int32_t anchorY));

// Centred windows, chosen by a MaskCode.
using MedianByCode = Status(const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, int32_t width,
                            int32_t height, int32_t maskCode);
PRIMITIVE(MedianHoriz, MedianByCode);       // 3 x 1, 5 x 1
PRIMITIVE(MedianVert, MedianByCode);        // 1 x 3, 1 x 5
PRIMITIVE(MedianFixedCross, MedianByCode);  // the middle row and the middle column of 3 x 3 or 5 x 5

// The vector median of a centred 3 x 3 or 5 x 5 window: the colour of the pixel with the smallest sum of city-block
// distances to all others, the first in reading order if several tie. It never mixes the channels of different pixels.
PRIMITIVE(MedianFixedSquare,
          Status(const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, ImageSize roi, int32_t maskCode));

// The paths behind them. `origin` is the top-left pixel of the first window.

// Squares of side 5, 7 or 9. False, with nothing written, for other sides, a width below 4, or when memory is short.
[[nodiscard]] bool MedianStrips_8u_AC4(WorkMemory& work, const uint8_t* origin, int32_t srcStep, uint8_t* dst,
                                       int32_t dstStep, int32_t width, int32_t height, int32_t side);

// Any window; `skipLast` leaves out the last byte of each pixel. One-column windows need memory and can fail.
Status MedianHistogram_8u_AC4(WorkMemory& work, const uint8_t* origin, int32_t srcStep, uint8_t* dst, int32_t dstStep,
                              int32_t width, int32_t height, int32_t maskW, int32_t maskH, int32_t pixelBytes,
                              int32_t skipLast);

using MedianCopy = Status(const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, int32_t width,
                          int32_t height);
PER_BUILD(MedianCopy, MedianCopy1x1);
RowCopy MedianCopyRow_8u_AC4_Ssse3;

// These check nothing: the code of the smaller window picks its kernel, any other code that of the larger one.
using MedianDriver = void(const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, int32_t width,
                          int32_t height, int32_t maskCode);
PER_BUILD(MedianDriver, MedianHorizDriver);
PER_BUILD(MedianDriver, MedianVertDriver);
PER_BUILD(MedianDriver, MedianCrossDriver);
PER_BUILD(MedianDriver, MedianSmallSquareSelect);
PER_BUILD(MedianByCode, MedianSmallSquare);

// The kernels of the centred windows, Median<window>_<type>_<layout>. They check nothing, need no alignment and read
// only their windows.
using MedianKernel = void(const void* src, int32_t srcStep, void* dst, int32_t dstStep, int32_t width, int32_t height);

// clang-format off
#define FOR_EACH_MEDIAN_KERNEL_OF_TYPE(X, type)                                 \
  FOR_EACH_INTERLEAVED_LAYOUT(X, Horiz3, type)                                  \
  FOR_EACH_INTERLEAVED_LAYOUT(X, Horiz5, type)                                  \
  FOR_EACH_INTERLEAVED_LAYOUT(X, Square3x3, type)                               \
  FOR_EACH_INTERLEAVED_LAYOUT(X, Square5x5, type)                               \
  X(Cross3x3, type, C1) X(Cross3x3, type, C3) X(Cross3x3, type, AC4)            \
  X(Cross5x5, type, C1) X(Cross5x5, type, C3) X(Cross5x5, type, AC4)            \
  X(Vert3, type, AC4) X(Vert5, type, AC4)
#define FOR_EACH_MEDIAN_KERNEL(X) FOR_EACH_MEDIAN_KERNEL_OF_TYPE(X, 8u) FOR_EACH_MEDIAN_KERNEL_OF_TYPE(X, 16s)

// A column is the same in every layout, so these count elements. Their SSE2 names carry no layout: MedianVert3_8u_Sse2.
#define FOR_EACH_MEDIAN_COLUMN_KERNEL(X) X(Vert3, 8u) X(Vert5, 8u) X(Vert3, 16s) X(Vert5, 16s)

// The SSE2 build offers these a second time, as Median<window>Mmx_<type>_<layout>_Sse2.
#define FOR_EACH_MEDIAN_MMX_KERNEL(X)                                           \
  X(Vert3, 8u, C1) X(Vert5, 8u, C1) X(Vert3, 16s, C1) X(Vert5, 16s, C1)         \
  X(Horiz3, 16s, C3) X(Cross5x5, 8u, C3) X(Cross5x5, 16s, C3)                   \
  X(Square3x3, 8u, C1) X(Square3x3, 8u, C3) X(Square3x3, 16s, C1) X(Square3x3, 16s, C3)
// clang-format on

#define DECLARE_KERNEL(window, type, layout) PER_BUILD(MedianKernel, Median##window##_##type##_##layout);
#define DECLARE_COLUMN_KERNEL(window, type)    \
  MedianKernel Median##window##_##type##_Sse2; \
  DECLARE_KERNEL(window, type, C1)
#define DECLARE_MMX_KERNEL(window, type, layout) MedianKernel Median##window##Mmx_##type##_##layout##_Sse2;
FOR_EACH_MEDIAN_KERNEL(DECLARE_KERNEL)
FOR_EACH_MEDIAN_COLUMN_KERNEL(DECLARE_COLUMN_KERNEL)
FOR_EACH_MEDIAN_MMX_KERNEL(DECLARE_MMX_KERNEL)
#undef DECLARE_KERNEL
#undef DECLARE_COLUMN_KERNEL
#undef DECLARE_MMX_KERNEL

// The kernels of the vector median. Pixels have four elements if `pixelCode` is 4, else three.
using MedianVectorKernel = void(const void* origin, int32_t srcStep, void* dst, int32_t dstStep, int32_t width,
                                int32_t height, int32_t pixelCode);
PER_BUILD(MedianVectorKernel, MedianFixedSquare3x3_8u);
PER_BUILD(MedianVectorKernel, MedianFixedSquare5x5_8u);
PER_BUILD(MedianVectorKernel, MedianFixedSquare3x3_16s);
PER_BUILD(MedianVectorKernel, MedianFixedSquare5x5_16s);

// Sorts three vectors of eight bytes, lane by lane. Each build has its own name for it.
using MedianSortOfThree = void(uint64_t& low, uint64_t& middle, uint64_t& high);
MedianSortOfThree MedianNetwork3_8u_Mmx, MedianSort3_8u_Ssse3, MedianNetwork3_8u_Sse41, MedianNetworkSort3_8u_Avx;
MedianSortOfThree MedianNetwork3_16s_Mmx, MedianSort3_16s_Ssse3, MedianNetwork3_16s_Sse41, MedianNetworkSort3_16s_Avx;

}  // namespace vantrel
