// The workers of the 3 x 3 filters and their tables. Each row of results takes one loader call and one kernel call.
#include "primitives/filters/fixed/byte_gauss_3x3.h"
#include "primitives/filters/fixed/job.h"

namespace vantrel {
namespace {

// Makes the rows from `top` to the last. `workRow` is filled anew for each row and nothing is
// carried over, so a caller may start at any row, and a `top` equal to the height does nothing.
// The kernel's type is a parameter because the Laplace kernels have a type of their own.
template <class Kernel>
void filterRowsFrom(int32_t top, const FixedFilterJob& job, FixedFilterRowLoader* loader, Kernel* kernel,
                    void* workRow) {
  for (ptrdiff_t y = top; y < job.height; ++y) {
    // The window of row y starts one row up and one pixel to the left, and the loader gets the
    // step to reach its other rows. The margin of one pixel gives the kernel the columns beside
    // the first and the last pixel.
    loader(job.srcRow(y - 1, 1), workRow, job.rowElements(1), job.srcStep);
    runKernel(kernel, job, workRow, y);
  }
}

// The row loop reports nothing, so the status comes from withWorkBuffer alone. `workBytes` has to
// cover one work row, margin included, since that row is reused for the whole image.
template <class Kernel>
Status filter3x3(const FixedFilterJob& job, FixedFilterRowLoader* loader, Kernel* kernel, int64_t workBytes) {
  return withWorkBuffer(job, workBytes, [&](void* workRow) { filterRowsFrom(0, job, loader, kernel, workRow); });
}

}  // namespace

// Streaming stores are weakly ordered. Without the fence, another thread could see a later
// ordinary store, such as a "done" flag, before the pixels written ahead of it.
void IN_BUILD(FixedFilterFence)() { _mm_sfence(); }

// By type, the weights 1 1 1 and 1 2 1. The types with 16s results have only the former.
#define COLUMN_SUMS(type) IN_BUILD(FixedFilterColSum111_##type), IN_BUILD(FixedFilterColSum121_##type)
// Indexed by 2 * type, plus 1 for the weights 1 2 1. Entry 7 repeats its neighbour to keep the
// pairs in step, so that type 4 finds its signed loader at 2 * 4 = 8. The list ends there: types 3
// and 4 may only be used with an even index.
#define COLUMN_SUM_LOADERS                                                                \
  COLUMN_SUMS(8u), COLUMN_SUMS(16s), COLUMN_SUMS(32f), IN_BUILD(FixedFilterColSum111_8u), \
      IN_BUILD(FixedFilterColSum111_8u), IN_BUILD(FixedFilterColSum111_8s)

FixedFilterRowLoader* const IN_BUILD(gFixedFilterHorizLoaderTable)[] = {BY_TYPE(ColDiff)};
// Channel codes count from 1, hence the null entry in front. Each type has eight entries, four per
// flag: type 1, flag 1 and code 2 give 8 + 4 + 2 = 14, the second of the Sobel kernels for 16s.
FixedFilterRowKernel* const IN_BUILD(gFixedFilterHorizKernelTable)[] = {
    nullptr,
    BY_CHANNEL_CODE(PrewittHorizRow_8u),
    BY_CHANNEL_CODE(SobelHorizRow_8u),
    BY_CHANNEL_CODE(PrewittHorizRow_16s),
    BY_CHANNEL_CODE(SobelHorizRow_16s),
    BY_CHANNEL_CODE(PrewittHorizRow_32f),
    BY_CHANNEL_CODE(SobelHorizRow_32f),
};

Status IN_BUILD(FixedFilterHorizWorker)(WorkMemory& work, const void* src, int32_t srcStep, void* dst, int32_t dstStep,
                                        int32_t width, int32_t height, int32_t flag, int32_t type,
                                        int32_t channelCode) {
  const FixedFilterJob job = {work, src, srcStep, dst, dstStep, width, height, type, channelCode};
  // The flag doesn't affect the loader here: both filters take the same differences down the
  // columns, and their smoothing weights differ only in the kernel, across.
  return filter3x3(job, IN_BUILD(gFixedFilterHorizLoaderTable)[type],
                   IN_BUILD(gFixedFilterHorizKernelTable)[8 * type + 4 * flag + channelCode],
                   2 * job.workRowBytes(1, 32));
}

FixedFilterRowLoader* const IN_BUILD(gFixedFilterVertLoaderTable)[] = {COLUMN_SUM_LOADERS};
FixedFilterRowKernel* const IN_BUILD(gFixedFilterVertKernelTable)[] = {nullptr, BY_FORMAT(VertRow)};

Status IN_BUILD(FixedFilterVertWorker)(WorkMemory& work, const void* src, int32_t srcStep, void* dst, int32_t dstStep,
                                       int32_t width, int32_t height, int32_t flag, int32_t type, int32_t channelCode) {
  const FixedFilterJob job = {work, src, srcStep, dst, dstStep, width, height, type, channelCode};
  // The reverse of the horizontal worker: smoothing comes first, so the flag picks the loader's
  // weights, and both filters share one kernel per type and layout.
  return filter3x3(job, IN_BUILD(gFixedFilterVertLoaderTable)[2 * type + flag],
                   IN_BUILD(gFixedFilterVertKernelTable)[4 * type + channelCode], job.workRowBytes(1));
}

// The second SSSE3 build has the two edge workers only.
#if !BUILD_IS(Ssse3b)

FixedFilterRowLoader* const IN_BUILD(gFixedFilterLaplace3x3LoaderTable)[] = {COLUMN_SUM_LOADERS};
// Three types of four layouts fill entries 1 to 12. Type 3 has the same kernel for all four codes,
// 13 to 16, which puts type 4 with code 1 at 4 * 4 + 1 = 17, the last entry. Type 4 therefore
// takes no other code.
FixedFilterLaplaceRowKernel* const IN_BUILD(gFixedFilterLaplace3x3KernelTable)[] = {
    nullptr,
    BY_FORMAT(Laplace3x3Row),
    IN_BUILD(FixedFilterLaplace3x3Row_8u16s_C1),
    IN_BUILD(FixedFilterLaplace3x3Row_8u16s_C1),
    IN_BUILD(FixedFilterLaplace3x3Row_8u16s_C1),
    IN_BUILD(FixedFilterLaplace3x3Row_8u16s_C1),
    IN_BUILD(FixedFilterLaplace3x3Row_8s16s_C1),
};

Status IN_BUILD(FixedFilterLaplaceWorker3x3)(WorkMemory& work, const void* src, int32_t srcStep, void* dst,
                                             int32_t dstStep, int32_t width, int32_t height, int32_t type,
                                             int32_t channelCode) {
  const FixedFilterJob job = {work, src, srcStep, dst, dstStep, width, height, type, channelCode};
  return filter3x3(job, IN_BUILD(gFixedFilterLaplace3x3LoaderTable)[2 * type],
                   IN_BUILD(gFixedFilterLaplace3x3KernelTable)[4 * type + channelCode], job.workRowBytes(1));
}

FixedFilterRowLoader* const IN_BUILD(gFixedFilterGauss3x3LoaderTable)[] = {COLUMN_SUM_LOADERS};
FixedFilterRowKernel* const IN_BUILD(gFixedFilterGauss3x3KernelTable)[] = {nullptr, BY_FORMAT(Gauss3x3Row)};

Status IN_BUILD(FixedFilterGaussWorker3x3)(WorkMemory& work, const void* src, int32_t srcStep, void* dst,
                                           int32_t dstStep, int32_t width, int32_t height, int32_t type,
                                           int32_t channelCode) {
  const FixedFilterJob job = {work, src, srcStep, dst, dstStep, width, height, type, channelCode};
  // The odd entries hold the weights 1 2 1. Only types 0 to 2 have them, and the kernel table ends
  // with those types too.
  const auto loader = IN_BUILD(gFixedFilterGauss3x3LoaderTable)[2 * type + 1];
  const auto kernel = IN_BUILD(gFixedFilterGauss3x3KernelTable)[4 * type + channelCode];
  return withWorkBuffer(job, job.workRowBytes(1), [&](void* workRow) {
    // The byte path reports how many rows from the top it has finished, and the general path takes
    // over at that row. If it did 96 of 100 rows, rows 96 to 99 are left; if it did none, the loop
    // makes the whole image. This is why filter3x3, which starts at row 0, isn't used here.
    const int32_t rowsDone = gaussInBytes(job);
    filterRowsFrom(rowsDone, job, loader, kernel, workRow);
  });
}

FixedFilterRowLoader* const IN_BUILD(gFixedFilterLowpass3x3LoaderTable)[] = {COLUMN_SUM_LOADERS};
FixedFilterRowKernel* const IN_BUILD(gFixedFilterLowpass3x3KernelTable)[] = {nullptr, LOWPASS_BY_FORMAT(3x3)};
constexpr FixedFilterRowKernel* kLowpassC4Kernels[] = {BY_TYPE(Lowpass3x3Row, _C4)};

Status IN_BUILD(FixedFilterLowpassWorker3x3)(WorkMemory& work, const void* src, int32_t srcStep, void* dst,
                                             int32_t dstStep, int32_t width, int32_t height, int32_t type,
                                             int32_t channelCode) {
  const FixedFilterJob job = {work, src, srcStep, dst, dstStep, width, height, type, channelCode};
  const auto loader = IN_BUILD(gFixedFilterLowpass3x3LoaderTable)[2 * type];
  // C4 is tested first, so its kernel comes from the list by type and the big table isn't
  // consulted for it.
  const auto kernel = channelCode == FixedChannelsC4
                          ? kLowpassC4Kernels[type]
                          : IN_BUILD(gFixedFilterLowpass3x3KernelTable)[4 * type + channelCode];
  // The condition wraps the whole filter, not single rows, and holds for 16s only; other types run
  // the same code without it.
  return roundingToNearestIf(type == FixedType16s, [&] { return filter3x3(job, loader, kernel, job.workRowBytes(1)); });
}

#endif

}  // namespace vantrel
