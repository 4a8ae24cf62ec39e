// Remapping: each destination pixel takes the source's value at the point that two coordinate maps name. Points are
// absolute source coordinates with pixel centres on whole numbers; steps are in bytes.
//
//   RemapImage      checks its arguments and picks a kernel from one of two tables, plain and edge-smoothing
//   kernels         one per table, mode and format; each loops over a row kernel (remap.cpp)
//   row kernels     one file per mode, which ends with the choice of arithmetic by type and build
//   pixel kernels   one pixel from a window that the caller has found
//   samplers        the arithmetic, in the headers named after the modes; the affine warp shares it
//
// There are two sets of rules: that of the SSE2 build, and that of the three later builds, which agree to the bit.
// Where the SSE2 build computes in double precision, the later ones mostly keep that of the map and round ties to even.
//
// Start at remap.cpp, then window.h and walk.h. The effects spend their time in linear_ac4.h.
#pragma once

#include <type_traits>

#include "primitives/core/build.h"
#include "primitives/core/modes.h"
#include "primitives/core/pixels.h"
#include "primitives/core/status.h"

namespace vantrel {

// Four-byte pixels, of which the fourth byte is never written. A pixel whose point lies outside `srcRoi` keeps its
// value; with InterpolationFlagSmoothEdge the region fades into the destination over one pixel. The modes are nearest,
// linear, cubic, Catmull-Rom and Lanczos-3; a source too small for a mode's window gets a simpler one.
PRIMITIVE(RemapImage, Status(const uint8_t* src, ImageSize srcSize, int32_t srcStep, ImageRect srcRoi,
                             const float* xMap, int32_t xMapStep, const float* yMap, int32_t yMapStep, uint8_t* dst,
                             int32_t dstStep, ImageSize dstSize, int32_t interpolation));

// What the maps of an image hold.
template <class Element>
using RemapCoordinate = std::conditional_t<std::is_same_v<Element, double>, double, float>;

// Kernels and row kernels. They check nothing. Planar images are passed as arrays of plane pointers. xMin to yMax are
// the inclusive bounds of the points to be sampled, and lie inside the source, whose last pixel is (srcMaxX, srcMaxY).
// Only the cubic row kernels also take bounds beyond it. Linear needs a source of 2 x 2 pixels, cubic one of 4 x 4.

// clang-format off
#define REMAP_KERNEL_PARAMS                                                                                           \
  const void* src, int32_t srcStep, void* dst, int32_t dstStep, const void* xMap, int32_t xMapStep, const void* yMap, \
  int32_t yMapStep, int32_t dstWidth, int32_t dstHeight, int32_t xMin, int32_t yMin, int32_t xMax, int32_t yMax,      \
  int32_t srcMaxX, int32_t srcMaxY
// clang-format on
using RemapKernel = void(REMAP_KERNEL_PARAMS);

// clang-format off
#define REMAP_ROW_PARAMS                                                                                           \
  const void* src, int32_t srcStep, void* dstRow, const void* xRow, const void* yRow, int32_t width, int32_t xMin, \
  int32_t yMin, int32_t xMax, int32_t yMax, int32_t srcMaxX, int32_t srcMaxY
// clang-format on
using RemapRowKernel = void(REMAP_ROW_PARAMS);

// The names of the kernels and their row kernels; each is followed by a format, as in RemapLinearRow_8u_AC4_Sse2.
// clang-format off
#define FOR_EACH_REMAP_KERNEL(X)                                      \
  FOR_EACH_FORMAT(X, RemapNearest, RemapNearestHalfUpRow)             \
  FOR_EACH_FORMAT(X, RemapLinear, RemapLinearRow)                     \
  FOR_EACH_FORMAT(X, RemapCubic, RemapCubicRow)                       \
  FOR_EACH_FORMAT(X, RemapCatmullRom, RemapCatmullRomRow)             \
  FOR_EACH_FORMAT(X, RemapLanczos3, RemapLanczos3Row)                 \
  FOR_EACH_FORMAT(X, RemapSmoothNearest, RemapSmoothNearestRow)       \
  FOR_EACH_FORMAT(X, RemapSmoothLinear, RemapSmoothLinearRow)         \
  FOR_EACH_FORMAT(X, RemapSmoothCubic, RemapSmoothCubicRow)           \
  FOR_EACH_FORMAT(X, RemapSmoothCatmullRom, RemapSmoothCatmullRomRow) \
  FOR_EACH_FORMAT(X, RemapSmoothLanczos3, RemapSmoothLanczos3Row)
// clang-format on

#define DECLARE_KERNEL(kernel, rowKernel, type, layout) \
  PER_BUILD(RemapKernel, kernel##_##type##_##layout);   \
  PER_BUILD(RemapRowKernel, rowKernel##_##type##_##layout);
FOR_EACH_REMAP_KERNEL(DECLARE_KERNEL)
#undef DECLARE_KERNEL

// Cubic row kernels that are told their layout.
using RemapInterleavedRowKernel = void(REMAP_ROW_PARAMS, int32_t pixelStride, int32_t channels);
using RemapPlanarRowKernel = void(REMAP_ROW_PARAMS, int32_t planes);
PER_BUILD(RemapInterleavedRowKernel, RemapCubicRowInterleaved_16u);
PER_BUILD(RemapInterleavedRowKernel, RemapCubicRowInterleaved_32f);
PER_BUILD(RemapPlanarRowKernel, RemapCubicRowPlanar_16u);
PER_BUILD(RemapPlanarRowKernel, RemapCubicRowPlanar_32f);

// The tables

// clang-format off
enum RemapFormatRow : int32_t {
  Remap_8u_C1, Remap_8u_C3, Remap_8u_AC4, Remap_8u_P3,
  Remap_32f_C1, Remap_32f_C3, Remap_32f_AC4, Remap_32f_P3,
  Remap_8u_C4, Remap_8u_P4, Remap_32f_C4, Remap_32f_P4,
  Remap_16u_C1, Remap_16u_C3, Remap_16u_AC4, Remap_16u_P3, Remap_16u_C4, Remap_16u_P4,
  Remap_64f_C1, Remap_64f_C3, Remap_64f_AC4, Remap_64f_P3, Remap_64f_C4, Remap_64f_P4,
  Remap_16s_C1, Remap_16s_C3, Remap_16s_AC4, Remap_16s_P3, Remap_16s_C4, Remap_16s_P4,
  kRemapFormatRows
};
// clang-format on

enum RemapModeColumn : int32_t {
  RemapColumnNearest,
  RemapColumnLinear,
  RemapColumnCubic,
  RemapColumnCatmullRom,
  RemapColumnLanczos3,
  kRemapModeColumns
};

using RemapKernelTable = RemapKernel* const[kRemapFormatRows][kRemapModeColumns];
extern PER_BUILD(RemapKernelTable, gRemapKernelTable);
extern PER_BUILD(RemapKernelTable, gRemapSmoothKernelTable);

// The weights of cubic (Lagrange) interpolation through four taps.
struct alignas(16) RemapCubicWeightTable {
  static constexpr int kLastPosition = 3 * 512;

  // The weights of taps 0 and 1, in 16384ths, for a point i / 512 behind tap 0. Taps 3 and 2 mirror them.
  int16_t pairs[kLastPosition + 4][2];
  float positionScale[4];  // 512
  float one[4];
  // [power][3 - tap]: the weights as polynomials in the distance behind tap 1.
  float coefficients[4][4];
};
extern PER_BUILD(const RemapCubicWeightTable, kRemapCubicWeightTable);

// The later builds look their Lanczos-3 weights up in the core's table.
extern const float (&kRemapLanczos3WeightTable_Ssse3)[304], (&kRemapLanczos3WeightTable_Sse41)[304],
    (&kRemapLanczos3Table_Avx)[304];

// Pixel kernels. `srcTap`, or `srcOffset` bytes into every plane, is the window's top left tap. x and y place the
// point: for cubic and Catmull-Rom it lies that far behind tap 1; for Lanczos-3, tap 0 lies that far behind it.

template <class Element, class Position = RemapCoordinate<Element>>
using RemapPixelKernel = void(const Element* srcTap, int32_t srcStep, int32_t pixelStride, Element* dstPixel,
                              int32_t channels, Position x, Position y);
template <class Element, class Position = RemapCoordinate<Element>>
using RemapPlanarPixelKernel = void(const Element* const* srcPlanes, int32_t srcStep, ptrdiff_t srcOffset,
                                    Element* const* dstRows, int32_t column, int32_t planes, Position x, Position y);

// The clamped forms serve windows that repeat taps at the source's edge. From entry 1 on, `tapColumns` holds each
// tap's distance from tap 0, and `tapRows` each tap row's distance from the one before.
template <class Element, class Position = RemapCoordinate<Element>>
using RemapClampedPixelKernel = void(const Element* srcTap, int32_t srcStep, int32_t pixelStride, Element* dstPixel,
                                     int32_t channels, Position x, Position y, const int32_t* tapColumns,
                                     const int32_t* tapRows);
template <class Element, class Position = RemapCoordinate<Element>>
using RemapClampedPlanarPixelKernel = void(const Element* const* srcPlanes, int32_t srcStep, ptrdiff_t srcOffset,
                                           Element* const* dstRows, int32_t column, int32_t planes, Position x,
                                           Position y, const int32_t* tapColumns, const int32_t* tapRows);

#define DECLARE_DIRECT(stem, type)                            \
  PER_BUILD(RemapPixelKernel<Element_##type>, stem##_##type); \
  PER_BUILD(RemapPlanarPixelKernel<Element_##type>, stem##Planar_##type);
#define DECLARE_CLAMPED(stem, type)                                         \
  PER_BUILD(RemapClampedPixelKernel<Element_##type>, stem##Clamped_##type); \
  PER_BUILD(RemapClampedPlanarPixelKernel<Element_##type>, stem##ClampedPlanar_##type);
FOR_EACH_TYPE(DECLARE_DIRECT, RemapCubicPixel)
FOR_EACH_TYPE(DECLARE_DIRECT, RemapCatmullRomPixel)
FOR_EACH_TYPE(DECLARE_CLAMPED, RemapCatmullRomPixel)
FOR_EACH_TYPE(DECLARE_DIRECT, RemapLanczos3Pixel)
FOR_EACH_TYPE(DECLARE_CLAMPED, RemapLanczos3Pixel)
#undef DECLARE_DIRECT
#undef DECLARE_CLAMPED

// The four or six taps around a coordinate, each limited to 0 … size - 1.
using RemapClampIndices = void(double coord, int32_t size, int32_t* taps);
PER_BUILD(RemapClampIndices, RemapClampIndices4);
PER_BUILD(RemapClampIndices, RemapClampIndices6);

}  // namespace vantrel
