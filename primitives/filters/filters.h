// Linear filters: the box mean, convolution with any kernel, and ten filters with fixed masks.
//
// Pixels are four bytes, of which the fourth keeps its value; results are limited to 0…255; steps are in bytes. No
// filter knows of borders: the source must be readable wherever a window reaches, and must not overlap the destination.
// Each has a twin for callers who keep the work memory: see core/memory.h.
//
//   taps.h       how a kernel here states its formula; read it before any of the next three
//   box/         FilterBox: box.h, then box.cpp
//   convolve/    FilterConvolve: convolve.h, then convolve.cpp
//   fixed/       the ten with fixed masks: fixed.h leads the way
//   median/      the median filters, which have a header of their own, median.h
//   wiener/      the Wiener filter, likewise: wiener.h
#pragma once

#include "primitives/core/build.h"
#include "primitives/core/memory.h"
#include "primitives/core/modes.h"
#include "primitives/core/status.h"

namespace vantrel {

// The mean of maskW x maskH pixels, of which the one at the anchor lies over the result. It is rounded down for 3 x 3
// and for more than 8100 cells; otherwise to nearest, by a 12-bit reciprocal that makes a few means one too high.
PRIMITIVE_WITH_TWIN(FilterBox, Status(const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, int32_t width,
                                      int32_t height, int32_t maskW, int32_t maskH, int32_t anchorX, int32_t anchorY));

// dst(x, y) = the sum of kernel[i][j] x src(x + anchorX - j, y + anchorY - i), wrapping at 32 bits, over the divisor,
// rounded half to even. Any anchor will do. Without work memory it is slower, but doesn't fail.
PRIMITIVE_BODIES(FilterConvolve, Status(const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep,
                                        int32_t width, int32_t height, const int32_t* kernel, int32_t kernelW,
                                        int32_t kernelH, int32_t anchorX, int32_t anchorY, int32_t divisor));
DISPATCH(FilterConvolve, FilterConvolve_Sse2, FilterConvolve_Sse2, FilterConvolve_Ssse3, FilterConvolve_Ssse3b,
         FilterConvolve_Sse41, FilterConvolve_Avx);
PRIMITIVE(FilterConvolveWith, Twin<FilterConvolveSignature>);

// Edges, from a 3 x 3 window. Prewitt weighs its three differences 1 1 1, Sobel 1 2 1.
using EdgeFilter = Status(const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, int32_t width,
                          int32_t height);
PRIMITIVE_WITH_TWIN(FilterPrewittHoriz, EdgeFilter);  // the row below minus the row above
PRIMITIVE_WITH_TWIN(FilterSobelHoriz, EdgeFilter);
PRIMITIVE_WITH_TWIN(FilterPrewittVert, EdgeFilter);  // the left column minus the right column
PRIMITIVE_WITH_TWIN(FilterSobelVert, EdgeFilter);
PRIMITIVE_WITH_TWIN(FilterRobertsDown, EdgeFilter);  // the pixel minus its upper left neighbour
PRIMITIVE_WITH_TWIN(FilterRobertsUp, EdgeFilter);    // the pixel minus its upper right neighbour

// Filters with a MaskCode. Quotients are rounded to nearest, ties to even. The 5 x 5 masks, outer rows first:
//
//   Laplace  -1 -3 -4 -3 -1     Gauss   2  7  12  7  2
//            -3  0  6  0 -3             7 31  52 31  7
//            -4  6 20  6 -4            12 52 127 52 12   over 571
using MaskFilter = Status(const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, int32_t width,
                          int32_t height, int32_t maskCode);
PRIMITIVE_WITH_TWIN(FilterLaplace, MaskFilter);  // 3 x 3: the same as the high-pass
PRIMITIVE_WITH_TWIN(FilterHipass, MaskFilter);   // the sum of the centre's differences from all its neighbours
PRIMITIVE_WITH_TWIN(FilterGauss, MaskFilter);    // 3 x 3: 1 2 1 down and across, over 16
PRIMITIVE_WITH_TWIN(FilterLowpass, MaskFilter);  // the mean

}  // namespace vantrel
