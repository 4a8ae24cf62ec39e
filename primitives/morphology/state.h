// The morphology state: one block that holds an analysed mask and the work memory of the path that serves it.
#pragma once

#include "primitives/core/pixels.h"
#include "primitives/morphology/morphology.h"

namespace vantrel {

// A run is a stretch of cells in one row of the mask.
enum MorphMaskKind : int32_t {
  MorphMaskGeneral,    // none of the others: every cell is visited for every pixel
  MorphMaskRectangle,  // one solid rectangle, wherever the anchor is: the separable filter
  MorphMaskRowRuns,    // at most one run a row, through the anchor's column, equal lengths in equal columns, and the
                       // anchor's row neither above nor below them all: one row filter per length
  MorphMaskEmpty,      // a copy
};

enum MorphDataType : int32_t { MorphData8u = 1, MorphData32f = 13 };

// The box around a mask's cells. Only MorphMaskRowRuns has the fields from rowCount on.
struct MorphShape {
  int32_t width, height, anchorX, anchorY;
  int32_t rowCount, lengthCount;  // rows with a run; different run lengths
  // Arrays of int32_t, as offsets from the shape.
  int32_t rowOffsets, rowLengthIndex;  // per run: its row in the box, and where runLengths has its length
  int32_t runLengths, runAnchors;      // per length, longest first: the length, and the anchor's column in such a run
};

struct MorphState {
  // The parts of the block, as offsets from the state; 0 where the kind has none. A table has one entry per cell.
  int32_t maskCopy, erosionTable, dilationTable, workArea, shape;
  int32_t maskW, maskH, anchorX, anchorY;             // for a rectangle and for row runs: those of the shape
  int32_t rightExtent, bottomExtent, borderedStride;  // for a general mask: cells beyond the anchor; work row step
  int32_t totalBytes, dataType, channels, maxRoiWidth, reserved;
  MorphMaskKind kind;
};

// The room that these take in a block.
constexpr int32_t kMorphStateBytes = 80, kMorphBoxBytes = 32, kMorphShapeBytes = 48, kMorphCellBytes = 16;
static_assert(sizeof(MorphState) == 72 && sizeof(MorphShape) == 40);

namespace {

// The part that lies `offset` bytes into a state or a shape.
template <class Part = uint8_t>
Part* partAt(const void* owner, int32_t offset) {
  return (Part*)((const uint8_t*)owner + offset);
}

}  // namespace

// Finds a mask's kind and, unless it is general, its shape. `shape` has room for kMorphShapeBytes + 16 x maskH bytes.
// With `forceGeneral`, row runs count as general.
using MorphMaskClassifier = MorphMaskKind(const uint8_t* mask, int32_t maskW, int32_t maskH, int32_t anchorX,
                                          int32_t anchorY, int32_t forceGeneral, MorphShape* shape);
PER_BUILD(MorphMaskClassifier, MorphMaskClassify);

enum MorphInitMode : int32_t {
  MorphInitSizeOnly,      // stores the block's size in *pSize
  MorphInitCallerMemory,  // builds the state in *pState, a block of that size at a multiple of 4
  MorphInitAllocate,      // stores a new block in *pState
};

// MorphStateCreate for 1, 3 or 4 channels of either type. Only states of four 8-bit channels dilate and erode.
using MorphStateInitializer = Status(int32_t dataType, int32_t channels, int32_t roiWidth, const uint8_t* mask,
                                     int32_t maskW, int32_t maskH, int32_t anchorX, int32_t anchorY,
                                     MorphState** pState, int32_t* pSize, int32_t mode, int32_t forceGeneral);
PER_BUILD(MorphStateInitializer, MorphStateInit);

// The work memory of a rectangle for pixels of other sizes than four bytes.
PER_BUILD(GetFilterMaxBufferSizeSignature, MaxMinBufferSize_8u_C1);
PER_BUILD(GetFilterMaxBufferSizeSignature, MaxMinBufferSize_8u_C3);
PER_BUILD(GetFilterMaxBufferSizeSignature, MaxMinBufferSize_32f_C3);
PER_BUILD(GetFilterMaxBufferSizeSignature, MaxMinBufferSize_32f_C4);

// That of row runs. It checks only that the size fits int32_t.
using MorphStateSizeQuery = Status(int32_t roiWidth, int32_t rectW, int32_t rectH, int32_t lengthCount,
                                   int32_t dataType, int32_t channels, int32_t* pSize);
PER_BUILD(MorphStateSizeQuery, MorphStateSize);

}  // namespace vantrel
