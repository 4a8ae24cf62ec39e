// The bordered copy that window filters read from.
#include "primitives/core/replicate_border.h"
#include "primitives/point/point.h"

namespace vantrel {

// Adds no checks of its own: the arguments go on in the order they came, and the template's status
// is returned as it is.
Status IN_BUILD(CopyReplicateBorder)(const uint8_t* src, int32_t srcStep, int32_t srcWidth, int32_t srcHeight,
                                     uint8_t* dst, int32_t dstStep, int32_t dstWidth, int32_t dstHeight, int32_t top,
                                     int32_t left) {
  return copyReplicateBorder<3>(src, srcStep, srcWidth, srcHeight, dst, dstStep, dstWidth, dstHeight, top, left);
}

}  // namespace vantrel
