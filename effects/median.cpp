// The Median effect. The filter refuses a window with even sides, which leaves the frame as it is.
#include "effects/median.h"

#include "primitives/filters/median/median.h"

namespace vantrel {

void CMedian::ProcessFrame(Frame frame) {
  const int32_t border = maskSize / 2;
  bands.apply(frame, border, FilterMedianWith, maskSize, maskSize, border, border);
}

}  // namespace vantrel
