// The Guess effect.
#include "effects/guess.h"

#include "primitives/filters/filters.h"

namespace vantrel {

void Guess::ProcessFrame(Frame frame) {
  const bool wide = selector == 1;
  bands.forEach(frame, wide ? 2 : 1, [&](const uint8_t* src, int32_t srcStep, Frame band) {
    return FilterGauss(src, srcStep, band.pixels, band.step(), band.width, band.height, wide ? Mask5x5 : Mask3x3);
  });
}

}  // namespace vantrel
