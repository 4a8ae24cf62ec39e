// Guess: a Gaussian blur over 3 x 3 or 5 x 5 pixels.
#pragma once

#include "effects/padded_bands.h"

namespace vantrel {

class Guess final : public Effect<Guess> {
 public:
  static constexpr const char* kLogName = "Guess";

  int32_t SetEffectArgs(const int32_t* args) override { return Effect_SetArgClamp(selector, args, 0, 1); }
  int32_t GetEffectArgs(int32_t* args) override { return Effect_GetFirstArg(selector, args); }
  void ProcessFrame(Frame frame);

 private:
  int32_t selector = 0;
  PaddedBands bands;
};

}  // namespace vantrel
