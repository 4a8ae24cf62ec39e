// The Box effect.
#include "effects/box.h"

#include "primitives/filters/filters.h"

namespace vantrel {

void Box::ProcessFrame(Frame frame) {
  // A side of 10 gives 5, a side of 3 gives 1.
  const int32_t border = maskSize / 2;
  bands.apply(frame, border, FilterBoxWith, maskSize, maskSize, border, border);
}

}  // namespace vantrel
