// Edges: the Sobel derivatives of a gray image, and the Canny detector that turns two of them into an edge map. Steps
// are in bytes. Nothing allocates: the caller asks for a work buffer's size and lends one, at any alignment.
//
//   Sobel   sobel.cpp picks an engine, which drives the passes of sobel_passes.h over the image
//   Canny   canny.cpp runs the three stages of canny_kernels.h
//
// generic_row_filters.h, which no primitive reaches, has row filters with the caller's own taps.
#pragma once

#include "primitives/core/build.h"
#include "primitives/core/modes.h"
#include "primitives/core/status.h"

namespace vantrel {

// Right minus left (Dx) and below minus above (Dy), exactly, for a MaskCode and any BorderType. Mask3x3 takes
// [-1 0 1] one way and [1 2 1] the other, Mask5x5 takes [-1 -2 0 2 1] and [1 4 6 4 1].
using SobelFilter = Status(const uint8_t* src, int32_t srcStep, int16_t* dst, int32_t dstStep, int32_t width,
                           int32_t height, int32_t maskCode, int32_t borderType, uint8_t borderValue, uint8_t* buffer);
PRIMITIVE(FilterSobelDxBorder, SobelFilter);
PRIMITIVE(FilterSobelDyBorder, SobelFilter);

// 255 on edges, 0 elsewhere. A candidate is a pixel whose magnitude |dx| + |dy| is above `low` and peaks along its
// gradient. It is an edge if its magnitude is above `high`, or if it touches an edge.
PRIMITIVE(CannyEdges, Status(const int16_t* dx, int32_t dxStep, const int16_t* dy, int32_t dyStep, uint8_t* dst,
                             int32_t dstStep, int32_t width, int32_t height, float low, float high, uint8_t* buffer));

// The work buffers' sizes. One beyond int32_t is StatusBadSize, here and for the primitive itself.
TWO_BODY_PRIMITIVE(GetSobelDxBufferSize, Status(int32_t width, int32_t height, int32_t maskCode, int32_t* size));
inline constexpr auto GetSobelDyBufferSize = GetSobelDxBufferSize;
TWO_BODY_PRIMITIVE(GetCannyBufferSize, Status(int32_t width, int32_t height, int32_t* size));

// Sets every byte of a region. The step is not checked.
using FillImage = Status(uint8_t value, uint8_t* dst, int32_t dstStep, int32_t width, int32_t height);
PER_BUILD(FillImage, FillImage_8u_C1);

}  // namespace vantrel
