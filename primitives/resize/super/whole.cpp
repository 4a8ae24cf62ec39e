// Supersampling by whole ratios: every footprint is a block of whole source pixels.
#include "primitives/resize/super/sums.h"

namespace vantrel {
namespace {

constexpr SumOrder kPixelOrder = orderByBuild({2, 2}, {2, 2}, {4, 8}, {8, 16});
// The lanes of a single channel begin at a whole vector of the row of sums.
constexpr SumOrder kPlaneOrder = {.lanes = 8,
                                  .group = 8,
                                  .fold = kRules == Rules::Sse2 ? Fold::Halves : Fold::Neighbours,
                                  .alignment = kRules == Rules::Avx ? 8 : 4};

// The sum of the positions begin to end - 1. Integers are added in 64 bits, where no block overflows.
template <int Channels, class Sum>
auto sumOfBlock(const Sum* sums, ptrdiff_t stride, ptrdiff_t begin, ptrdiff_t end) {
  if constexpr (std::is_integral_v<Sum>) {
    return addPixels<kInTurn>(PixelSum<int64_t, Channels>{}, sums, stride, begin, end);
  } else {
    constexpr SumOrder kOrder = Channels == 1 ? kPlaneOrder : kPixelOrder;
    return addPixels<kOrder>(PixelSum<float, Channels>{}, sums, stride, begin, end);
  }
}

// Only rows that all lie in the image can go to `sumRows`.
template <class Element, int Channels>
void sumCoveredRows(const ResizeSuperJob& job, int32_t first, int32_t rows, ResizeSuperSumRows* sumRows) {
  if (first >= job.topCount && first + rows <= job.topCount + job.srcRows) {
    return sumRows(coveredRow<Element>(job, first), job.srcStep, job.srcCount, rows, job.buffer, job.pixelStride);
  }
  auto* sums = static_cast<ColumnSum<Element>*>(job.buffer);
  clearSums<Channels>(sums, job.srcCount, job.pixelStride);
  for (int32_t y = first; y < first + rows; ++y) {
    addRow<Channels>(coveredRow<Element>(job, y), sums, job.srcCount, job.pixelStride);
  }
}

// Null unless a block kernel can take the job.
ResizeSuperBlockKernel* blockKernelFor(const ResizeSuperJob& job, int32_t xRatio, int32_t yRatio) {
  if (job.topCount || job.bottomCount || job.leftCount || job.rightCount) return nullptr;
  if (xRatio > kSuperLargestBlock || yRatio > kSuperLargestBlock) return nullptr;
  const int32_t xIndex = IN_BUILD(gResizeSuperRatioIndex)[xRatio], yIndex = IN_BUILD(gResizeSuperRatioIndex)[yRatio];
  return xIndex < 0 || yIndex < 0 ? nullptr : IN_BUILD(gResizeSuperBlockTable)[4 * xIndex + yIndex];
}

template <class Element, int Channels>
void averageBlocks(const ResizeSuperJob job, ResizeSuperSumRows* sumRows, ResizeSuperExtendRow* extendRow) {
  const int32_t xRatio = truncateToInt(job.xInvFactor), yRatio = truncateToInt(job.yInvFactor);
  if constexpr (std::is_same_v<Element, float> && Channels == 1) {
    if (ResizeSuperBlockKernel* kernel = blockKernelFor(job, xRatio, yRatio)) {
      // Not srcCount: a ratio a little above a whole number can make that a block too many.
      return kernel(static_cast<const float*>(job.src), static_cast<float*>(job.dst), job.srcStep, job.dstStep,
                    xRatio * job.dstWidth, job.dstHeight, job.pixelArea, static_cast<float*>(job.buffer));
    }
  }
  if constexpr (std::is_same_v<Element, int16_t> && Channels == 4) extendRow = IN_BUILD(ResizeSuperShiftLine_16s_C4);

  const ptrdiff_t stride = strideOf<Channels>(job.pixelStride);
  const auto* sums = static_cast<const ColumnSum<Element>*>(job.buffer);
  for (int32_t y = 0; y < job.dstHeight; ++y) {
    sumCoveredRows<Element, Channels>(job, y * yRatio, yRatio, sumRows);
    extendRow(job.buffer, job.srcCount, job.leftCount, job.rightCount, job.pixelStride);
    Element* dst = rowAt(static_cast<Element*>(job.dst), job.dstStep, y);
    for (ptrdiff_t x = 0; x < job.dstWidth; ++x) {
      storeMean(dst + x * stride, sumOfBlock<Channels>(sums, stride, x * xRatio, (x + 1) * xRatio), job.pixelArea);
    }
  }
}

}  // namespace

#define DEFINE(type, layout)                                                                              \
  void IN_BUILD(ResizeSuperInteger_##type##_##layout)(const ResizeSuperJob& job) {                        \
    averageBlocks<Element_##type, layout::kChannels>(job, IN_BUILD(ResizeSuperSumRows_##type##_##layout), \
                                                     IN_BUILD(ResizeSuperExtendRow_##layout));            \
  }
FOR_EACH_SUPER_FORMAT(DEFINE)

}  // namespace vantrel
