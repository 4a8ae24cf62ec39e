// Members of the fixed-filter family that no table holds and no primitive offers: the passes of signed derivative
// filters, and whole filters for 16u images. They keep the conventions of rows.h.
//
// Each derivative pass has other names in other builds, so a macro stands for it: SCHARR_3_DOWN(8u) is the list of its
// five names (see FIXED_NAMES). ACROSS_ and DOWN_ macros only add the endings that a build's names share.
#pragma once

#include "primitives/filters/fixed/rows.h"

namespace vantrel {

// Derivatives, in one channel. One pass down and one across apply the product of their weights. From bytes they give
// 16s results, which wrap; only the two plain differences across saturate.

// 3 x 3, first down. Outside the SSE2 build the two smoothing loaders count a signed byte as itself + 128.
#define SCHARR_3_DOWN(type) FIXED_NAMES(ColSumScharr_##type, ColScharr3_##type, ColSum3103_##type, ColScharr3_##type)
#define SECOND_3_DOWN(type) \
  FIXED_NAMES(ColSecondDiff_##type, ColSecondDeriv3_##type, ColSecondDiff_##type, ColSecondDeriv3_##type)

FixedFilterRowLoader SCHARR_3_DOWN(8u), SCHARR_3_DOWN(8s), SCHARR_3_DOWN(32f);  // 3 10 3
FixedFilterRowLoader SECOND_3_DOWN(8u), SECOND_3_DOWN(8s), SECOND_3_DOWN(32f);  // 1 -2 1
FixedFilterRowLoader FIXED_NAME(ColSum121_8s), FIXED_NAME(ColDiff_8s);
FixedFilterRowLoader FixedFilterColSum3_10_3_8u_Sse2;  // a second name of SCHARR_3_DOWN(8u)

// Then across.
#define ACROSS_3_16s(sse2, ssse3, ssse3b, later) \
  FIXED_NAMES(sse2##_16s_C1, ssse3##_16sDst_C1, ssse3b##_16s_C1, later##_8u16s_C1)
#define ACROSS_3_32f(sse2, ssse3, ssse3b, later) \
  FIXED_NAMES(sse2##_32f_C1, ssse3##_32f_C1, ssse3b##_32f_C1, later##_32f_C1)
#define FORWARD_3_ACROSS(type) ACROSS_3_##type(ScharrVertRow, DerivFwd3Row, RowDiff, RowDerivFwd3)
#define BACKWARD_3_ACROSS(type) ACROSS_3_##type(SobelVertRow, DerivBwd3Row, RowDiffNeg, RowDerivBwd3)
#define SCHARR_3_ACROSS(type) ACROSS_3_##type(ScharrHorizRow, Scharr3Row, RowSum3103, RowScharr3)
#define SECOND_3_ACROSS(type) ACROSS_3_##type(SobelVertSecondRow, SecondDeriv3Row, RowSecondDiff, RowSecondDeriv3)
#define SMOOTH_3_ACROSS_16S \
  FIXED_NAMES(SobelHorizRow_8u16s_C1, Smooth3Row_16sDst_C1, RowSum121_16s_C1, RowSmooth3_8u16s_C1)

FixedFilterRowKernel FORWARD_3_ACROSS(16s), FORWARD_3_ACROSS(32f);  // -1 0 1
FixedFilterRowKernel BACKWARD_3_ACROSS(16s);                        // 1 0 -1
FixedFilterRowKernel SCHARR_3_ACROSS(16s), SCHARR_3_ACROSS(32f);    // 3 10 3
FixedFilterRowKernel SECOND_3_ACROSS(16s), SECOND_3_ACROSS(32f);    // 1 -2 1
FixedFilterRowKernel SMOOTH_3_ACROSS_16S;                           // 1 2 1

// 5 x 5, first across, from two pixels to the left.
#define ACROSS_5(type, sse2, ssse3, ssse3b, later) \
  FIXED_NAMES(sse2##_##type##_C1, ssse3##_##type##_C1, ssse3b##_##type##_C1, later##_##type##_C1)
#define BACKWARD_5_ACROSS(type) ACROSS_5(type, Sobel5x5DerivLoad, DerivBwd5Load, Row5DiffNeg, RowDerivBwd5)
#define SMOOTH_5_ACROSS(type) ACROSS_5(type, Sobel5x5SmoothLoad, Smooth5Load, Row5Sum14641, RowSmooth5)
#define SECOND_5_ACROSS(type) ACROSS_5(type, Sobel5x5SecondLoad, SecondDeriv5Load, Row5SecondDiff, RowSecondDeriv5)

using FixedFilter5x5RowPass = void(const void* srcRow, void* dstRow, ptrdiff_t count);
FixedFilter5x5RowPass BACKWARD_5_ACROSS(8u), BACKWARD_5_ACROSS(8s), BACKWARD_5_ACROSS(32f);  // 1 2 0 -2 -1
FixedFilter5x5RowPass SMOOTH_5_ACROSS(8u), SMOOTH_5_ACROSS(8s), SMOOTH_5_ACROSS(32f);        // 1 4 6 4 1
FixedFilter5x5RowPass SECOND_5_ACROSS(8u), SECOND_5_ACROSS(8s), SECOND_5_ACROSS(32f);        // 1 0 -2 0 1

// Then down. A row of weight 0 is not read.
#define DOWN_5_16s(sse2, ssse3, ssse3b, later) \
  FIXED_NAMES(sse2##_16s_C1, ssse3##_16sDst_C1, ssse3b##_16s, later##_8u16s)
#define DOWN_5_32f(sse2, ssse3, ssse3b, later) FIXED_NAMES(sse2##_32f_C1, ssse3##_32f_C1, ssse3b##_32f, later##_32f)
#define FORWARD_5_DOWN(type) DOWN_5_##type(Sobel5x5DerivRow, DerivFwd5Row, Col5Diff, ColDerivFwd5)
#define SMOOTH_5_DOWN(type) DOWN_5_##type(Sobel5x5SmoothRow, Smooth5Row, Col5Sum14641, ColSmooth5)
#define SECOND_5_DOWN(type) DOWN_5_##type(Sobel5x5SecondRow, SecondDeriv5Row, Col5SecondDiff, ColSecondDeriv5)

FixedFilter5x5Kernel FORWARD_5_DOWN(16s), FORWARD_5_DOWN(32f);  // -1 -2 0 2 1
FixedFilter5x5Kernel SMOOTH_5_DOWN(16s), SMOOTH_5_DOWN(32f);    // 1 4 6 4 1
FixedFilter5x5Kernel SECOND_5_DOWN(16s), SECOND_5_DOWN(32f);    // 1 0 -2 0 1

// Gauss and low-pass for a whole 16u image with a border, without work memory. The low-pass has no C4 form.

using FixedFilterImageFunction = void(const uint16_t* src, int32_t srcStep, uint16_t* dst, int32_t dstStep,
                                      int32_t width, int32_t height);
#define FOR_EACH_LOWPASS_IMAGE_LAYOUT(X, ...) X(__VA_ARGS__, C1) X(__VA_ARGS__, C3) X(__VA_ARGS__, AC4)
FOR_EACH_INTERLEAVED_LAYOUT(DECLARE_ROW_IN_LAYOUT, FixedFilterImageFunction, Gauss3x3Image, 16u)
FOR_EACH_INTERLEAVED_LAYOUT(DECLARE_ROW_IN_LAYOUT, FixedFilterImageFunction, Gauss5x5Image, 16u)
FOR_EACH_LOWPASS_IMAGE_LAYOUT(DECLARE_ROW_IN_LAYOUT, FixedFilterImageFunction, Lowpass3x3Image, 16u)
FOR_EACH_LOWPASS_IMAGE_LAYOUT(DECLARE_ROW_IN_LAYOUT, FixedFilterImageFunction, Lowpass5x5Image, 16u)

}  // namespace vantrel
