// The Box effect.
#include "effects/box.h"

#include "primitives/filters/filters.h"

namespace vantrel {

void Box::ProcessFrame(Frame frame) {
  const int32_t border = maskSize / 2;
  if (!padded.copyFrom(frame, border)) return;
  FilterBox(padded.origin(), padded.step(), frame.pixels, frame.step(), frame.width, frame.height, maskSize, maskSize,
            border, border);
}

}  // namespace vantrel
