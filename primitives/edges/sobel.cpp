// The two Sobel filters: the checks, and the choice of an engine.
#include "primitives/edges/border.h"
#include "primitives/edges/edges.h"
#include "primitives/edges/sobel_passes.h"

namespace vantrel {
namespace {

// SSE2 has one engine per filter. The later builds fuse the passes of a 3 x 3 mask, for Dx on small images only.

Status runDx(SOBEL_ENGINE_PARAMS) {
  const auto [row, column] = rowLength == 3 ? kSobelDx3x3 : kSobelDx5x5;
#if !BUILD_IS(Sse2)
  const bool isSmall = int64_t(width) * height < 1024 * 1024;
  if (rowLength == 3 && isSmall) return IN_BUILD(SobelDxEngine3x3)(SOBEL_ENGINE_ARGS, row, column, 0);
#endif
  return IN_BUILD(SobelDxEngine)(SOBEL_ENGINE_ARGS, row, column);
}

Status runDy(SOBEL_ENGINE_PARAMS) {
  const auto [row, column] = rowLength == 3 ? kSobelDy3x3 : kSobelDy5x5;
#if BUILD_IS(Sse2)
  return SobelDyEngine_Sse2(SOBEL_ENGINE_ARGS, row, column);
#else
  if (rowLength == 3) return IN_BUILD(SobelDyEngine3x3)(SOBEL_ENGINE_ARGS, row, column, 0);
  return IN_BUILD(SobelDyEngine5x5)(SOBEL_ENGINE_ARGS, row, column);
#endif
}

constexpr int32_t kAllSidesInMemory =
    BorderFlagTopInMemory | BorderFlagBottomInMemory | BorderFlagLeftInMemory | BorderFlagRightInMemory;

// Bits 8 to 15 mean nothing and are tolerated only beside a flag; higher ones aren't looked at.
bool isValidBorder(int32_t type) {
  const int32_t rule = type & kBorderRuleBits;
  return (rule <= BorderMirrorEdge || rule == BorderInMemory) && (!(type & 0xFF00) || (type & kAllSidesInMemory));
}

// `kernels` is gSobelDxKernels or gSobelDyKernels.
Status filterSobel(Status run(SOBEL_ENGINE_PARAMS), const int16_t* kernels, const uint8_t* src, int32_t srcStep,
                   int16_t* dst, int32_t dstStep, int32_t width, int32_t height, int32_t maskCode, int32_t borderType,
                   uint8_t borderValue, uint8_t* buffer) {
  if (!src || !dst || !buffer) return StatusNullPointer;
  if (width < 1 || height < 1) return StatusBadSize;
  if (srcStep < width || dstStep < 2 * int64_t(width)) return StatusBadStep;
  if (dstStep % 2) return StatusBadStepMultiple;
  if (!isValidBorder(borderType)) return StatusBadArgument;
  // The size query refuses an unknown mask, then a width for which no buffer can be asked.
  int32_t bufferSize;
  if (const Status status = GetSobelDxBufferSize_Sse2(width, height, maskCode, &bufferSize)) return status;

  if ((borderType & kBorderRuleBits) == BorderInMemory) borderType = kAllSidesInMemory;
  const int32_t length = maskCode == Mask3x3 ? 3 : 5;
  const int16_t* columnKernel = kernels + (maskCode == Mask3x3 ? 5 + 5 : 0);  // behind the two of 5 x 5
  const int16_t* rowKernel = columnKernel + length;
  return run(src, srcStep, dst, dstStep, width, height, rowKernel, length, columnKernel, length, borderType,
             borderValue, buffer);
}

}  // namespace

Status IN_BUILD(FilterSobelDxBorder)(const uint8_t* src, int32_t srcStep, int16_t* dst, int32_t dstStep, int32_t width,
                                     int32_t height, int32_t maskCode, int32_t borderType, uint8_t borderValue,
                                     uint8_t* buffer) {
  return filterSobel(runDx, gSobelDxKernels, src, srcStep, dst, dstStep, width, height, maskCode, borderType,
                     borderValue, buffer);
}

Status IN_BUILD(FilterSobelDyBorder)(const uint8_t* src, int32_t srcStep, int16_t* dst, int32_t dstStep, int32_t width,
                                     int32_t height, int32_t maskCode, int32_t borderType, uint8_t borderValue,
                                     uint8_t* buffer) {
  return filterSobel(runDy, gSobelDyKernels, src, srcStep, dst, dstStep, width, height, maskCode, borderType,
                     borderValue, buffer);
}

}  // namespace vantrel
