// Point, colour and copy primitives. Pixels are four bytes, of which the fourth is never written; steps are in bytes.
#pragma once

#include "primitives/core/build.h"
#include "primitives/core/status.h"

namespace vantrel {

// Copies the source to (left, top) of a larger image and fills the rest of it with the nearest source pixel.
PRIMITIVE(CopyReplicateBorder,
          Status(const uint8_t* src, int32_t srcStep, int32_t srcWidth, int32_t srcHeight, uint8_t* dst,
                 int32_t dstStep, int32_t dstWidth, int32_t dstHeight, int32_t top, int32_t left));

// One gray byte per pixel: 0.299 x byte 0 + 0.587 x byte 1 + 0.114 x byte 2. The last width mod 8 columns are rounded
// by a finer rule than the others. Steps are not checked.
PRIMITIVE(ColorToGray,
          Status(const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, int32_t width, int32_t height));

// Its row driver: three weights of the caller's or null for those above, and pixels of 4 bytes, else 3.
using ColorToGrayDriver = void(const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, int32_t width,
                               int32_t height, const float* weights, int32_t pixelBytes);
PER_BUILD(ColorToGrayDriver, ColorToGrayRows);

// Its row kernels. Their three weights are in 4096ths.
using ColorToGrayKernel = void(const uint8_t* src, uint8_t* dst, int32_t width, int32_t pixelBytes,
                               const uint16_t* weights);
using ColorToGrayKernelAC4 = void(const uint8_t* src, uint8_t* dst, int32_t width, const uint16_t* weights);
PER_BUILD(ColorToGrayKernel, ColorToGrayRow);
PER_BUILD(ColorToGrayKernelAC4, ColorToGrayRow_8u_AC4);

}  // namespace vantrel
