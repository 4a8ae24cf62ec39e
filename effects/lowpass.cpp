// The De-noise effect.
#include "effects/lowpass.h"

#include "primitives/filters/filters.h"

namespace vantrel {

void CLowpass::ProcessFrame(Frame frame) {
  bands.forEach(frame, 1, [](const uint8_t* src, int32_t srcStep, Frame band) {
    return FilterLowpass(src, srcStep, band.pixels, band.step(), band.width, band.height, Mask3x3);
  });
}

}  // namespace vantrel
