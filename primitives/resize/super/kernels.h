// The supersampling kernels. Each makes a destination row in one row of 32-bit sums: it adds up the source rows that
// the row covers, repeats the edge sums for columns outside the image, and adds up the columns of each footprint.
//
// Only C3 functions read a pixel stride. At a stride of 4 they touch no fourth element, in the images or in the sums.
#pragma once

#include "primitives/core/build.h"
#include "primitives/core/pixels.h"

namespace vantrel {

// A share of a source pixel up to this counts as none, and a ratio this little above a whole number as whole.
constexpr double kSuperTolerance = 1e-7;

// One image or plane as a kernel sees it. Steps are in bytes; nothing but the buffer needs alignment.
struct ResizeSuperJob {
  const void* src;  // the first covered pixel inside the image
  void* dst;        // the first pixel to write
  int32_t srcStep, dstStep;
  int32_t srcCount, srcRows;  // the columns and rows to read from there
  int32_t dstWidth, dstHeight;
  int32_t topCount, bottomCount, leftCount, rightCount;  // covered rows and columns outside the image
  double xStartCover, yStartCover;                       // the share of the first column and row; 0 for all of it
  double xInvFactor, yInvFactor;
  double pixelArea;     // turns a footprint's sum into its mean
  int32_t pixelStride;  // 1 for C1, 4 for C4, 3 or 4 for C3
  void* buffer;         // (leftCount + srcCount + rightCount) x pixelStride sums
};

// General kernels take any ratio and sum in floats. Integer kernels take whole ratios that start on a pixel's edge, and
// sum integers exactly.
using ResizeSuperKernel = void(const ResizeSuperJob& job);

// Stores the sum of each channel over `rows` rows: uint32_t for 8u and 16u, int32_t for 16s, float for 32f.
using ResizeSuperSumRows = void(const void* src, int32_t srcStep, int32_t width, int32_t rows, void* sums,
                                int32_t pixelStride);

#define FOR_EACH_SUPER_LAYOUT(X, type) X(type, C1) X(type, C3) X(type, C4)
#define FOR_EACH_SUPER_FORMAT(X) \
  FOR_EACH_SUPER_LAYOUT(X, 8u) FOR_EACH_SUPER_LAYOUT(X, 16u) FOR_EACH_SUPER_LAYOUT(X, 16s) FOR_EACH_SUPER_LAYOUT(X, 32f)

#define DECLARE(type, layout)                                         \
  PER_BUILD(ResizeSuperKernel, ResizeSuperGeneral_##type##_##layout); \
  PER_BUILD(ResizeSuperKernel, ResizeSuperInteger_##type##_##layout); \
  PER_BUILD(ResizeSuperSumRows, ResizeSuperSumRows_##type##_##layout);
FOR_EACH_SUPER_FORMAT(DECLARE)
#undef DECLARE

// Widens a row of `width` pixels of sums in place, by `left` copies of the first and `right` copies of the last.
using ResizeSuperExtendRow = void(void* row, int32_t width, int32_t left, int32_t right, int32_t pixelStride);
PER_BUILD(ResizeSuperExtendRow, ResizeSuperExtendRow_C1);
PER_BUILD(ResizeSuperExtendRow, ResizeSuperExtendRow_C3);
PER_BUILD(ResizeSuperExtendRow, ResizeSuperExtendRow_C4);
PER_BUILD(ResizeSuperExtendRow, ResizeSuperShiftLine_16s_C4);  // the same, for the 16s integer kernel

// Block kernels serve one channel of floats when both ratios are 2, 4, 8 or 16 and nothing lies outside the image. They
// write srcCount / x ratio pixels a row. Square ones divide by their size; oblong ones use pixelArea and the buffer.
using ResizeSuperBlockKernel = void(const float* src, float* dst, int32_t srcStep, int32_t dstStep, int32_t srcCount,
                                    int32_t dstHeight, double pixelArea, float* buffer);

// The blocks as (width, height), in the order of the table below.
// clang-format off
#define FOR_EACH_SUPER_BLOCK(Square, Oblong)               \
  Square(2, 2)  Oblong(2, 4)  Oblong(2, 8)  Oblong(2, 16)  \
  Oblong(4, 2)  Square(4, 4)  Oblong(4, 8)  Oblong(4, 16)  \
  Oblong(8, 2)  Oblong(8, 4)  Square(8, 8)  Oblong(8, 16)  \
  Oblong(16, 2) Oblong(16, 4) Oblong(16, 8) Square(16, 16)
// clang-format on

#define DECLARE(width, height) PER_BUILD(ResizeSuperBlockKernel, ResizeSuperBlock##width##x##height##_32f_C1);
FOR_EACH_SUPER_BLOCK(DECLARE, DECLARE)
#undef DECLARE

// The kernel for a pair of ratios is in slot 4 x index[x ratio] + index[y ratio]. A ratio without one has index -1.
constexpr int32_t kSuperLargestBlock = 16;
using ResizeSuperRatioIndex = const int32_t[kSuperLargestBlock + 1];
using ResizeSuperBlockTable = ResizeSuperBlockKernel* const[16];
extern PER_BUILD(ResizeSuperRatioIndex, gResizeSuperRatioIndex);
extern PER_BUILD(ResizeSuperBlockTable, gResizeSuperBlockTable);

}  // namespace vantrel
