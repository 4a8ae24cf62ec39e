// Supersampling: shrinks an image so that each pixel is the mean of the source area it covers, its footprint. Partly
// covered pixels count by their share, and the image's edge pixels stand in for whatever lies outside it.
#pragma once

#include "primitives/resize/resize.h"

namespace vantrel {

// The direct worker's branch for InterpolationSuper. Of the context it reads the rectangle, the inverse factors, the
// offsets and pixelArea; the other arguments are the worker's own, `src` and `dst` still the images' origins.
using ResizeSuperSignature = void(const void* src, ImageSize srcSize, int32_t srcStep, void* dst, int32_t dstStep,
                                  const ResizeContext& context, void* buffer, int32_t stride, int32_t channels,
                                  int32_t dataType, int32_t planar);
PER_BUILD(ResizeSuperSignature, ResizeSuper);

// The bytes that this call needs of a buffer at any address, for pixels of `stride` elements. More than INT32_MAX means
// that the call can't be served and must not be made.
using ResizeSuperNeedSignature = int64_t(ImageSize srcSize, const ResizeContext& context, int32_t stride);
PER_BUILD(ResizeSuperNeedSignature, ResizeSuperBufferNeed);

}  // namespace vantrel
