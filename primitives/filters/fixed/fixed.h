// Beneath the fixed filters: workers that walk an image, and the tables in which they find their row functions (those
// of rows.h). They serve more types and layouts than the primitives, which always ask for 8u and AC4.
//
//   entries.cpp       the primitives; start here
//   workers_*.cpp     the workers and their tables, on job.h; difference.cpp is the worker of the Roberts filters
//   rows_*.cpp        the row functions, each one formula handed to passes.h
//   unlisted.h        what no primitive reaches: derivative_rows.cpp and images_16u.cpp
#pragma once

#include "primitives/core/memory.h"
#include "primitives/core/status.h"
#include "primitives/filters/fixed/rows.h"

namespace vantrel {

enum FixedFilterDataType : int32_t {
  FixedType8u = 0,
  FixedType16s = 1,
  FixedType32f = 2,
  // Bytes in, 16s out. Only for Laplace, and only in one channel.
  FixedType8u16s = 3,
  FixedType8s16s = 4,
};

enum FixedFilterChannelCode : int32_t { FixedChannelsC1 = 1, FixedChannelsC4, FixedChannelsC3, FixedChannelsAC4 };

// The workers check nothing, and fail only for want of memory. Those of two filters take a flag. For 8u AC4 the Gauss
// filters and the 5 x 5 Laplace get the same bytes without the tables: see byte_gauss_3x3.h and tiles_5x5.h.

using FixedFilterWorker = Status(WorkMemory& work, const void* src, int32_t srcStep, void* dst, int32_t dstStep,
                                 int32_t width, int32_t height, int32_t type, int32_t channelCode);
using FixedFilterPairWorker = Status(WorkMemory& work, const void* src, int32_t srcStep, void* dst, int32_t dstStep,
                                     int32_t width, int32_t height, int32_t flag, int32_t type, int32_t channelCode);
enum FixedFilterFlag : int32_t { FlagPrewitt = 0, FlagSobel = 1, FlagLaplace = 0, FlagGauss = 1 };

PER_BUILD(FixedFilterPairWorker, FixedFilterHorizWorker);  // this and the next also in the second SSSE3 build
PER_BUILD(FixedFilterPairWorker, FixedFilterVertWorker);
PER_BUILD(FixedFilterWorker, FixedFilterLaplaceWorker3x3);
PER_BUILD(FixedFilterWorker, FixedFilterGaussWorker3x3);
PER_BUILD(FixedFilterWorker, FixedFilterLowpassWorker3x3);
PER_BUILD(FixedFilterPairWorker, FixedFilterLaplaceGaussWorker5x5);
PER_BUILD(FixedFilterWorker, FixedFilterHipassWorker5x5);
PER_BUILD(FixedFilterWorker, FixedFilterLowpassWorker5x5);

// The store fence with which each of them ends.
using FixedFilterFenceFunction = void();
PER_BUILD(FixedFilterFenceFunction, FixedFilterFence);

// The tables, each with its index; ch is the channel code, so that an entry 0 is null.

template <class Function, int Size>
using FixedFilterTable = Function* const[Size];
#define DECLARE_TABLE(Function, size, name)            \
  using name##Type = FixedFilterTable<Function, size>; \
  extern PER_BUILD(name##Type, name)

DECLARE_TABLE(FixedFilterRowLoader, 3, gFixedFilterHorizLoaderTable);               // type
DECLARE_TABLE(FixedFilterRowKernel, 25, gFixedFilterHorizKernelTable);              // 8 type + 4 flag + ch
DECLARE_TABLE(FixedFilterRowLoader, 9, gFixedFilterVertLoaderTable);                // 2 type + flag
DECLARE_TABLE(FixedFilterRowKernel, 13, gFixedFilterVertKernelTable);               // 4 type + ch
DECLARE_TABLE(FixedFilterRowLoader, 9, gFixedFilterLaplace3x3LoaderTable);          // 2 type
DECLARE_TABLE(FixedFilterLaplaceRowKernel, 18, gFixedFilterLaplace3x3KernelTable);  // 4 type + ch
DECLARE_TABLE(FixedFilterRowLoader, 9, gFixedFilterGauss3x3LoaderTable);            // 2 type + 1
DECLARE_TABLE(FixedFilterRowKernel, 13, gFixedFilterGauss3x3KernelTable);           // 4 type + ch
DECLARE_TABLE(FixedFilterRowLoader, 9, gFixedFilterLowpass3x3LoaderTable);          // 2 type
DECLARE_TABLE(FixedFilterRowKernel, 13, gFixedFilterLowpass3x3KernelTable);         // 4 type + ch
DECLARE_TABLE(FixedFilter5x5RowFunction, 41, gFixedFilter5x5LoadTable);             // 8 type + 4 flag + ch
DECLARE_TABLE(FixedFilter5x5Kernel, 17, gFixedFilter5x5KernelTable);                // 4 type + 2 flag + ch / 4
#undef DECLARE_TABLE

template <class Kernel>
struct FixedFilterColSum5Tables {
  FixedFilterColSum5Function* init[3];  // type
  Kernel* kernels[12];                  // 4 type + ch - 1
  FixedFilterColSum5Function* slide[3];
};
extern const PER_BUILD(FixedFilterColSum5Tables<FixedFilterHipass5x5RowFunction>, gFixedFilterHipass5x5Tables);
extern const PER_BUILD(FixedFilterColSum5Tables<FixedFilterLowpass5x5RowFunction>, gFixedFilterLowpass5x5Tables);

// The difference of two 8u AC4 images, behind the Roberts filters: max(src2 - src1, 0) / 2^scale, rounded half to even
// and limited to 255. The destination may be one of the sources. Pointers and sizes are checked, steps are not.
using FixedFilterDiff = Status(const uint8_t* src1, int32_t src1Step, const uint8_t* src2, int32_t src2Step,
                               uint8_t* dst, int32_t dstStep, int32_t width, int32_t height, int32_t scale);
PER_BUILD(FixedFilterDiff, FixedFilterDiffWorker);

using FixedFilterDiffRow = void(const uint8_t* src1, const uint8_t* src2, uint8_t* dst, ptrdiff_t bytes);
using FixedFilterDiffShiftRow = void(const uint8_t* src1, const uint8_t* src2, uint8_t* dst, ptrdiff_t bytes,
                                     int32_t shift);
PER_BUILD(FixedFilterDiffRow, FixedFilterDiffRow_8u_AC4);                 // scale 0
PER_BUILD(FixedFilterDiffShiftRow, FixedFilterDiffRowShiftRight_8u_AC4);  // 1…8
PER_BUILD(FixedFilterDiffShiftRow, FixedFilterDiffRowShiftLeft_8u_AC4);   // -1…-7
PER_BUILD(FixedFilterDiffRow, FixedFilterDiffRowSaturate_8u_AC4);         // -8 and below

// 255 at the bytes that keep their value.
extern const uint8_t kFixedFilterDiffAlphaMask[48];

}  // namespace vantrel
