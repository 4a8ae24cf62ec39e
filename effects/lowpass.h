// De-noise: the mean of 3 x 3 pixels.
#pragma once

#include "effects/effect.h"

namespace vantrel {

class CLowpass final : public Effect<CLowpass> {
 public:
  void ProcessFrame(Frame frame);
};

}  // namespace vantrel
