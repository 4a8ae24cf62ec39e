// Maximum and minimum filters, dilation and erosion. Each byte of a four-byte pixel, the fourth too, becomes the
// extreme of that byte under a mask whose anchor cell lies on the pixel; beyond the image its edge pixels repeat.
//
// Start at filter.cpp: a rectangle is a pass along the rows and one down the columns, and it is all that the effects
// run. dilate_erode.cpp picks the path for any other mask, by the kind that state.h describes. All kernels: kernels.h.
#pragma once

#include "primitives/core/build.h"
#include "primitives/core/modes.h"
#include "primitives/core/status.h"

namespace vantrel {

// A rectangular mask. The time per pixel grows with the logarithm of its width, and not with its height. `dst` is a
// separate image or, for a mask of two rows or more, the source itself. `buffer` may lie at any address.
PRIMITIVE(FilterMaxBorder,
          Status(const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, int32_t width, int32_t height,
                 int32_t maskW, int32_t maskH, int32_t anchorX, int32_t anchorY, uint8_t* buffer));
PRIMITIVE(FilterMinBorder, FilterMaxBorderSignature);

// The bytes of that buffer, the same for both filters. StatusBadSize if they don't fit int32_t.
TWO_BODY_PRIMITIVE(GetFilterMaxBufferSize, Status(int32_t width, int32_t maskW, int32_t maskH, int32_t* pSize));
inline constexpr auto GetFilterMinBufferSize = GetFilterMaxBufferSize;

// A mask of any shape: the nonzero ones of maskW x maskH bytes. Its state holds what images up to `roiWidth` wide need,
// work memory included, so it serves one call at a time.
struct MorphState;
PRIMITIVE(MorphStateCreate, Status(int32_t roiWidth, const uint8_t* mask, int32_t maskW, int32_t maskH, int32_t anchorX,
                                   int32_t anchorY, MorphState** pState));
TWO_BODY_PRIMITIVE(MorphStateFree, Status(MorphState* state));

// The maximum and the minimum under that mask, which is not mirrored; an empty mask copies. `borderType` must be
// BorderReplicate. `dst` is a separate image or, for a mask of two rows or more without a zero, the source itself.
PRIMITIVE(DilateImage, Status(const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, int32_t width,
                              int32_t height, int32_t borderType, MorphState* state));
PRIMITIVE(ErodeImage, DilateImageSignature);

}  // namespace vantrel
