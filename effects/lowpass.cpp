// The De-noise effect. It keeps nothing from frame to frame.
#include "effects/lowpass.h"

#include "effects/padded_bands.h"
#include "primitives/filters/filters.h"

namespace vantrel {

void CLowpass::ProcessFrame(Frame frame) {
  PaddedBands bands;
  bands.forEach(frame, 1, [](const uint8_t* src, int32_t srcStep, Frame band) {
    return FilterLowpass(src, srcStep, band.pixels, band.step(), band.width, band.height, Mask3x3);
  });
}

}  // namespace vantrel
