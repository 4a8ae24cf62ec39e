// Box: the mean of a square. One with an even side reaches further up and left than down and right.
#pragma once

#include "effects/padded_bands.h"

namespace vantrel {

class Box final : public Effect<Box> {
 public:
  static constexpr const char* kLogName = "Box";

  int32_t SetEffectArgs(const int32_t* args) override { return Effect_SetArgClamp1To10(maskSize, args); }
  int32_t GetEffectArgs(int32_t* args) override { return Effect_GetFirstArg(maskSize, args); }
  void ProcessFrame(Frame frame);

 private:
  int32_t maskSize = 10;
  PaddedBands bands;
};

}  // namespace vantrel
