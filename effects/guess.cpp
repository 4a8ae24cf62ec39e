// The Guess effect.
#include "effects/guess.h"

#include "primitives/filters/filters.h"

namespace vantrel {

void Guess::ProcessFrame(Frame frame) {
  const bool wide = selector == 1;
  if (!padded.copyFrom(frame, wide ? 4 : 2)) return;
  FilterGauss(padded.origin(), padded.step(), frame.pixels, frame.step(), frame.width, frame.height,
              wide ? Mask5x5 : Mask3x3);
}

}  // namespace vantrel
