// Median: each colour byte becomes the middle value of the square around it. Specks vanish, edges stay.
#pragma once

#include "effects/padded_bands.h"

namespace vantrel {

class CMedian final : public Effect<CMedian> {
 public:
  int32_t SetEffectArgs(const int32_t* args) override { return Effect_SetArgClamp1To10(maskSize, args); }
  int32_t GetEffectArgs(int32_t* args) override { return Effect_GetFirstArg(maskSize, args); }
  void ProcessFrame(Frame frame);

 private:
  int32_t maskSize = 3;
  PaddedBands bands;
};

}  // namespace vantrel
