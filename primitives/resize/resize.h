// Resizing. Along each axis the source coordinate s lands at s x factor + shift, and pixel i covers [i, i + 1).
//
//   ResizeImage ── check and clip ─┬─ direct worker ─┬─ border bands, where taps leave the image, then interior/
//                                  │                 └─ super/, the area average of InterpolationSuper
//                                  └─ antialias/, whose filter widens as the image shrinks
//                                  and last, with an edge flag, one pass over the partly covered pixels.
//
// Start at entry.cpp, then direct_worker.cpp. The Rotate effect spends its time in interior/linear_bytes.h.
#pragma once

#include "primitives/core/build.h"
#include "primitives/core/modes.h"
#include "primitives/core/pixels.h"
#include "primitives/core/status.h"

namespace vantrel {

// Resizes four-byte pixels, all four bytes alike. `src` and `dst` are the images' origins and the regions are absolute:
// what srcRoi maps to is written as far as it lies in dstRoi, and taps are clamped to the image, not to srcRoi.
// `interpolation` is an InterpolationMode with at most one flag. Steps are in bytes; they and the destination's bounds
// are the caller's duty. `buffer` has the size that GetResizeBufferSize reports for the same regions and four channels.
// Where that is too little, as when one destination pixel covers more than the region, the call allocates its own and
// can fail with StatusNoMemory. A source of 2 GiB or more is refused with StatusBadSize.
PRIMITIVE(ResizeImage, Status(const uint8_t* src, ImageSize srcSize, int32_t srcStep, ImageRect srcRoi, uint8_t* dst,
                              int32_t dstStep, ImageRect dstRoi, double xFactor, double yFactor, double xShift,
                              double yShift, int32_t interpolation, void* buffer));

// Stores the size in bytes of that buffer, which needs no alignment. StatusBadSize when it doesn't fit an int32_t.
PRIMITIVE(GetResizeBufferSize,
          Status(ImageRect srcRoi, ImageRect dstRoi, int32_t channels, int32_t interpolation, int32_t* size));

// What the check makes of a call's arguments.
struct ResizeContext {
  int32_t dstX, dstY, dstWidth, dstHeight;  // the whole pixels to write
  double xInvFactor, yInvFactor;
  double xOffset, yOffset;                   // where the destination's origin lies in the source
  double pixelArea;                          // xFactor x yFactor for InterpolationSuper, else 0
  double xMin, xMax, yMin, yMax;             // the exact edges of the mapped region, clipped to dstRoi
  int32_t mode;                              // without flags, and lowered if the image is smaller than its taps
  uint32_t smoothEdge, fadeEdge, antialias;  // each 0 or the flag's bit
};

using ResizeCheck = Status(const void* src, ImageSize srcSize, ImageRect srcRoi, const void* dst, ImageRect dstRoi,
                           double xFactor, double yFactor, double xShift, double yShift, int32_t interpolation,
                           const void* buffer, ResizeContext* context);
PER_BUILD(ResizeCheck, ResizeCheckAndClip);

// The workers serve more formats than ResizeImage asks for: these element types (64f the antialiasing worker only), in
// pixels of `stride` elements of which `channels` are written. With `planar`, src and dst are arrays of `channels`
// plane pointers. Both are image origins; steps are whole elements, counted in bytes; the rest is a ResizeContext's.
enum ResizeDataType : int32_t { Resize_8u = 0, Resize_16u = 1, Resize_32f = 2, Resize_16s = 3, Resize_64f = 4 };

using ResizeDirectWorkerSignature = Status(const void* src, int32_t srcWidth, int32_t srcHeight, int32_t srcStep,
                                           void* dst, int32_t dstStep, int32_t dstX, int32_t dstY, int32_t dstWidth,
                                           int32_t dstHeight, double xInvFactor, double yInvFactor, double xOffset,
                                           double yOffset, double pixelArea, int32_t mode, void* buffer, int32_t stride,
                                           int32_t channels, int32_t dataType, int32_t planar);
PER_BUILD(ResizeDirectWorkerSignature, ResizeDirectWorker);

using ResizeAntialiasWorkerSignature = Status(const void* src, int32_t srcWidth, int32_t srcHeight, int32_t srcStep,
                                              void* dst, int32_t dstStep, int32_t dstX, int32_t dstY, int32_t dstWidth,
                                              int32_t dstHeight, double xInvFactor, double yInvFactor, double xOffset,
                                              double yOffset, int32_t mode, void* buffer, int32_t stride,
                                              int32_t channels, int32_t dataType, int32_t planar);
PER_BUILD(ResizeAntialiasWorkerSignature, ResizeAntialiasWorker);

// The passes of the two edge flags. They write the partly covered pixels around the rectangle at `rect`: its nearest
// pixel times their coverage, over what they held (blend) or over black (fade).
using ResizeEdgePass = void(uint8_t* rect, int32_t dstStep, int32_t width, int32_t height, double xMin, double xMax,
                            double yMin, double yMax);
PER_BUILD(ResizeEdgePass, ResizeEdgeBlend_8u_C4);
PER_BUILD(ResizeEdgePass, ResizeEdgeFade_8u_C4);

}  // namespace vantrel
