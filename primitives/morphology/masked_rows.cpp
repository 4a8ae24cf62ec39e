// The rows of a dilation or erosion by a general mask. Every cell is visited; its table entry decides if it counts.
#include "primitives/morphology/parts.h"

namespace vantrel {
namespace {

// The extremes of as many neighbouring windows as Load takes pixels.
template <class Op, __m128i Load(const void*)>
__m128i foldWindows(const uint8_t* topLeft, int32_t step, const uint8_t* entry, int32_t maskW, int32_t maskH) {
  __m128i extreme = neutralPixels<Op>();
  for (int32_t i = 0; i < maskH; ++i) {
    const uint8_t* row = rowAt(topLeft, step, i);
    for (ptrdiff_t j = 0; j < maskW; ++j, entry += kMorphCellBytes) {
      extreme = Op::of(extreme, Op::masked(Load(row + 4 * j), load16(entry)));
    }
  }
  return extreme;
}

template <class Op>
void maskRow(const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t width, const uint8_t* table, int32_t maskW,
             int32_t maskH) {
  ptrdiff_t x = 0;
  for (; x + 4 <= width; x += 4) {
    store16(dst + 4 * x, foldWindows<Op, load16>(src + 4 * x, srcStep, table, maskW, maskH));
  }
  for (; x < width; ++x) store4(dst + 4 * x, foldWindows<Op, load4>(src + 4 * x, srcStep, table, maskW, maskH));
}

}  // namespace

#define DEFINE_ROW(name, body)                                                                                \
  void IN_BUILD(name)(const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t width, const uint8_t* table, \
                      int32_t maskW, int32_t maskH) {                                                         \
    body(src, srcStep, dst, width, table, maskW, maskH);                                                      \
  }
DEFINE_ROW(MorphDilateMaskRowKernel_8u_C4, maskRow<Max>)
DEFINE_ROW(MorphErodeMaskRowKernel_8u_C4, maskRow<Min>)
DEFINE_ROW(MorphDilateMaskRow_8u_C4, IN_BUILD(MorphDilateMaskRowKernel_8u_C4))
DEFINE_ROW(MorphErodeMaskRow_8u_C4, IN_BUILD(MorphErodeMaskRowKernel_8u_C4))

}  // namespace vantrel
