// The Box effect.
#include "effects/box.h"

#include "primitives/filters/filters.h"

namespace vantrel {

void Box::ProcessFrame(Frame frame) {
  const int32_t border = maskSize / 2;
  bands.forEach(frame, border, [&](const uint8_t* src, int32_t srcStep, Frame band) {
    return FilterBox(src, srcStep, band.pixels, band.step(), band.width, band.height, maskSize, maskSize, border,
                     border);
  });
}

}  // namespace vantrel
