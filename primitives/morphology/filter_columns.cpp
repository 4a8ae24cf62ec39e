// The vertical pass of the maximum and minimum filters. It reads each source row before it writes that row of the
// destination, and never again, so the two may be one image.
#include "primitives/morphology/parts.h"

namespace vantrel {
namespace {

template <class Op>
void fillNeutral(uint8_t* row, int32_t width) {
  memset(row, Op::kNeutral, 4 * size_t(width));
}

// The latest maskH + 1 source rows, filtered horizontally. They are numbered from the top of the first window, so that
// output row y is the extreme of rows y … y + maskH - 1.
template <class Op>
struct RowRing {
  const uint8_t* src;
  int32_t srcStep, width, height, maskW, maskH, anchorX, anchorY;
  MaxMinRowKernel* rowKernel;
  uint8_t* buffers;

  uint8_t* row(ptrdiff_t number) const { return rowAt(buffers, bufferStep(width), number % (maskH + 1)); }
  uint8_t* spare() const { return rowAt(buffers, bufferStep(width), maskH + 1); }

  // Rows outside the image can't change the result.
  void bringIn(ptrdiff_t number) const {
    const ptrdiff_t y = number - anchorY;
    if (y >= 0 && y < height) {
      rowKernel(rowAt(src, srcStep, y), row(number), width, maskW, anchorX);
    } else {
      fillNeutral<Op>(row(number), width);
    }
  }
};

// Output rows y and y + 1 in one sweep. Their windows share all rows but the first and the last.
template <class Op, int MaskH>
void combinePair(const RowRing<Op>& ring, ptrdiff_t y, uint8_t* upper, uint8_t* lower) {
  const uint8_t* rows[MaskH + 1];
  for (int i = 0; i <= MaskH; ++i) rows[i] = ring.row(y + i);
  const auto combine = [&](ptrdiff_t at, auto load, auto store) {
    __m128i shared = neutralPixels<Op>();
    for (int i = 1; i < MaskH; ++i) shared = Op::of(shared, load(rows[i] + at));
    store(upper + at, Op::of(shared, load(rows[0] + at)));
    store(lower + at, Op::of(shared, load(rows[MaskH] + at)));
  };
  const ptrdiff_t end = 4 * ptrdiff_t(ring.width), vectorEnd = end & -16;
#pragma GCC unroll 4
  for (ptrdiff_t at = 0; at < vectorEnd; at += 16) combine(at, load16, store16);
  for (ptrdiff_t at = vectorEnd; at < end; at += 4) combine(at, load4, store4);
}

// The fastest way for low masks.
template <class Op, int MaskH>
void filterInPairs(const RowRing<Op>& ring, uint8_t* dst, int32_t dstStep) {
  for (ptrdiff_t y = 0; y < ring.height; y += 2) {
    ring.bringIn(y + MaskH - 1);
    ring.bringIn(y + MaskH);
    // Below an odd last row, the output goes to a ring row that is done with.
    uint8_t* lower = y + 1 < ring.height ? rowAt(dst, dstStep, y + 1) : ring.row(y);
    combinePair<Op, MaskH>(ring, y, rowAt(dst, dstStep, y), lower);
  }
}

// Three operations a row for any height. Output rows come in blocks of maskH. At a block's first row each ring row
// takes in those below it; a later window then is its top row and the rows that came since, gathered in the spare row.
template <class Op>
void filterInBlocks(const RowRing<Op>& ring, uint8_t* dst, int32_t dstStep) {
  for (ptrdiff_t y = 0; y < ring.height; ++y) {
    const ptrdiff_t bottom = y + ring.maskH - 1;
    ring.bringIn(bottom);
    if (y % ring.maskH == 0) {
      for (ptrdiff_t i = bottom - 1; i > y; --i) combineRows<Op>(ring.row(i), ring.width, ring.row(i), ring.row(i + 1));
      combineRows<Op>(rowAt(dst, dstStep, y), ring.width, ring.row(y), ring.row(y + 1));
      fillNeutral<Op>(ring.spare(), ring.width);
    } else {
      combineRows<Op>(ring.spare(), ring.width, ring.spare(), ring.row(bottom));
      combineRows<Op>(rowAt(dst, dstStep, y), ring.width, ring.spare(), ring.row(y));
    }
  }
}

template <class Op>
[[gnu::noinline]] void filterColumns(const RowRing<Op>& ring, uint8_t* dst, int32_t dstStep) {
  for (int32_t number = 0; number < ring.maskH - 1; ++number) ring.bringIn(number);
  switch (ring.maskH) {
    case 1: return filterInPairs<Op, 1>(ring, dst, dstStep);
    case 2: return filterInPairs<Op, 2>(ring, dst, dstStep);
    case 3: return filterInPairs<Op, 3>(ring, dst, dstStep);
    case 4: return filterInPairs<Op, 4>(ring, dst, dstStep);
    case 5: return filterInPairs<Op, 5>(ring, dst, dstStep);
    case 6: return filterInPairs<Op, 6>(ring, dst, dstStep);
    case 7: return filterInPairs<Op, 7>(ring, dst, dstStep);
    default: return filterInBlocks(ring, dst, dstStep);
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
