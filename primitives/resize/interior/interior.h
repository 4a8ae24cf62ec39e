// The interior stage of the direct resize: it writes the destination pixels whose taps all lie inside the source. Each
// build offers a table of 65 functions, by interpolation family, element type and layout. They check nothing.
//
// separable.h has what the filtering families share; cubic.cpp is the shortest of them.
#pragma once

#include <cstdint>

#include "primitives/core/build.h"

namespace vantrel {

// The work of one interior function. Steps and indices count elements, and nothing needs more than its own alignment.
// Destination pixel (c, r) is interpolated around the source pixel at pSrc + yIndex[r] + xIndex[c].
//
//   family                      taps      weights of a row | of a column    a work row holds
//   nearest                     0         none                              nothing
//   linear 8u                   0 to 1    uint16_t w | 16384 - w, w         int16_t, 64 times the value
//   LinearAlt 8u, 16u, 16s      0 to 1    the same                          8u: the same; others: elements
//   other linear and LinearAlt  0 to 1    the fraction                      float
//   CubicNewton                 -1 to 2   the fraction                      float
//   cubic                       -1 to 2   one for each tap                  float
//   Lanczos-3, Lanczos3Alt      -2 to 3   one for each tap                  float
//
// Fractions and tap weights are floats. For 64f images they and the work rows are doubles.
struct ResizeInterior {
  const void* pSrc = nullptr;  // the origin of the source image or plane
  void* pDst = nullptr;        // the first pixel to write
  int32_t srcStep = 0, dstStep = 0;
  int32_t width = 0, height = 0;

  // These four start at the first row and column to write.
  const int32_t* yIndex = nullptr;  // source row x srcStep
  const int32_t* xIndex = nullptr;  // source column x stride
  const void* yWeights = nullptr;
  const void* xWeights = nullptr;

  void* workRows[6] = {};  // one for each tap, with room for width x channels values

  // C3 is (3, 3), AC4 (4, 3) and C4 (4, 4). One-channel functions read neither.
  int32_t stride = 0, channels = 0;

  // Only Lanczos3Alt reads these: it repeats the edge pixels of the source itself.
  int32_t leftCols = 0;                 // columns that exist left of column 0; 2 are as good as more
  int32_t topRows = 0;                  // rows that exist above the one at yIndex[0], likewise
  int32_t srcWidth = 0, srcHeight = 0;  // counted from pSrc
};

using ResizeInteriorFunction = void(const ResizeInterior& interior);

// Where the blocks of a table start. A block runs 8u, 16u, 32f, 16s, so an entry is its block plus the ResizeDataType;
// those of CubicNewton and Lanczos3Alt end after 32f. The 64f entries stand alone. Cn serves C3, AC4 and C4; C1 serves
// one-channel images and planes; the nearest C3 also serves AC4.
enum ResizeInteriorEntry : int32_t {
  InteriorNearest_C3 = 0,
  InteriorNearest_C1 = 4,
  InteriorNearest_C4 = 8,
  InteriorNearest_64f_C1 = 12,
  InteriorNearest_64f_C3 = 13,
  InteriorNearest_64f_C4 = 14,
  InteriorLinearAlt_Cn = 15,
  InteriorLinearAlt_C1 = 19,
  InteriorLinear_Cn = 23,
  InteriorLinear_C1 = 27,
  InteriorLinear_64f_C1 = 31,
  InteriorLinear_64f_Cn = 32,
  InteriorCubicNewton_Cn = 33,
  InteriorCubicNewton_C1 = 36,
  InteriorCubic_Cn = 39,
  InteriorCubic_C1 = 43,
  InteriorCubic_64f_C1 = 47,
  InteriorCubic_64f_Cn = 48,
  InteriorLanczos3Alt_Cn = 49,
  InteriorLanczos3Alt_C1 = 52,
  InteriorLanczos3_Cn = 55,
  InteriorLanczos3_C1 = 59,
  InteriorLanczos3_64f_C1 = 63,
  InteriorLanczos3_64f_Cn = 64,
  InteriorEntryCount = 65,
};

// IN_BUILD(gResizeInteriorTable)[InteriorLinear_Cn + dataType](interior)
using ResizeInteriorTable = ResizeInteriorFunction* const[InteriorEntryCount];
extern ResizeInteriorTable gResizeInteriorTable_Sse2, gResizeInteriorTable_Ssse3, gResizeInteriorTable_Sse41,
    gResizeInteriorTable_Avx;

// The same entries with every sum in double precision and halves always rounded away from zero. No worker uses it.
extern ResizeInteriorTable gResizeInteriorPlainTable;

}  // namespace vantrel
