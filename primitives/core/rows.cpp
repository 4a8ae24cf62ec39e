// Row copies and fills.
#include "primitives/core/rows.h"

#include "primitives/core/simd.h"

namespace vantrel {
namespace {

// Copies, spreads, gathers and fills the elements of one row. The colour copy of four-byte pixels
// runs through mapPixels in vectors; the rest are memcpy calls and plain loops. Macros make the
// fills and the masked versions from two templates with the element size fixed, so that each
// memcpy in them has a constant size.
template <int Size>
void fillElements(const uint8_t* __restrict element, uint8_t* __restrict dst, ptrdiff_t bytes) {
  // Only whole elements are written: 10 bytes of 4-byte elements fill 8 and leave the last 2 as
  // they were.
  for (ptrdiff_t i = 0; i + Size <= bytes; i += Size) memcpy(dst + i, element, Size);
}

// With a source stride of 0 the copy is a fill.
template <int Size, int SrcStride>
void copyMasked(const uint8_t* src, uint8_t* dst, ptrdiff_t elements, const uint8_t* mask) {
  for (ptrdiff_t i = 0; i < elements; ++i) {
    // The mask has one byte for each element, whatever its size: with 3-byte elements, mask[2]
    // decides on bytes 6 to 8.
    if (mask[i]) memcpy(dst + i * Size, src + i * SrcStride, Size);
  }
}

}  // namespace

void IN_BUILD(CopyColorBytes_8u_AC4)(const uint8_t* src, uint8_t* dst, ptrdiff_t count) {
  // mapPixels passes the destination's pixels first, while keepFourth wants them second. The
  // fourth bytes are read and written back unchanged.
  const auto copyColors = [](__m128i old, __m128i colors) { return keepFourth(colors, old); };
  mapPixels(dst, count / 4, copyColors, src);
}

void IN_BUILD(CopyColorWords_16u_AC4)(const uint8_t* src, uint8_t* dst, ptrdiff_t count) {
  // Six of a pixel's eight bytes are copied, so the fourth word isn't even rewritten.
  for (ptrdiff_t pixel = 0; pixel < count / 4; ++pixel) memcpy(dst + 8 * pixel, src + 8 * pixel, 6);
}

void IN_BUILD(SpreadBytesToC4)(const uint8_t* src, uint8_t* dst, ptrdiff_t count) {
  for (ptrdiff_t i = 0; i < count; ++i) dst[4 * i] = src[i];
}

void IN_BUILD(GatherBytesFromC4)(const uint8_t* src, uint8_t* dst, ptrdiff_t count) {
  for (ptrdiff_t i = 0; i < count; ++i) dst[i] = src[4 * i];
}

void IN_BUILD(CopyBlock)(const uint8_t* src, uint8_t* dst, ptrdiff_t bytes, int32_t /*nonTemporal*/) {
  // memcpy takes a size_t, in which a negative count would become a huge one.
  if (bytes > 0) memcpy(dst, src, bytes);
}

#define DEFINE_FILL(name, size)                                                                         \
  void IN_BUILD(name)(const uint8_t* pattern, uint8_t* dst, ptrdiff_t bytes, int32_t /*nonTemporal*/) { \
    fillElements<size>(pattern, dst, bytes);                                                            \
  }
// One byte of the pattern is enough, as its sixteen are equal, and with size 1 no remainder stays
// unfilled.
DEFINE_FILL(FillPattern16, 1)
DEFINE_FILL(FillElements2, 2)
DEFINE_FILL(FillElements3, 3)
DEFINE_FILL(FillElements4, 4)
DEFINE_FILL(FillElements6, 6)
DEFINE_FILL(FillElements8, 8)
DEFINE_FILL(FillElements12, 12)
DEFINE_FILL(FillElements16, 16)

#define DEFINE_MASKED(size)                                                                                    \
  void IN_BUILD(CopyMasked##size)(const uint8_t* src, uint8_t* dst, ptrdiff_t elements, const uint8_t* mask) { \
    copyMasked<size, size>(src, dst, elements, mask);                                                          \
  }                                                                                                            \
  void IN_BUILD(FillMasked##size)(const uint8_t* src, uint8_t* dst, ptrdiff_t elements, const uint8_t* mask) { \
    copyMasked<size, 0>(src, dst, elements, mask);                                                             \
  }
FOR_EACH_MASKED_SIZE(DEFINE_MASKED)

}  // namespace vantrel
