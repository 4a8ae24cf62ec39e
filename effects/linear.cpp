// The Linear effect. Flat areas keep their colour, except where the weights add up to 0: that leaves the edges only.
#include "effects/linear.h"

#include "primitives/filters/filters.h"

namespace vantrel {

void Linear::ProcessFrame(Frame frame) {
  const int32_t kernel[] = {-1, -1, -1, -1, centre, -1, -1, -1, -1};
  const int32_t divisor = centre == 8 ? 1 : centre - 8;
  bands.apply(frame, 1, FilterConvolveWith, kernel, 3, 3, 1, 1, divisor);
}

}  // namespace vantrel
