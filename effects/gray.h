// Gray: every colour byte becomes the mean of the pixel's three.
#pragma once

#include "effects/effect.h"

namespace vantrel {

class Gray final : public Effect<Gray> {
 public:
  static constexpr const char* kLogName = "Gray";

  void ProcessFrame(Frame frame);
};

}  // namespace vantrel
