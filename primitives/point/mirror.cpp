// Mirroring in place. Only colour bytes move; every fourth byte stays where it is.
#include "primitives/core/simd.h"
#include "primitives/point/point.h"

namespace vantrel {
namespace {

// Exchanges the colours of `count` pixels from `a` on with as many from `b` on, or from `b` backwards.
template <bool Backwards>
void exchangeColors(uint8_t* a, uint8_t* b, ptrdiff_t count) {
  const auto inOrder = [](__m128i pixels) { return Backwards ? reversePixels(pixels) : pixels; };
  ptrdiff_t x = 0;
  for (; x + 4 <= count; x += 4) {
    // Backwards, b is the last pixel of its run, so the group of four that ends x pixels before it
    // starts at -x - 3: for x = 4 it covers pixels -7 to -4.
    uint8_t *first = a + 4 * x, *second = b + 4 * (Backwards ? -x - 3 : x);
    const __m128i firstPixels = load16(first), secondPixels = load16(second);
    // An exclusive-or swap, masked to the colour bytes: applying the same difference to both sides
    // exchanges them and leaves the fourth bytes alone. It is in the order of `first`, so it is
    // reversed again for `second`.
    const __m128i difference = (firstPixels ^ inOrder(secondPixels)) & fourPixels(kColorBytes);
    store16(first, firstPixels ^ difference);
    store16(second, secondPixels ^ inOrder(difference));
  }
  for (; x < count; ++x) {
    uint8_t *first = a + 4 * x, *second = b + 4 * (Backwards ? -x : x);
    const uint32_t difference = (load<uint32_t>(first) ^ load<uint32_t>(second)) & kColorBytes;
    store(first, load<uint32_t>(first) ^ difference);
    store(second, load<uint32_t>(second) ^ difference);
  }
}

}  // namespace

void IN_BUILD(MirrorRows_8u_AC4)(uint8_t* image, int32_t step, int32_t width, int32_t height) {
  // With an odd height the middle row has no partner and stays: of 5 rows, 0 swaps with 4 and 1
  // with 3.
  for (int32_t y = 0; y < height / 2; ++y) {
    exchangeColors<false>(rowAt(image, step, y), rowAt(image, step, height - 1 - y), width);
  }
}

void IN_BUILD(MirrorColumns_8u_AC4)(uint8_t* image, int32_t step, int32_t width, int32_t height, int32_t bothAxes) {
  for (int32_t y = 0; y < height; ++y) {
    const int32_t partner = bothAxes ? height - 1 - y : y;
    // With both axes, the rows from here on were already exchanged as partners; going on would
    // undo the work.
    if (partner < y) break;
    uint8_t* partnersLastPixel = rowAt(image, step, partner) + 4 * ptrdiff_t(width - 1);
    // A row that is its own partner is exchanged only up to its middle, or each pair would be
    // swapped back. For 3 rows and both axes, row 0 trades its full width with row 2, and row 1 is
    // mirrored within itself.
    exchangeColors<true>(rowAt(image, step, y), partnersLastPixel, partner == y ? width / 2 : width);
  }
}

Status IN_BUILD(MirrorImage)(uint8_t* image, int32_t step, int32_t width, int32_t height, int32_t axis) {
  if (!image) return StatusNullPointer;
  if (width < 1 || height < 1) return StatusBadSize;
  if (axis < MirrorTopToBottom || axis > MirrorBothWays) return StatusBadAxis;
  // Each mirrored direction needs at least two pixels, so an image one row high can only be
  // mirrored left to right.
  if ((axis != MirrorLeftToRight && height < 2) || (axis != MirrorTopToBottom && width < 2)) return StatusBadSize;
  if (axis == MirrorTopToBottom) {
    IN_BUILD(MirrorRows_8u_AC4)(image, step, width, height);
  } else {
    IN_BUILD(MirrorColumns_8u_AC4)(image, step, width, height, axis == MirrorBothWays);
  }
  return StatusOk;
}

}  // namespace vantrel
