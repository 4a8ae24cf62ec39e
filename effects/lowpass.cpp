// The De-noise effect.
#include "effects/lowpass.h"

#include "primitives/filters/filters.h"

namespace vantrel {

void CLowpass::ProcessFrame(Frame frame) {
  if (!padded.copyFrom(frame, 1)) return;
  FilterLowpass(padded.origin(), padded.step(), frame.pixels, frame.step(), frame.width, frame.height, Mask3x3);
}

}  // namespace vantrel
