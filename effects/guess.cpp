// The Guess effect.
#include "effects/guess.h"

#include "primitives/filters/filters.h"

namespace vantrel {

void Guess::ProcessFrame(Frame frame) {
  const bool wide = selector == 1;
  bands.apply(frame, wide ? 2 : 1, FilterGaussWith, wide ? Mask5x5 : Mask3x3);
}

}  // namespace vantrel
