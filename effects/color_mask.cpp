// The colour mask effects.
#include "effects/color_mask.h"

#include "primitives/core/simd.h"

namespace vantrel {

int32_t CColorMask::SetEffectArgs(const int32_t* args) {
  switch (args[0]) {
    case 1060: mask = 0xFFFF0000; break;  // Red
    case 1061: mask = 0xFF00FF00; break;  // Green
    case 1062: mask = 0xFF0000FF; break;  // Blue
    case 1063: mask = 0xFFFFFF00; break;  // Yellow
    case 1064: mask = 0xFFFF00FF; break;  // Pink
    case 1065: mask = 0xFF00FFFF; break;  // Purple, which keeps green and blue
    case 1066: mask = 0xFFFF00FF; break;  // Old Picture, the same as Pink
  }
  return 0;
}

void CColorMask::ProcessFrame(Frame frame) {
  mapPixels(frame.pixels, frame.pixelCount(), [kept = fourPixels(mask)](__m128i pixels) { return pixels & kept; });
}

}  // namespace vantrel
