// The Sobel column passes.
#include "primitives/edges/sobel_passes.h"
#include "primitives/edges/sobel_taps.h"

namespace vantrel {
namespace {

// After Split181: twice the four diagonal neighbours, less eight times the pixel.
struct SplitCombine3 {
  static void down(const int16_t* const* rows, int16_t* dst, ptrdiff_t width) {
    const int16_t* halves[] = {rows[0], rows[1] + paddedWidth(width), rows[2]};
    Taps<2, -1, 2>::down(halves, dst, width);
  }
};

struct Smooth5Accumulate {
  static void down(const int16_t* const* rows, int16_t* dst, ptrdiff_t width) { Smooth5::down<true>(rows, dst, width); }
};

}  // namespace

#define DEFINE_COLUMN_PASS(name)                                                                                     \
  void IN_BUILD(SobelColPass##name)(const int16_t* const* window, int16_t* dst, int32_t dstStepElems, int32_t width, \
                                    int32_t rowCount, uint8_t* /*work*/, int32_t /*inCache*/) {                      \
    for (ptrdiff_t y = 0; y < rowCount; ++y) name::down(window + y, dst + y * dstStepElems, width);                  \
  }
FOR_EACH_SOBEL_COLUMN_PASS(DEFINE_COLUMN_PASS)

}  // namespace vantrel
