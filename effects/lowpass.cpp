// The De-noise effect. It keeps nothing from frame to frame.
#include "effects/lowpass.h"

#include "effects/padded_bands.h"
#include "primitives/filters/filters.h"

namespace vantrel {

void CLowpass::ProcessFrame(Frame frame) {
  PaddedBands bands;
  bands.apply(frame, 1, FilterLowpassWith, Mask3x3);
}

}  // namespace vantrel
