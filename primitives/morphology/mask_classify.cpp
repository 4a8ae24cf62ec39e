// Sorts a mask into the cheapest kind that gives its exact result.
#include "primitives/morphology/parts.h"

namespace vantrel {
namespace {

// The cells of one mask row: `count` of them, in the columns begin … end - 1.
struct RowCells {
  int32_t begin, end, count;

  bool isOneRun() const { return count == end - begin; }
};

RowCells cellsOf(const uint8_t* row, int32_t maskW) {
  RowCells cells = {};
  for (int32_t x = 0; x < maskW; ++x) {
    if (!row[x]) continue;
    if (cells.count++ == 0) cells.begin = x;
    cells.end = x + 1;
  }
  return cells;
}

// The smallest rectangle around all cells, with `right` and `bottom` just outside it, and the number of cells.
struct Box {
  int32_t left, top, right, bottom;
  int64_t count;
};

Box boxOf(const uint8_t* mask, int32_t maskW, int32_t maskH) {
  Box box = {maskW, maskH, 0, 0, 0};
  for (int32_t y = 0; y < maskH; ++y) {
    const RowCells cells = cellsOf(rowAt(mask, maskW, y), maskW);
    if (cells.count == 0) continue;
    box = {minOf(box.left, cells.begin), minOf(box.top, y), maxOf(box.right, cells.end), y + 1,
           box.count + cells.count};
  }
  return box;
}

// Where a length stands, or belongs, among the shape's descending lengths.
int32_t placeOfLength(const MorphShape* shape, int32_t length) {
  const int32_t* lengths = partAt<int32_t>(shape, shape->runLengths);
  int32_t place = 0;
  while (place < shape->lengthCount && lengths[place] > length) ++place;
  return place;
}

// False if the length is known already with another anchor.
bool noteLength(MorphShape* shape, int32_t length, int32_t anchor) {
  int32_t *lengths = partAt<int32_t>(shape, shape->runLengths), *anchors = partAt<int32_t>(shape, shape->runAnchors);
  const int32_t place = placeOfLength(shape, length);
  if (place < shape->lengthCount && lengths[place] == length) return anchors[place] == anchor;
  for (int32_t i = shape->lengthCount++; i > place; --i) {
    lengths[i] = lengths[i - 1];
    anchors[i] = anchors[i - 1];
  }
  lengths[place] = length;
  anchors[place] = anchor;
  return true;
}

// Fills the shape's arrays from the rows of its box. False if these are no row runs.
bool collectRuns(const uint8_t* topRow, int32_t maskW, int32_t anchorX, MorphShape* shape) {
  const int32_t arrayBytes = 4 * shape->height;
  shape->rowOffsets = kMorphShapeBytes;
  shape->rowLengthIndex = shape->rowOffsets + arrayBytes;
  shape->runLengths = shape->rowLengthIndex + arrayBytes;
  shape->runAnchors = shape->runLengths + arrayBytes;

  int32_t* rowOffsets = partAt<int32_t>(shape, shape->rowOffsets);
  for (int32_t y = 0; y < shape->height; ++y) {
    const RowCells cells = cellsOf(rowAt(topRow, maskW, y), maskW);
    if (cells.count == 0) continue;
    const int32_t anchor = anchorX - cells.begin;
    if (!cells.isOneRun() || !isInside(anchor, cells.count) || !noteLength(shape, cells.count, anchor)) return false;
    rowOffsets[shape->rowCount++] = y;
  }
  int32_t* rowLengthIndex = partAt<int32_t>(shape, shape->rowLengthIndex);
  for (int32_t i = 0; i < shape->rowCount; ++i) {
    rowLengthIndex[i] = placeOfLength(shape, cellsOf(rowAt(topRow, maskW, rowOffsets[i]), maskW).count);
  }
  return true;
}

}  // namespace

MorphMaskKind IN_BUILD(MorphMaskClassify)(const uint8_t* mask, int32_t maskW, int32_t maskH, int32_t anchorX,
                                          int32_t anchorY, int32_t forceGeneral, MorphShape* shape) {
  *shape = {};
  const Box box = boxOf(mask, maskW, maskH);
  if (box.count == 0) {
    shape->width = shape->height = 1;
    return MorphMaskEmpty;
  }
  shape->width = box.right - box.left;
  shape->height = box.bottom - box.top;
  shape->anchorX = anchorX - box.left;
  shape->anchorY = anchorY - box.top;
  if (box.count == int64_t(shape->width) * shape->height) return MorphMaskRectangle;
  if (forceGeneral || !isInside(shape->anchorY, shape->height)) return MorphMaskGeneral;
  return collectRuns(rowAt(mask, maskW, box.top), maskW, anchorX, shape) ? MorphMaskRowRuns : MorphMaskGeneral;
}

}  // namespace vantrel
