// Dilation and erosion: the checks, and the path for each kind of mask.
#include "primitives/morphology/parts.h"

namespace vantrel {
namespace {

// What tells a dilation from an erosion.
struct Operation {
  FilterMaxBorderSignature* rectangle;
  MorphRuns* rowRuns;
  MorphMaskRow* maskRow;
  int32_t MorphState::*table;
};

constexpr Operation kDilation = {IN_BUILD(FilterMaxBorder), IN_BUILD(MorphDilateRuns),
                                 IN_BUILD(MorphDilateMaskRow_8u_C4), &MorphState::dilationTable};
constexpr Operation kErosion = {IN_BUILD(FilterMinBorder), IN_BUILD(MorphErodeRuns), IN_BUILD(MorphErodeMaskRow_8u_C4),
                                &MorphState::erosionTable};

constexpr auto kCopyBorder = IN_BUILD(CopyBorderReplicate_8u_C4);
// AVX has no edge strips of its own.
#if BUILD_IS(Avx)
constexpr auto kReplicateEdgeStrips = ReplicateEdgeStrips_8u_C4_Sse41;
#else
constexpr auto kReplicateEdgeStrips = IN_BUILD(ReplicateEdgeStrips_8u_C4);
#endif

// One axis of a rectangle's work. An anchor outside the rectangle is moved onto its edge, and the source or the
// destination is shifted to make up for it. That leaves `length` pixels to filter.
struct ShiftedAxis {
  int32_t anchor, srcStart, dstStart, length;
};

ShiftedAxis shiftAxis(int32_t anchor, int32_t side, int32_t length) {
  const int32_t inside = clamp(anchor, 0, side - 1);
  const int32_t srcStart = clamp(inside - anchor, 0, length - 1), dstStart = clamp(anchor - inside, 0, length - 1);
  return {inside, srcStart, dstStart, length - srcStart - dstStart};
}

Status applyRectangle(const Operation& operation, const ImagePair& images, MorphState* state) {
  const ShiftedAxis x = shiftAxis(state->anchorX, state->maskW, images.width);
  const ShiftedAxis y = shiftAxis(state->anchorY, state->maskH, images.height);
  const uint8_t* src = rowAt(images.src, images.srcStep, y.srcStart) + 4 * x.srcStart;
  uint8_t* dst = rowAt(images.dst, images.dstStep, y.dstStart) + 4 * x.dstStart;
  const Status status = operation.rectangle(src, images.srcStep, dst, images.dstStep, x.length, y.length, state->maskW,
                                            state->maskH, x.anchor, y.anchor, partAt(state, state->workArea));
  if (status != StatusOk || (x.length == images.width && y.length == images.height)) return status;
  // The windows of the pixels left over lie beyond an edge of the source, where nothing changes any more.
  return kReplicateEdgeStrips(dst, images.dstStep, x.length, y.length, images.width, images.height, y.dstStart,
                              x.dstStart);
}

// Works in bands of maskH output rows, each from a bordered copy of its at most 2 x maskH - 1 source rows.
Status applyGeneralMask(const Operation& operation, const ImagePair& images, MorphState* state) {
  uint8_t* band = partAt(state, state->workArea);
  const uint8_t* table = partAt(state, state->*operation.table);
  const int32_t bandStep = state->borderedStride, bandWidth = state->anchorX + images.width + state->rightExtent;
  for (int32_t y = 0, rows; y < images.height; y += rows) {
    rows = minOf(state->maskH, images.height - y);
    const int32_t above = minOf(state->anchorY, y), below = minOf(state->bottomExtent, images.height - y - rows);
    const uint8_t* firstRow = rowAt(images.src, images.srcStep, y - above);
    kCopyBorder(firstRow, images.srcStep, images.width, above + rows + below, band, bandStep, bandWidth,
                rows + state->maskH - 1, state->anchorY - above, state->anchorX);
    for (int32_t i = 0; i < rows; ++i) {
      operation.maskRow(rowAt(band, bandStep, i), bandStep, rowAt(images.dst, images.dstStep, y + i), images.width,
                        table, state->maskW, state->maskH);
    }
  }
  return StatusOk;
}

Status apply(const Operation& operation, const ImagePair& images, int32_t borderType, MorphState* state) {
  const auto& [src, srcStep, dst, dstStep, width, height] = images;
  if (!src || !dst || !state) return StatusNullPointer;
  if (width < 1 || height < 1) return StatusBadSize;
  if (!rowsFitSteps(width, srcStep, dstStep)) return StatusBadStep;
  if (borderType != BorderReplicate) return StatusBadArgument;
  if (width > state->maxRoiWidth) return StatusBadSize;

  switch (state->kind) {
    case MorphMaskRectangle: return applyRectangle(operation, images, state);
    case MorphMaskRowRuns:
      return operation.rowRuns(src, srcStep, dst, dstStep, width, height, partAt<MorphShape>(state, state->shape),
                               partAt(state, state->workArea));
    case MorphMaskEmpty: return IN_BUILD(CopyImage_8u_C4)(src, srcStep, dst, dstStep, width, height);
    default: return applyGeneralMask(operation, images, state);
  }
}

}  // namespace

Status IN_BUILD(DilateImage)(const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, int32_t width,
                             int32_t height, int32_t borderType, MorphState* state) {
  return apply(kDilation, {src, srcStep, dst, dstStep, width, height}, borderType, state);
}

Status IN_BUILD(ErodeImage)(const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, int32_t width,
                            int32_t height, int32_t borderType, MorphState* state) {
  return apply(kErosion, {src, srcStep, dst, dstStep, width, height}, borderType, state);
}

}  // namespace vantrel
