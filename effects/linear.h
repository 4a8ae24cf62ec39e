// Linear: (centre weight x pixel - its eight neighbours) / the sum of the weights.
#pragma once

#include "effects/padded_bands.h"

namespace vantrel {

class Linear final : public Effect<Linear> {
 public:
  static constexpr const char* kLogName = "Linear";

  int32_t SetEffectArgs(const int32_t* args) override { return Effect_SetArgClamp1To10(centre, args); }
  int32_t GetEffectArgs(int32_t* args) override { return Effect_GetFirstArg(centre, args); }
  void ProcessFrame(Frame frame);

 private:
  int32_t centre = 2;
  PaddedBands bands;
};

}  // namespace vantrel
