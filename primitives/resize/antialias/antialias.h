// The filter path of InterpolationFlagAntialias: a separable filter that widens as the image shrinks, so that every
// source pixel counts. Its entry is ResizeAntialiasWorker. Source pixel i stands at coordinate i here, not at i + 0.5,
// so the result lies half a source pixel off the direct worker's, and a factor of 1 averages neighbours.
#pragma once

#include "primitives/resize/resize.h"

namespace vantrel {

// The bytes that the worker needs of a buffer at any address. More than INT32_MAX means that the call can't be served
// and must not be made.
using ResizeAntialiasNeedSignature = int64_t(ImageSize srcSize, const ResizeContext& context, int32_t stride,
                                             int32_t dataType);
PER_BUILD(ResizeAntialiasNeedSignature, ResizeAntialiasBufferNeed);

}  // namespace vantrel
