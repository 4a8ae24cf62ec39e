// Rotation and shear. Pixel centres lie at whole numbers and y grows downwards; image pointers are those of pixel
// (0, 0), regions are in their image's coordinates, and steps are in bytes.
//
// A quarter or half turn with whole shifts is a copy (turns.h). All else is one affine warp: the corner pixels of the
// source region map to a quad, the quad is cut into one span of columns per destination row (polygon.h), and a kernel
// for the format and the mode samples the source for every pixel of the spans (kernels.h).
//
// Start at rotate.cpp, then affine.cpp. The Rotate and Shear effects spend their time in linear_runs.h.
#pragma once

#include "primitives/core/build.h"
#include "primitives/core/modes.h"
#include "primitives/core/pixels.h"
#include "primitives/core/status.h"

namespace vantrel {

// {{xMin, yMin}, {xMax, yMax}}
using RotateBound = double[2][2];

// The extremes of a region's corner pixels, turned and shifted as by RotateImage.
PRIMITIVE(GetRotateBound, Status(ImageRect srcRoi, RotateBound bound, double angle, double xShift, double yShift));

// The next two take pixels of four bytes and write the first three, of those pixels of dstRoi that the source region
// lands on. The interpolation is nearest, linear, cubic or Catmull-Rom. With InterpolationFlagSmoothEdge the pixels
// just outside the slanted edges are blended with their inner neighbours, in all four bytes.

// Turns counter-clockwise about pixel (0, 0) by an angle in degrees, then shifts. Steps are not checked.
PRIMITIVE(RotateImage,
          Status(const uint8_t* src, ImageSize srcSize, int32_t srcStep, ImageRect srcRoi, uint8_t* dst,
                 int32_t dstStep, ImageRect dstRoi, double angle, double xShift, double yShift, int32_t interpolation));

// x' = x + xShear y + xShift, y' = yShear x + y + yShift.
PRIMITIVE(ShearImage, Status(const uint8_t* src, ImageSize srcSize, int32_t srcStep, ImageRect srcRoi, uint8_t* dst,
                             int32_t dstStep, ImageRect dstRoi, double xShear, double yShear, double xShift,
                             double yShift, int32_t interpolation));

// The workers behind them serve 24 formats. A format's code is a type ORed with a layout; it is not checked. Planar
// images are passed as arrays of plane pointers.

enum WarpFormatCode : int32_t {
  WarpType_8u = 0,
  WarpType_32f = 8,
  WarpType_16u = 16,
  WarpType_64f = 24,
  WarpType_16s = 32,  // for WarpBlendEdgePixel only

  WarpLayout_C1 = 0,
  WarpLayout_C3 = 1,
  WarpLayout_AC4 = 2,
  WarpLayout_P3 = 3,
  WarpLayout_C4 = 4,
  WarpLayout_P4 = 5,
};

// x' = c00 x + c01 y + c02, y' = c10 x + c11 y + c12.
struct AffineCoeffs {
  double c00, c01, c02, c10, c11, c12;
};

using RotateWorker = Status(const void* src, ImageSize srcSize, int32_t srcStep, ImageRect srcRoi, void* dst,
                            int32_t dstStep, ImageRect dstRoi, int32_t code, double angle, double xShift, double yShift,
                            int32_t interpolation);
PER_BUILD(RotateWorker, RotateWorker);

// Warps by any map from source to destination that can be inverted.
using WarpAffineWorker = Status(const void* src, ImageSize srcSize, int32_t srcStep, ImageRect srcRoi, void* dst,
                                int32_t dstStep, ImageRect dstRoi, int32_t code, const AffineCoeffs* coeffs,
                                int32_t interpolation);
PER_BUILD(WarpAffineWorker, WarpAffineWorker);  // 8u, 32f and 16u
PER_BUILD(WarpAffineWorker, WarpAffineWorker_64f);

}  // namespace vantrel
