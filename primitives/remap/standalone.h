// Remap kernels that no table holds, for callers that make their own points. Their names differ by build.
#pragma once

#include "primitives/remap/remap.h"

namespace vantrel {

// Nearest with ties to even. Without bounds, no point may round to a pixel past the source's last column or row.
// clang-format off
#define REMAP_POINTS_PARAMS \
  const void* src, int32_t srcStep, void* dstRow, const float* xRow, const float* yRow, int32_t width
// clang-format on
using RemapUnboundedNearestRow = void(REMAP_POINTS_PARAMS);
using RemapBoundedNearestRow = void(REMAP_POINTS_PARAMS, int32_t xMin, int32_t yMin, int32_t xMax, int32_t yMax);

// Bilinear for every point, reading nothing beyond (xMax, yMax). Up to a pixel past it, 8u repeats the edge; 16u and
// 32f continue its slope.
using RemapUnboundedLinearRow = void(REMAP_POINTS_PARAMS, int32_t xMax, int32_t yMax);

#define FOR_EACH_STANDALONE_FORMAT(X, ...)           \
  FOR_EACH_LAYOUT(X, __VA_ARGS__ __VA_OPT__(, ) 8u)  \
  FOR_EACH_LAYOUT(X, __VA_ARGS__ __VA_OPT__(, ) 16u) \
  FOR_EACH_LAYOUT(X, __VA_ARGS__ __VA_OPT__(, ) 32f)

// Two builds share each stem: RemapNearestRowUnbounded_8u_C1_Sse2 and _Avx.
#define DECLARE_ROWS(Signature, stem, build, twin, type, layout) \
  Signature stem##_##type##_##layout##_##build, stem##_##type##_##layout##_##twin;
FOR_EACH_STANDALONE_FORMAT(DECLARE_ROWS, RemapUnboundedNearestRow, RemapNearestRowUnbounded, Sse2, Avx)
FOR_EACH_STANDALONE_FORMAT(DECLARE_ROWS, RemapUnboundedNearestRow, RemapNearestRowUnchecked, Ssse3, Sse41)
FOR_EACH_STANDALONE_FORMAT(DECLARE_ROWS, RemapBoundedNearestRow, RemapNearestRowBounded, Sse2, Avx)
FOR_EACH_STANDALONE_FORMAT(DECLARE_ROWS, RemapBoundedNearestRow, RemapNearestRow, Ssse3, Sse41)
FOR_EACH_STANDALONE_FORMAT(DECLARE_ROWS, RemapUnboundedLinearRow, RemapLinearRowUnbounded, Sse2, Avx)
FOR_EACH_STANDALONE_FORMAT(DECLARE_ROWS, RemapUnboundedLinearRow, RemapLinearRowUnchecked, Ssse3, Sse41)
#undef DECLARE_ROWS

// One cubic pixel with the table weights of the 8u row kernels. The point lies x and y, 0 to 3, behind tap 0.
RemapPixelKernel<uint8_t, double> RemapCubicPixelTable_8u_Sse2, RemapCubicPixelFixed_8u_Ssse3,
    RemapCubicQ14Pixel_8u_Sse41, RemapCubicTablePixel_8u_Avx;
RemapPlanarPixelKernel<uint8_t, double> RemapCubicPixelTablePlanar_8u_Sse2, RemapCubicPixelFixedPlanar_8u_Ssse3,
    RemapCubicQ14PixelPlanar_8u_Sse41, RemapCubicTablePixelPlanar_8u_Avx;

// The points of one row of a perspective mapping: `width` values xNumer / denom, then `width` values yNumer / denom,
// where each of the three grows by its step per pixel. Two pixels share a division, so a denominator of 0 also makes
// its partner NaN.
using RemapProjectiveRow = void(float* coordRows, int32_t width, double denom0, double denomStep, double xNumer0,
                                double xNumerStep, double yNumer0, double yNumerStep);
RemapProjectiveRow RemapProjectiveMapRow_32f_Sse2, RemapProjectiveCoordRows_Ssse3, RemapProjectiveRowCoords_Sse41,
    RemapProjectiveRowCoords_Avx;

}  // namespace vantrel
