// Shear: slants the picture by two percentages, on opaque black.
#pragma once

#include "effects/scratch.h"

namespace vantrel {

class CShear final : public Effect<CShear> {
 public:
  int32_t SetEffectArgs(const int32_t* args) override;
  int32_t GetEffectArgs(int32_t* args) override { return Effect_GetTwoArgs(shearX, shearY, args); }
  void ProcessFrame(Frame frame);

 private:
  void UpdateFactors();

  int32_t shearX = 0, shearY = 0;  // percent
  double factorX = 0, factorY = 0;
  ScratchImage shearImage;
};

}  // namespace vantrel
