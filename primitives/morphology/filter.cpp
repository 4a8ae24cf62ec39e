// The maximum and minimum filters: the kernel tables, the checks, and the choice of a row and a column kernel.
#include "primitives/morphology/parts.h"

namespace vantrel {

// SSE4.1 has no row kernels of its own but the copy.
#if BUILD_IS(Sse41)
#define ROW(op, side) MaxMinRow##op##side##_8u_C4_Sse2
#else
#define ROW(op, side) IN_BUILD(MaxMinRow##op##side##_8u_C4)
#endif
#define COLUMN(op, side) IN_BUILD(MaxMinCol##op##side##_8u_C4)

// The entries for the sides from 0 on. The row tables differ only in their kernels for the widths 8, 10, 12 and 14.
// clang-format off
#define ROW_TABLE(op, for8, for10, for12, for14) {                                               \
    ROW(op, Generic), IN_BUILD(MaxMinRowCopy_8u_C4), ROW(op, 2),      ROW(op, 3),                \
    ROW(op, 4),       ROW(op, 5),                    ROW(op, 6),      ROW(op, 7to8),             \
    ROW(op, for8),    ROW(op, 9to10),                ROW(op, for10),  ROW(op, 11to12),           \
    ROW(op, for12),   ROW(op, 13to14),               ROW(op, for14),  ROW(op, Wide)}
#define COLUMN_TABLE(op) {                                                                       \
    COLUMN(op, Generic), IN_BASE_BUILD(MaxMinColCopy_8u_C4), COLUMN(op, Generic), COLUMN(op, 3), \
    COLUMN(op, Generic), COLUMN(op, 5), COLUMN(op, Generic), COLUMN(op, Generic)}
// clang-format on

MaxMinRowTable IN_BUILD(gMaxRowTableSmall) = ROW_TABLE(Max, 7to8, 9to10, 11to12, 13to14);
MaxMinRowTable IN_BUILD(gMinRowTableSmall) = ROW_TABLE(Min, 7to8, 9to10, 11to12, 13to14);
MaxMinRowTable IN_BUILD(gMaxRowTableLarge) = ROW_TABLE(Max, Generic, Generic, Generic, Generic);
MaxMinRowTable IN_BUILD(gMinRowTableLarge) = ROW_TABLE(Min, Generic, Generic, Generic, Generic);
MaxMinRowTable IN_BUILD(gMorphDilateRunTable) = ROW_TABLE(Max, Generic, Generic, Generic, Generic);
MaxMinRowTable IN_BUILD(gMorphErodeRunTable) = ROW_TABLE(Min, Generic, Generic, Generic, Generic);
MaxMinColumnTable IN_BUILD(gMaxColTable) = COLUMN_TABLE(Max);
MaxMinColumnTable IN_BUILD(gMinColTable) = COLUMN_TABLE(Min);

namespace {

constexpr int64_t kSmallImagePixels = 4096;

struct KernelTables {
  MaxMinRowTable &smallRows, &largeRows;
  MaxMinColumnTable& columns;
};

// Drops the cells of one side that lie further from the anchor than the image is long: they only see its edge again.
void clipMask(int32_t& side, int32_t& anchor, int32_t length) {
  const int32_t after = minOf(side - 1 - anchor, length - 1);
  anchor = minOf(anchor, length - 1);
  side = anchor + 1 + after;
}

Status filterImage(const KernelTables& tables, const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep,
                   int32_t width, int32_t height, int32_t maskW, int32_t maskH, int32_t anchorX, int32_t anchorY,
                   uint8_t* buffer) {
  if (!src || !dst || !buffer) return StatusNullPointer;
  if (width < 1 || height < 1) return StatusBadSize;
  if (maskW < 1 || maskH < 1) return StatusBadMaskSize;
  if (!isInside(anchorX, maskW) || !isInside(anchorY, maskH)) return StatusBadAnchor;
  if (!rowsFitSteps(width, srcStep, dstStep)) return StatusBadStep;

  clipMask(maskW, anchorX, width);
  clipMask(maskH, anchorY, height);
  MaxMinRowTable& rows = int64_t(width) * height <= kSmallImagePixels ? tables.smallRows : tables.largeRows;
  MaxMinColumnKernel* columnKernel = kernelFor(tables.columns, maskH, height);
  columnKernel(src, srcStep, dst, dstStep, width, height, 4, maskW, maskH, anchorX, anchorY,
               kernelFor(rows, maskW, width), alignUp(buffer, kBlockAlignment));
  return StatusOk;
}

}  // namespace

#define DEFINE_FILTER(op)                                                                                           \
  Status IN_BUILD(Filter##op##Border)(const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep,           \
                                      int32_t width, int32_t height, int32_t maskW, int32_t maskH, int32_t anchorX, \
                                      int32_t anchorY, uint8_t* buffer) {                                           \
    return filterImage({IN_BUILD(g##op##RowTableSmall), IN_BUILD(g##op##RowTableLarge), IN_BUILD(g##op##ColTable)}, \
                       src, srcStep, dst, dstStep, width, height, maskW, maskH, anchorX, anchorY, buffer);          \
  }
DEFINE_FILTER(Max)
DEFINE_FILTER(Min)

}  // namespace vantrel
