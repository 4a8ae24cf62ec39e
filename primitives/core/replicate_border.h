// Copies an image of four-byte pixels into a larger one and repeats its edge pixels outwards. For per-build sources.
#pragma once

#include "primitives/core/numbers.h"
#include "primitives/core/pixels.h"
#include "primitives/core/rows.h"
#include "primitives/core/status.h"

namespace vantrel {
namespace {

// The source lands at (left, top). Of each destination pixel the first BytesWritten bytes are written: 3 or 4.
template <int BytesWritten>
Status copyReplicateBorder(const uint8_t* src, int32_t srcStep, int32_t srcWidth, int32_t srcHeight, uint8_t* dst,
                           int32_t dstStep, int32_t dstWidth, int32_t dstHeight, int32_t top, int32_t left) {
  if (!src || !dst) return StatusNullPointer;
  if (srcStep < 1 || dstStep < 1) return StatusBadStep;
  if (srcWidth < 1 || srcHeight < 1 || top < 0 || left < 0) return StatusBadSize;
  if (int64_t(left) + srcWidth > dstWidth || int64_t(top) + srcHeight > dstHeight) return StatusBadSize;

  const ptrdiff_t bytes = 4 * ptrdiff_t(srcWidth);
  for (int32_t y = 0; y < dstHeight; ++y) {
    const uint8_t* from = rowAt(src, srcStep, clamp(y - top, 0, srcHeight - 1));
    uint8_t* to = rowAt(dst, dstStep, y) + 4 * ptrdiff_t(left);
    if constexpr (BytesWritten == 4) {
      memcpy(to, from, bytes);
    } else {
      IN_BUILD(CopyColorBytes_8u_AC4)(from, to, bytes);
    }
    repeatEdgePixels<BytesWritten>(from, to, srcWidth, left, dstWidth - left - srcWidth);
  }
  return StatusOk;
}

}  // namespace
}  // namespace vantrel
