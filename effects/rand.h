// Rand: Gaussian noise on the colour bytes, new in every frame.
#pragma once

#include "effects/effect.h"

namespace vantrel {

class CRand final : public Effect<CRand> {
 public:
  int32_t SetEffectArgs(const int32_t* args) override;
  int32_t GetEffectArgs(int32_t* args) override;
  void ProcessFrame(Frame frame);

 private:
  bool noiseFlag = false;  // only kept and reported
  uint8_t mean = 0, deviation = 0;
};

}  // namespace vantrel
