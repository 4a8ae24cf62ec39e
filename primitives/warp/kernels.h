// The warp's row kernels, one per format and mode: WarpNearest_8u_C1 to WarpCatmullRom_64f_P4.
#pragma once

#include "primitives/warp/formats.h"
#include "primitives/warp/polygon.h"

namespace vantrel {

// Computes the pixels of the spans of rows firstRow to lastRow, each from the source around the point that `inverse`
// maps it to. `dst` is column 0 of row firstRow; xMax and yMax are the source's last column and row, and nothing
// beyond them is read. Linear needs a source of 2 x 2 pixels; cubic one of 4 x 4 and, unless it is 64f, a scratch of
// two floats per pixel of the longest span.
// clang-format off
#define WARP_KERNEL_PARAMS                                                                         \
  const void* src, void* dst, int32_t srcStep, int32_t dstStep, int32_t firstRow, int32_t lastRow, \
  const WarpRowSpan* spans, const AffineCoeffs* inverse, int32_t xMax, int32_t yMax, float* scratch
// clang-format on
using WarpRowKernel = void(WARP_KERNEL_PARAMS);

constexpr int kWarpModeCount = 4;
#define FOR_EACH_WARP_MODE(X, ...) \
  X(Nearest, __VA_ARGS__) X(Linear, __VA_ARGS__) X(Cubic, __VA_ARGS__) X(CatmullRom, __VA_ARGS__)

#define DECLARE_KERNEL(mode, type, layout) PER_BUILD(WarpRowKernel, Warp##mode##_##type##_##layout);
FOR_EACH_WARP_FORMAT(FOR_EACH_WARP_MODE, DECLARE_KERNEL)
#undef DECLARE_KERNEL

// Per format its four modes, at mode / 2.
template <int Types>
using WarpKernelTable = WarpRowKernel* const[Types * kWarpLayoutCount * kWarpModeCount];
extern PER_BUILD(WarpKernelTable<3>, gWarpKernelTable);  // 8u, 32f, 16u
extern PER_BUILD(WarpKernelTable<1>, gWarpKernelTable64f);

}  // namespace vantrel
