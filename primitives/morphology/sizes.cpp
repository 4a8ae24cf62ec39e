// The sizes of work memory. They exist for SSE2 and SSSE3; the later builds use the SSE2 ones.
#include "primitives/morphology/parts.h"

namespace vantrel {
namespace {

// Holds any product of the arguments.
using HugeSize = __int128;

Status filterBufferSize(int32_t pixelBytes, int32_t width, int32_t maskW, int32_t maskH, int32_t* pSize) {
  if (!pSize) return StatusNullPointer;
  if (width < 1) return StatusBadSize;
  if (maskW < 1 || maskH < 1) return StatusBadMaskSize;
  return reportSize((2 * HugeSize(width) * pixelBytes + 80) * maskH + 32, pSize);
}

}  // namespace

// clang-format off
#define DEFINE_QUERY(name, pixelBytes)                                                 \
  Status IN_BUILD(name)(int32_t width, int32_t maskW, int32_t maskH, int32_t* pSize) { \
    return filterBufferSize(pixelBytes, width, maskW, maskH, pSize);                   \
  }
// clang-format on
DEFINE_QUERY(MaxMinBufferSize_8u_C1, 1)
DEFINE_QUERY(MaxMinBufferSize_8u_C3, 3)
DEFINE_QUERY(GetFilterMaxBufferSize, 4)
DEFINE_QUERY(MaxMinBufferSize_32f_C3, 12)
DEFINE_QUERY(MaxMinBufferSize_32f_C4, 16)

Status IN_BUILD(MorphStateSize)(int32_t roiWidth, int32_t /*rectW*/, int32_t rectH, int32_t lengthCount,
                                int32_t dataType, int32_t channels, int32_t* pSize) {
  const HugeSize rowBytes = HugeSize(roiWidth) * pixelBytesOf(dataType, channels), rows = rectH;
  return reportSize((rows * lengthCount + 1) * (rowBytes + 32) + 20 * rows + 36, pSize);
}

}  // namespace vantrel
