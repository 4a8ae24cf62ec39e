// Emboss: each colour byte minus that of the pixel below and to the right, plus a bias.
#pragma once

#include "effects/effect.h"

namespace vantrel {

class Emboss final : public Effect<Emboss> {
 public:
  static constexpr const char* kLogName = "Emboss";

  int32_t SetEffectArgs(const int32_t* args) override { return Effect_SetArgClamp200(bias, args); }
  int32_t GetEffectArgs(int32_t* args) override { return Effect_GetFirstArg(bias, args); }
  void ProcessFrame(Frame frame);

 private:
  int32_t bias = 10;
};

}  // namespace vantrel
