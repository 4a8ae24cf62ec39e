// The row functions of the fixed filters, in five builds. They check nothing, count in elements and touch only what
// they use. A work row starts at a multiple of 16 and holds 16-bit numbers for images of bytes, 32-bit ones for 16s,
// and floats for 32f. Integer results saturate; floats are stored as they come, and each sum has one fixed order.
#pragma once

#include "primitives/core/build.h"
#include "primitives/core/pixels.h"

// X(…, type) and X(…, type, layout) for the formats of the tables.
// clang-format off
#define FOR_EACH_FIXED_TYPE(X, ...) \
  X(__VA_ARGS__, 8u)                \
  X(__VA_ARGS__, 16s)               \
  X(__VA_ARGS__, 32f)
// clang-format on
#define FOR_EACH_FIXED_FORMAT(X, ...) FOR_EACH_FIXED_TYPE(FOR_EACH_INTERLEAVED_LAYOUT, X, __VA_ARGS__)

// Some functions go by another name in each build. Such a function is the list of its five names, which declares them
// all, and from which OWN_NAME takes that of the build being compiled.
#define FIXED_NAMES(sse2, ssse3, ssse3b, later)                                                                   \
  FixedFilter##sse2##_Sse2, FixedFilter##ssse3##_Ssse3, FixedFilter##ssse3b##_Ssse3b, FixedFilter##later##_Sse41, \
      FixedFilter##later##_Avx
#define FIXED_NAME(name) FIXED_NAMES(name, name, name, name)
#define OWN_NAME(...) IN_BUILD(NAME_IN)(__VA_ARGS__)
#define NAME_IN_Sse2(sse2, ssse3, ssse3b, sse41, avx) sse2
#define NAME_IN_Ssse3(sse2, ssse3, ssse3b, sse41, avx) ssse3
#define NAME_IN_Ssse3b(sse2, ssse3, ssse3b, sse41, avx) ssse3b
#define NAME_IN_Sse41(sse2, ssse3, ssse3b, sse41, avx) sse41
#define NAME_IN_Avx(sse2, ssse3, ssse3b, sse41, avx) avx

// For the lists above: they declare FixedFilter<stem>_<type>, or FixedFilter<stem>_<type>_<layout>, in all five builds.
#define DECLARE_ROW(Signature, stem, type) Signature FIXED_NAME(stem##_##type);
#define DECLARE_ROW_IN_LAYOUT(Signature, stem, type, layout) Signature FIXED_NAME(stem##_##type##_##layout);

