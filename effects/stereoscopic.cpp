// The stereoscopic effects.
#include "effects/stereoscopic.h"

#include <cstdlib>

#include "primitives/core/simd.h"

namespace vantrel {
namespace {

// Moves the bytes under `leftBytes` left by `shift` pixels and the other colour bytes right. Zeros move in.
void shiftApart(Frame frame, ptrdiff_t shift, uint32_t leftBytes) {
  const __m128i left = fourPixels(leftBytes), right = fourPixels(kColorBytes & ~leftBytes);
  const auto takeLeft = [=](__m128i pixels, __m128i from) { return select(left, from, pixels); };
  const ptrdiff_t moved = frame.width - shift;
  for (int32_t y = 0; y < frame.height; ++y) {
    uint8_t *row = frame.row(y), *shifted = row + 4 * shift;
    mapPixels(row, moved, takeLeft, shifted);
    mapPixels(row + 4 * moved, shift, [=](__m128i pixels) { return pixels & ~left; });

    // Back to front, so that each byte is read before it is overwritten.
    ptrdiff_t i = 4 * moved;
    for (; i >= 16; i -= 16) store16(shifted + i - 16, select(right, load16(row + i - 16), load16(shifted + i - 16)));
    for (; i >= 4; i -= 4) store4(shifted + i - 4, select(right, load4(row + i - 4), load4(shifted + i - 4)));
    mapPixels(row, shift, [=](__m128i pixels) { return pixels & ~right; });
  }
}

void ShiftPrimaryLeft(Frame frame, ptrdiff_t shift, uint32_t soloByte) { shiftApart(frame, shift, soloByte); }
void ShiftPrimaryRight(Frame frame, ptrdiff_t shift, uint32_t soloByte) {
  shiftApart(frame, shift, kColorBytes & ~soloByte);
}

}  // namespace

int32_t StereoscopicVideo::SetEffectArgs(const int32_t* args) {
  depth = clamp(args[0], -20, 20);
  bool soloMovesLeft = depth >= 0;
  switch (args[5]) {
    case 1071: soloByte = 0xFF0000; break;  // Red/Blue: red
    case 1072: soloByte = 0x00FF00; break;  // Red/Green: green
    case 1073:                              // Yellow/Blue: blue, and the other way
      soloByte = 0x0000FF;
      soloMovesLeft = !soloMovesLeft;
      break;
    default: return -1;
  }
  shifter = soloMovesLeft ? ShiftPrimaryLeft : ShiftPrimaryRight;
  return 0;
}

void StereoscopicVideo::ProcessFrame(Frame frame) {
  // 41 / 4096 is about one percent.
  const ptrdiff_t shiftPixels = (std::abs(depth) * ptrdiff_t(frame.width) * 41) >> 12;
  if (shifter && shiftPixels > 0) shifter(frame, shiftPixels, soloByte);
}

}  // namespace vantrel
