// Sizes, builds and releases morphology states. After the state's fields a block holds, by kind:
//   general     mask copy, erosion table, dilation table, work area; all at multiples of 16
//   rectangle   the shape's box, mask copy, work area
//   row runs    shape, its four arrays, mask copy, work area
//   empty       mask copy
#include <cfloat>

#include "primitives/morphology/parts.h"

namespace vantrel {
namespace {

// A caller's mask and what it is for.
struct Request {
  int32_t dataType, channels, roiWidth;
  const uint8_t* mask;
  int32_t maskW, maskH, anchorX, anchorY;

  // Widened before multiplying, because the product of two int32_t sides may not fit int32_t.
  int64_t cells() const { return int64_t(maskW) * maskH; }
  // Whole blocks of 16 keep the parts behind the mask copy at multiples of 16 if the copy starts
  // at one: 3 x 3 cells take 16 bytes.
  int64_t paddedCells() const { return roundUp(cells(), 16); }
  int32_t pixelBytes() const { return pixelBytesOf(dataType, channels); }
  // Room for a row with its border, in bytes: 100 four-byte pixels and a mask 5 wide give 420,
  // rounded up to 432.
  int64_t borderedStride() const { return roundUp((int64_t(roiWidth) + maskW) * pixelBytes(), 16); }
};

// Small masks for float pixels of several channels take the general path.
bool isWorthRowRuns(const Request& request) {
  if (request.dataType != MorphData32f || request.channels == 1) return true;
  // Counts the caller's whole mask, zeros included: with three channels, 4 x 4 cells stay general
  // and 5 x 4 may become row runs.
  return request.cells() >= (request.channels == 3 ? 17 : 49);
}

// Sizes

// Stands for any size that doesn't fit int32_t.
constexpr int64_t kTooLarge = int64_t(INT32_MAX) + 1;

GetFilterMaxBufferSizeSignature* bufferSizeQuery(int32_t pixelBytes) {
  switch (pixelBytes) {
    case 1: return IN_BASE_BUILD(MaxMinBufferSize_8u_C1);
    case 3: return IN_BASE_BUILD(MaxMinBufferSize_8u_C3);
    case 12: return IN_BASE_BUILD(MaxMinBufferSize_32f_C3);
    case 16: return IN_BASE_BUILD(MaxMinBufferSize_32f_C4);
    // Four bytes are either four 8-bit channels or one float channel; the size depends only on the
    // bytes.
    default: return IN_BASE_BUILD(GetFilterMaxBufferSize);
  }
}

// The work area of a rectangle or of row runs.
int64_t workBytes(const Request& request, MorphMaskKind kind, const MorphShape& shape) {
  int32_t bytes = 0;
  const Status status =
      kind == MorphMaskRectangle
          ? bufferSizeQuery(request.pixelBytes())(request.roiWidth, shape.width, shape.height, &bytes)
          : IN_BASE_BUILD(MorphStateSize)(request.roiWidth, shape.width, shape.height, shape.lengthCount,
                                          request.dataType, request.channels, &bytes);
  // A failed query turns into a size that can't pass the int32_t check in MorphStateInit, so no
  // status has to travel through the sums.
  return status == StatusOk ? bytes : kTooLarge;
}

int32_t shapeBytes(MorphMaskKind kind, const MorphShape& shape) {
  // Two arrays have an entry per run and two an entry per length, hence 8 bytes for each. Three
  // runs of two lengths take 48 + 8 * 5 = 88 bytes. This must agree with where packRuns ends, as
  // the mask copy follows directly.
  return kind == MorphMaskRectangle ? kMorphBoxBytes : kMorphShapeBytes + 8 * (shape.rowCount + shape.lengthCount);
}

int64_t blockBytes(const Request& request, MorphMaskKind kind, const MorphShape& shape) {
  const int64_t common = kMorphStateBytes + request.paddedCells();
  if (kind == MorphMaskEmpty) return common;
  if (kind != MorphMaskGeneral) return common + shapeBytes(kind, shape) + workBytes(request, kind, shape);
  // The extra 16 bytes pay for moving the first part up to a multiple of 16, since a caller's
  // block may start at any multiple of 4.
  const int64_t alignment = 16, tables = 2 * kMorphCellBytes * request.paddedCells();
  // The cap on the stride keeps this product within int64_t.
  return common + alignment + tables + 2 * minOf(request.borderedStride(), kTooLarge) * request.maskH;
}

// Contents

// The table entry that lets a cell through a dilation and keeps it out of an erosion, or, if not `high`, the reverse.
__m128i cellEntry(int32_t dataType, bool high) {
  // For bytes the entry is a bit mask. Min::masked ors it in, so 255 makes a cell lose and 0
  // leaves the pixel as it is; Max::masked does the reverse with an and.
  return dataType == MorphData32f ? _mm_castps_si128(_mm_set1_ps(high ? FLT_MAX : -FLT_MAX))
                                  : _mm_set1_epi8(high ? -1 : 0);
}

void layOutGeneral(MorphState* state, const Request& request) {
  const int32_t cells = int32_t(request.paddedCells());
  // Aligns the address, not the offset, so the offset depends on where the block lies. In a block
  // 4 bytes past a multiple of 16, the copy starts at 92 instead of 80.
  state->maskCopy = int32_t(alignUp(partAt(state, kMorphStateBytes), 16) - partAt(state, 0));
  state->erosionTable = state->maskCopy + cells;
  state->dilationTable = state->erosionTable + kMorphCellBytes * cells;
  state->workArea = state->dilationTable + kMorphCellBytes * cells;
  state->anchorX = request.anchorX;
  state->anchorY = request.anchorY;
  state->rightExtent = request.maskW - request.anchorX - 1;
  state->bottomExtent = request.maskH - request.anchorY - 1;
  state->borderedStride = int32_t(request.borderedStride());
  // Entries follow the mask row by row without gaps, the order in which foldWindows steps through
  // them.
  for (int32_t i = 0; i < request.cells(); ++i) {
    store16(partAt(state, state->erosionTable + kMorphCellBytes * i), cellEntry(request.dataType, !request.mask[i]));
    store16(partAt(state, state->dilationTable + kMorphCellBytes * i), cellEntry(request.dataType, request.mask[i]));
  }
}

// Copies a shape of row runs, closing the gaps between its arrays.
void packRuns(const MorphShape& from, MorphShape* to) {
  // The classifier spaces its arrays for one entry per box row; here each takes only the entries
  // in use. Three runs of two lengths put them at 48, 60, 72 and 80. The offsets are set after the
  // struct is copied, which would otherwise bring back the old ones.
  int32_t end = kMorphShapeBytes;
  const auto append = [&](int32_t array, int32_t count) {
    const int32_t offset = end;
    memcpy(partAt(to, offset), partAt(&from, array), 4 * count);
    end += 4 * count;
    return offset;
  };
  *to = from;
  to->rowOffsets = append(from.rowOffsets, from.rowCount);
  to->rowLengthIndex = append(from.rowLengthIndex, from.rowCount);
  to->runLengths = append(from.runLengths, from.lengthCount);
  to->runAnchors = append(from.runAnchors, from.lengthCount);
}

void layOutShaped(MorphState* state, const Request& request, const MorphShape& shape) {
  state->shape = kMorphStateBytes;
  state->maskCopy = state->shape + shapeBytes(state->kind, shape);
  state->workArea = state->maskCopy + int32_t(request.paddedCells());
  // Replaces the caller's sides from fillState with those of the box. A rectangle's anchor may lie
  // outside it: cells from column 3 on and an anchor in column 1 give anchorX = -2.
  state->maskW = shape.width;
  state->maskH = shape.height;
  state->anchorX = shape.anchorX;
  state->anchorY = shape.anchorY;
  if (state->kind == MorphMaskRectangle) {
    // Only the first 32 bytes of the shape are stored. Its last two fields would fall into the
    // mask copy, so they must not be read for a rectangle.
    memcpy(partAt(state, state->shape), &shape, kMorphBoxBytes);
  } else {
    packRuns(shape, partAt<MorphShape>(state, state->shape));
  }
}

void fillState(MorphState* state, int32_t bytes, const Request& request, MorphMaskKind kind, const MorphShape& shape) {
  *state = {};
  state->maskW = request.maskW;
  state->maskH = request.maskH;
  state->totalBytes = bytes;
  state->dataType = request.dataType;
  state->channels = request.channels;
  state->maxRoiWidth = request.roiWidth;
  state->reserved = -1;
  // Must be set before the layout, which reads it from the state.
  state->kind = kind;
  switch (kind) {
    case MorphMaskGeneral: layOutGeneral(state, request); break;
    // No shape is stored, and both offsets name the mask copy; check the kind before following
    // `shape`.
    case MorphMaskEmpty: state->maskCopy = state->shape = kMorphStateBytes; break;
    default: layOutShaped(state, request, shape);
  }
  // Comes last because the layout sets maskCopy. The whole mask of the request is copied, even
  // where state->maskW and maskH describe a smaller box.
  memcpy(partAt(state, state->maskCopy), request.mask, request.cells());
}

}  // namespace

// Sizing and building run the same analysis, so a block sized with the same arguments fits.
// *pState changes only on success.
Status IN_BUILD(MorphStateInit)(int32_t dataType, int32_t channels, int32_t roiWidth, const uint8_t* mask,
                                int32_t maskW, int32_t maskH, int32_t anchorX, int32_t anchorY, MorphState** pState,
                                int32_t* pSize, int32_t mode, int32_t forceGeneral) {
  if (!mask) return StatusNullPointer;
  if (roiWidth < 1 || maskW < 1 || maskH < 1) return StatusBadSize;
  if (!isInside(anchorX, maskW) || !isInside(anchorY, maskH)) return StatusBadAnchor;
  WorkMemory work;
  // Room for four int32_t arrays with one entry per mask row, the most that collectRuns fills.
  auto* shape = reinterpret_cast<MorphShape*>(work.take(kMorphShapeBytes + 16 * int64_t(maskH)));
  if (!shape) return StatusNoMemory;
  if (mode == MorphInitSizeOnly ? !pSize : !pState) return StatusNullPointer;
  if (mode == MorphInitCallerMemory && !*pState) return StatusNullPointer;

  const Request request = {dataType, channels, roiWidth, mask, maskW, maskH, anchorX, anchorY};
  // Forcing the general path affects row runs only; empty masks and rectangles keep their kinds.
  const MorphMaskKind kind = IN_BUILD(MorphMaskClassify)(mask, maskW, maskH, anchorX, anchorY,
                                                         forceGeneral || !isWorthRowRuns(request), shape);
  const int64_t bytes = blockBytes(request, kind, *shape);
  if (!fitsInt32(bytes)) return StatusNoMemory;
  if (mode == MorphInitSizeOnly) {
    *pSize = int32_t(bytes);
    return StatusOk;
  }

  MorphState* state = mode == MorphInitCallerMemory ? *pState : static_cast<MorphState*>(MemAllocAligned(bytes));
  if (!state) return StatusNoMemory;
  fillState(state, int32_t(bytes), request, kind, *shape);
  *pState = state;
  return StatusOk;
}

Status IN_BUILD(MorphStateCreate)(int32_t roiWidth, const uint8_t* mask, int32_t maskW, int32_t maskH, int32_t anchorX,
                                  int32_t anchorY, MorphState** pState) {
  return IN_BUILD(MorphStateInit)(MorphData8u, 4, roiWidth, mask, maskW, maskH, anchorX, anchorY, pState, nullptr,
                                  MorphInitAllocate, 0);
}

#if IS_BASE_BUILD
// Only for states from MorphInitAllocate, whose block comes from MemAllocAligned; one in caller
// memory stays with the caller. Null is an error here, not a no-op.
Status IN_BUILD(MorphStateFree)(MorphState* state) {
  if (!state) return StatusNullPointer;
  MemFreeAligned(state);
  return StatusOk;
}
#endif

}  // namespace vantrel
