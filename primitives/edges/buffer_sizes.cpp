// The sizes of the Sobel and Canny work buffers. They are part of the contract, and more than the primitives use.
#include "primitives/core/checks.h"
#include "primitives/core/numbers.h"
#include "primitives/edges/canny_kernels.h"
#include "primitives/edges/edges.h"
#include "primitives/edges/sobel_passes.h"

namespace vantrel {
namespace {

constexpr int64_t kPartSlack = 32;

Status reportPart(SobelPartSizeCore* core, int32_t width, int32_t height, int32_t kernelLength, int32_t* size) {
  if (!size) return StatusNullPointer;
  if (width < 1 || height < 1 || kernelLength < 1) return StatusBadSize;
  return reportSize(core(width, height, kernelLength) + kPartSlack, size);
}

}  // namespace

int64_t IN_BUILD(SobelKernelPartSizeCore)(int32_t /*width*/, int32_t /*height*/, int32_t kernelLength) {
  return 36 * int64_t(kernelLength) + 112;
}

int64_t IN_BUILD(SobelRowPartSizeCore)(int32_t width, int32_t /*height*/, int32_t /*kernelLength*/) {
  return 12 * roundUp<int64_t>(width, 4) + 32;
}

Status IN_BUILD(SobelKernelPartSize)(int32_t width, int32_t height, int32_t kernelLength, int32_t* size) {
  return reportPart(IN_BUILD(SobelKernelPartSizeCore), width, height, kernelLength, size);
}

Status IN_BUILD(SobelRowPartSize)(int32_t width, int32_t height, int32_t kernelLength, int32_t* size) {
  return reportPart(IN_BUILD(SobelRowPartSizeCore), width, height, kernelLength, size);
}

Status IN_BUILD(GetSobelDxBufferSize)(int32_t width, int32_t height, int32_t maskCode, int32_t* size) {
  if (!size) return StatusNullPointer;
  if (width < 1 || height < 1) return StatusBadSize;
  if (maskCode != Mask3x3 && maskCode != Mask5x5) return StatusBadMaskSize;
  const int32_t length = maskCode == Mask3x3 ? 3 : 5;
  const int64_t kernelPart = IN_BUILD(SobelKernelPartSizeCore)(width, height, length) + kPartSlack;
  const int64_t rowPart = IN_BUILD(SobelRowPartSizeCore)(width, height, length) + kPartSlack;
  const int64_t ring = 2 * roundUp<int64_t>(width, 16) * (2 * length + 15) + 12 * length + 248;
  return reportSize(kernelPart + rowPart + ring, size);
}

Status IN_BUILD(GetCannyBufferSize)(int32_t width, int32_t height, int32_t* size) {
  if (!size) return StatusNullPointer;
  if (width < 1 || height < 1) return StatusBadSize;
  const int64_t cells = (int64_t(width) + 2) * (int64_t(height) + 2);
  if (!fitsInt32(cells)) return StatusBadSize;
  // Per cell a byte of the candidate map and two coordinates on the stack; then four rows of magnitudes.
  const int64_t cellBytes = 1 + 2 * (needsWideCoordinates(width, height) ? 4 : 2);
  return reportSize(cells * cellBytes + 16 * int64_t(width) + 160, size);
}

}  // namespace vantrel
