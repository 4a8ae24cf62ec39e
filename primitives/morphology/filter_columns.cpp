// The vertical pass of the maximum and minimum filters. It reads each source row before it writes that row of the
// destination, and never again, so the two may be one image.
#include "primitives/morphology/parts.h"

namespace vantrel {
namespace {

// The rows under the mask, filtered horizontally, in a ring of maskH slots. Output row y has its top row in slot
// y mod maskH and its bottom row in the slot before that.
struct RowRing {
  const uint8_t* src;
  int32_t srcStep, width, height, maskW, maskH, anchorX, anchorY;
  MaxMinRowKernel* rowKernel;
  uint8_t* buffers;

  uint8_t* slot(ptrdiff_t index) const { return rowAt(buffers, bufferStep(width), index); }
  uint8_t* spare() const { return slot(maskH); }
};

template <class Op>
void fillNeutral(uint8_t* row, int32_t width) {
  memset(row, Op::kNeutral, 4 * size_t(width));
}

// Brings in the bottom row of output row y and returns its slot. Rows outside the image can't change the result.
template <class Op>
const uint8_t* advance(const RowRing& ring, ptrdiff_t y) {
  const ptrdiff_t bottom = y + ring.maskH - 1, row = bottom - ring.anchorY;
  uint8_t* slot = ring.slot(bottom % ring.maskH);
  if (row >= 0 && row < ring.height) {
    ring.rowKernel(rowAt(ring.src, ring.srcStep, row), slot, ring.width, ring.maskW, ring.anchorX);
  } else {
    fillNeutral<Op>(slot, ring.width);
  }
  return slot;
}

// Three operations a row for any height. Output rows come in blocks of maskH. At a block's first row each slot takes in
// those below it; a later row then is its top slot and the extreme of the rows that came since, kept in the spare row.
template <class Op>
void combineInBlocks(const RowRing& ring, int32_t top, const uint8_t* newest, uint8_t* dst) {
  if (top == 0) {
    for (int32_t i = ring.maskH - 2; i > 0; --i) {
      combineRows<Op>(ring.slot(i), ring.width, ring.slot(i), ring.slot(i + 1));
    }
    combineRows<Op>(dst, ring.width, ring.slot(0), ring.slot(1));
    fillNeutral<Op>(ring.spare(), ring.width);
  } else {
    combineRows<Op>(ring.spare(), ring.width, ring.spare(), newest);
    combineRows<Op>(dst, ring.width, ring.spare(), ring.slot(top));
  }
}

template <class Op>
[[gnu::noinline]] void filterColumns(const RowRing& ring, uint8_t* dst, int32_t dstStep) {
  const auto combineSlots = [&](uint8_t* row, auto... index) { combineRows<Op>(row, ring.width, ring.slot(index)...); };
  for (ptrdiff_t y = 1 - ring.maskH; y < 0; ++y) advance<Op>(ring, y);
  for (int32_t y = 0; y < ring.height; ++y) {
    const uint8_t* newest = advance<Op>(ring, y);
    uint8_t* row = rowAt(dst, dstStep, y);
    // A few rows are combined faster in one sweep.
    switch (ring.maskH) {
      case 1: combineSlots(row, 0); break;
      case 2: combineSlots(row, 0, 1); break;
      case 3: combineSlots(row, 0, 1, 2); break;
      case 4: combineSlots(row, 0, 1, 2, 3); break;
      case 5: combineSlots(row, 0, 1, 2, 3, 4); break;
      default: combineInBlocks<Op>(ring, y % ring.maskH, newest, row);
    }
  }
}

}  // namespace

// filterColumns finds the best loop for a height by itself, so it is behind all names.
#define DEFINE_KERNEL(Op, side)                                                                                  \
  void IN_BUILD(MaxMinCol##Op##side##_8u_C4)(const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, \
                                             int32_t width, int32_t height, int32_t /*channels*/, int32_t maskW, \
                                             int32_t maskH, int32_t anchorX, int32_t anchorY,                    \
                                             MaxMinRowKernel* rowKernel, uint8_t* rowBuffers) {                  \
    filterColumns<Op>({src, srcStep, width, height, maskW, maskH, anchorX, anchorY, rowKernel, rowBuffers}, dst, \
                      dstStep);                                                                                  \
  }
#define DEFINE_KERNELS(side) DEFINE_KERNEL(Max, side) DEFINE_KERNEL(Min, side)
FOR_EACH_MAX_MIN_HEIGHT(DEFINE_KERNELS)

#if IS_BASE_BUILD
void IN_BUILD(MaxMinColCopy_8u_C4)(const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, int32_t width,
                                   int32_t height, int32_t /*channels*/, int32_t maskW, int32_t /*maskH*/,
                                   int32_t anchorX, int32_t /*anchorY*/, MaxMinRowKernel* rowKernel,
                                   uint8_t* /*rowBuffers*/) {
  for (int32_t y = 0; y < height; ++y) rowKernel(rowAt(src, srcStep, y), rowAt(dst, dstStep, y), width, maskW, anchorX);
}
#endif

}  // namespace vantrel
