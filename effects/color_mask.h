// Red, Green, Blue, Yellow, Pink, Purple and Old Picture: keep some colour bytes and clear the others.
#pragma once

#include "effects/effect.h"

namespace vantrel {

class CColorMask final : public Effect<CColorMask> {
 public:
  // args[0] is the id of one of the seven effects. Any other number leaves the mask as it was.
  int32_t SetEffectArgs(const int32_t* args) override;
  void ProcessFrame(Frame frame);

 private:
  uint32_t mask = 0xFFFFFFFF;
};

}  // namespace vantrel