namespace vantrel {

// 3 x 3. A loader combines the rows above, at and below the result into a work row that starts one pixel to the left.
// The sums of 16s images count every element as itself + 32768. Float loaders fill up their last group of four with 0.

using FixedFilterRowLoader = void(const void* srcTop, void* workRow, ptrdiff_t count, int32_t srcStep);
FOR_EACH_FIXED_TYPE(DECLARE_ROW, FixedFilterRowLoader, ColSum111)
FOR_EACH_FIXED_TYPE(DECLARE_ROW, FixedFilterRowLoader, ColSum121)
FOR_EACH_FIXED_TYPE(DECLARE_ROW, FixedFilterRowLoader, ColDiff)  // below minus above
FixedFilterRowLoader FIXED_NAME(ColSum111_8s);

// A kernel combines three neighbouring pixels of the work row. Some also take the source row of the result.

using FixedFilterRowKernel = void(const void* workRow, void* dstRow, ptrdiff_t count);
FOR_EACH_FIXED_FORMAT(DECLARE_ROW_IN_LAYOUT, FixedFilterRowKernel, VertRow)
FOR_EACH_FIXED_FORMAT(DECLARE_ROW_IN_LAYOUT, FixedFilterRowKernel, PrewittHorizRow)
FOR_EACH_FIXED_FORMAT(DECLARE_ROW_IN_LAYOUT, FixedFilterRowKernel, SobelHorizRow)
FOR_EACH_FIXED_FORMAT(DECLARE_ROW_IN_LAYOUT, FixedFilterRowKernel, Gauss3x3Row)

using FixedFilterLaplaceRowKernel = void(const void* centreRow, const void* workRow, void* dstRow, ptrdiff_t count);
FOR_EACH_FIXED_FORMAT(DECLARE_ROW_IN_LAYOUT, FixedFilterLaplaceRowKernel, Laplace3x3Row)
FixedFilterLaplaceRowKernel FIXED_NAME(Laplace3x3Row_8u16s_C1), FIXED_NAME(Laplace3x3Row_8s16s_C1);
// (16 x centre - neighbours) / 8, from the 1 1 1 sums. No table holds it.
FOR_EACH_FIXED_FORMAT(DECLARE_ROW_IN_LAYOUT, FixedFilterLaplaceRowKernel, Sharpen3x3Row)

// 5 x 5 high-pass and low-pass. The work row starts two pixels to the left and holds the sums of five rows; the slide
// drops the top one and takes in the sixth. Outside the SSE2 build 16s elements count as themselves + 32768.

using FixedFilterColSum5Function = void(const void* srcTop, void* sums, ptrdiff_t count, int32_t srcStep);
FOR_EACH_FIXED_TYPE(DECLARE_ROW, FixedFilterColSum5Function, ColSum5Init)
FOR_EACH_FIXED_TYPE(DECLARE_ROW, FixedFilterColSum5Function, ColSum5Slide)

using FixedFilterHipass5x5RowFunction = FixedFilterLaplaceRowKernel;
FOR_EACH_FIXED_FORMAT(DECLARE_ROW_IN_LAYOUT, FixedFilterHipass5x5RowFunction, Hipass5x5Row)

// The low-pass kernels of both sizes: LOWPASS_ROW(3x3, 8u, C1).
#define LOWPASS_ROW(size, type, layout) LOWPASS_ROW_##layout(Lowpass##size##Row_##type)
#define LOWPASS_ROW_C1(stem) FIXED_NAMES(stem##_C1, stem##_C1C4, stem##_C1, stem##_C1)
#define LOWPASS_ROW_C3(stem) FIXED_NAME(stem##_C3)
#define LOWPASS_ROW_C4(stem) FIXED_NAME(stem##_C4)
#define LOWPASS_ROW_AC4(stem) FIXED_NAME(stem##_AC4)

using FixedFilterLowpass5x5RowFunction = FixedFilterRowKernel;
#define DECLARE_LOWPASS_ROW(size, type, layout) FixedFilterRowKernel LOWPASS_ROW(size, type, layout);
FOR_EACH_FIXED_FORMAT(DECLARE_LOWPASS_ROW, 3x3)
FOR_EACH_FIXED_FORMAT(DECLARE_LOWPASS_ROW, 5x5)
#undef DECLARE_LOWPASS_ROW

// 5 x 5 Laplace and Gauss. Their masks have three distinct rows. A row function runs all three along one source row,
// which starts two pixels to the left; a kernel adds the tap rows that five source rows give to one result.

using FixedFilter5x5RowFunction = void(const void* srcRow, void* outerTaps, void* innerTaps, void* centreTaps,
                                       ptrdiff_t count);
using FixedFilter5x5Kernel = void(const void* row0, const void* row1, const void* row2, const void* row3,
                                  const void* row4, void* dstRow, ptrdiff_t count);

// The kernel for all layouts but AC4.
#define TAP_SUM_ROW(filter, type) \
  FIXED_NAMES(filter##5x5Row_##type##_C1, filter##5x5Row_##type, filter##5x5Row_##type, filter##5x5Row_##type##_C1)

#define DECLARE_TAP_ROWS(filter, type)                                                                        \
  FixedFilter5x5RowFunction FIXED_NAME(filter##5x5Load_##type##_C1), FIXED_NAME(filter##5x5Load_##type##_C3), \
      FIXED_NAME(filter##5x5Load_##type##_C4);                                                                \
  FixedFilter5x5Kernel TAP_SUM_ROW(filter, type), FIXED_NAME(filter##5x5Row_##type##_AC4);
FOR_EACH_FIXED_TYPE(DECLARE_TAP_ROWS, Laplace)
FOR_EACH_FIXED_TYPE(DECLARE_TAP_ROWS, Gauss)
#undef DECLARE_TAP_ROWS

#define LAPLACE_5X5_LOAD_8S \
  FIXED_NAMES(Laplace5x5Load_8s_C1, Laplace5x5Load_8s_C1, Laplace5x5Load_8s16s_C1, Laplace5x5Load_8s_C1)
#define LAPLACE_5X5_ROW_8U16S \
  FIXED_NAMES(Laplace5x5Row_8u16s_C1, Laplace5x5Row_16sDst_C1, Laplace5x5Row_8u16s_C1, Laplace5x5Row_8u16s_C1)
FixedFilter5x5RowFunction LAPLACE_5X5_LOAD_8S;
FixedFilter5x5Kernel LAPLACE_5X5_ROW_8U16S;

// Second names of the 32f C1 kernels.
FixedFilter5x5Kernel FixedFilterLaplace5x5Row_32f_Sse2, FixedFilterLaplace5x5Row_32f_Avx;
FixedFilter5x5Kernel FixedFilterGauss5x5Row_32f_Sse2, FixedFilterGauss5x5Row_32f_Avx;

}  // namespace vantrel
