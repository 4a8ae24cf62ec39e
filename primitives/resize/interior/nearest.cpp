// Nearest neighbour: every destination pixel is a copy, bit for bit, of one source pixel.
#include "primitives/core/pixels.h"
#include "primitives/resize/arithmetic.h"
#include "primitives/resize/interior/interior.h"

namespace vantrel {
namespace {

// Copies pixels row by row through the two index tables of `interior`, without arithmetic on their
// values. The macros below turn each pairing of element type and layout into a named function for
// the table.
template <class T, int Channels>
void copyNearest(const ResizeInterior& interior) {
  const ptrdiff_t pitch = strideOf<Channels>(interior.stride), width = interior.width;
  const int32_t* xIndex = interior.xIndex;
  for (ptrdiff_t y = 0; y < interior.height; ++y) {
    // yIndex holds the row's offset in elements, not a row number, so no step multiplies it.
    const T* srcRow = static_cast<const T*>(interior.pSrc) + interior.yIndex[y];
    T* dstRow = static_cast<T*>(interior.pDst) + y * interior.dstStep;
    // With three channels at stride 4, pixel 2 fills elements 8 to 10 and leaves 11 untouched.
    for (ptrdiff_t x = 0; x < width; ++x) memcpy(dstRow + x * pitch, srcRow + xIndex[x], Channels * sizeof(T));
  }
}

}  // namespace

#define DEFINE_NEAREST(type, layout)                                                       \
  void IN_BUILD(ResizeNearestInterior_##type##_##layout)(const ResizeInterior& interior) { \
    copyNearest<Element_##type, layout::kChannels>(interior);                              \
  }
#define DEFINE_LAYOUTS(type) DEFINE_NEAREST(type, C1) DEFINE_NEAREST(type, C3) DEFINE_NEAREST(type, C4)
DEFINE_LAYOUTS(8u)
DEFINE_LAYOUTS(16u)
DEFINE_LAYOUTS(32f)
DEFINE_LAYOUTS(64f)

}  // namespace vantrel
