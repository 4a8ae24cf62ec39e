// The kernels of the morphology family. Those without a result check nothing. All pixels are four bytes.
#pragma once

#include <cstddef>

#include "primitives/morphology/state.h"

namespace vantrel {

// Rectangles

// Pixel x becomes the extreme of the pixels x - anchorX … x - anchorX + maskW - 1 that exist. The rows don't overlap.
using MaxMinRowKernel = void(const uint8_t* srcRow, uint8_t* dstRow, int32_t width, int32_t maskW, int32_t anchorX);

// Filters a whole image: passes each source row through rowKernel once, in order, and combines maskH of the results.
// `channels` is 4. `rowBuffers` has room for 2 x maskH rows, each rounded up to a multiple of 32 bytes.
using MaxMinColumnKernel = void(const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, int32_t width,
                                int32_t height, int32_t channels, int32_t maskW, int32_t maskH, int32_t anchorX,
                                int32_t anchorY, MaxMinRowKernel* rowKernel, uint8_t* rowBuffers);

// The kernels are named after the mask sides that the tables below hold them for; Copy is for a side of 1.
#define FOR_EACH_MAX_MIN_WIDTH(X) X(Generic) X(2) X(3) X(4) X(5) X(6) X(7to8) X(9to10) X(11to12) X(13to14) X(Wide)
#define FOR_EACH_MAX_MIN_HEIGHT(X) X(Generic) X(3) X(5)
#define DECLARE_ROW_KERNELS(side)                         \
  PER_BUILD(MaxMinRowKernel, MaxMinRowMax##side##_8u_C4); \
  PER_BUILD(MaxMinRowKernel, MaxMinRowMin##side##_8u_C4);
#define DECLARE_COLUMN_KERNELS(side)                         \
  PER_BUILD(MaxMinColumnKernel, MaxMinColMax##side##_8u_C4); \
  PER_BUILD(MaxMinColumnKernel, MaxMinColMin##side##_8u_C4);
FOR_EACH_MAX_MIN_WIDTH(DECLARE_ROW_KERNELS)
FOR_EACH_MAX_MIN_HEIGHT(DECLARE_COLUMN_KERNELS)
#undef DECLARE_ROW_KERNELS
#undef DECLARE_COLUMN_KERNELS
PER_BUILD(MaxMinRowKernel, MaxMinRowCopy_8u_C4);
PER_BUILD(MaxMinColumnKernel, MaxMinColCopy_8u_C4);

// The kernels by mask side; entry 0 serves any side. Small and large refer to the image.
using MaxMinRowTable = MaxMinRowKernel* const[16];
using MaxMinColumnTable = MaxMinColumnKernel* const[8];
extern PER_BUILD(MaxMinRowTable, gMaxRowTableSmall);
extern PER_BUILD(MaxMinRowTable, gMinRowTableSmall);
extern PER_BUILD(MaxMinRowTable, gMaxRowTableLarge);
extern PER_BUILD(MaxMinRowTable, gMinRowTableLarge);
extern PER_BUILD(MaxMinRowTable, gMorphDilateRunTable);
extern PER_BUILD(MaxMinRowTable, gMorphErodeRunTable);
extern PER_BUILD(MaxMinColumnTable, gMaxColTable);
extern PER_BUILD(MaxMinColumnTable, gMinColTable);

// Row runs

// The whole path, with the shape and the work area of a state. It always succeeds.
using MorphRuns = Status(const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, int32_t width,
                         int32_t height, const MorphShape* shape, uint8_t* work);
PER_BUILD(MorphRuns, MorphDilateRuns);
PER_BUILD(MorphRuns, MorphErodeRuns);

// Its row loop: one kernel per run length, and a ring of height x lengthCount rows of the shape, `ringStep` apart.
using MorphRunRows = void(const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, int32_t width,
                          int32_t height, int32_t channels, const MorphShape* shape, MaxMinRowKernel* const* kernels,
                          uint8_t* ring, ptrdiff_t ringStep);
PER_BUILD(MorphRunRows, MorphDilateRunRows);
PER_BUILD(MorphRunRows, MorphErodeRunRows);

// General masks

// One output row. `src` is the top left of the first pixel's window; `table` is a state's dilation or erosion table.
using MorphMaskRow = void(const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t width, const uint8_t* table,
                          int32_t maskW, int32_t maskH);
PER_BUILD(MorphMaskRow, MorphDilateMaskRow_8u_C4);
PER_BUILD(MorphMaskRow, MorphErodeMaskRow_8u_C4);
PER_BUILD(MorphMaskRow, MorphDilateMaskRowKernel_8u_C4);
PER_BUILD(MorphMaskRow, MorphErodeMaskRowKernel_8u_C4);

// Copies, of all four bytes

// Any steps are taken, negative ones too.
using CopyImage = Status(const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, int32_t width,
                         int32_t height);
using CopyImageKernel = void(const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, ptrdiff_t rowBytes,
                             int32_t height);
PER_BUILD(CopyImage, CopyImage_8u_C4);
PER_BUILD(CopyImageKernel, CopyImageKernel_8u_C4);

// Copies the source to (left, top) of a larger image and fills the rest of it with the nearest source pixel.
using CopyBorderReplicate = Status(const uint8_t* src, int32_t srcStep, int32_t srcWidth, int32_t srcHeight,
                                   uint8_t* dst, int32_t dstStep, int32_t dstWidth, int32_t dstHeight, int32_t top,
                                   int32_t left);
PER_BUILD(CopyBorderReplicate, CopyBorderReplicate_8u_C4);

// The same for a rectangle, `sub`, that already lies at (left, top) of its image.
using ReplicateEdgeStrips = Status(uint8_t* sub, int32_t step, int32_t subWidth, int32_t subHeight, int32_t fullWidth,
                                   int32_t fullHeight, int32_t top, int32_t left);
PER_BUILD(ReplicateEdgeStrips, ReplicateEdgeStrips_8u_C4);

}  // namespace vantrel
