// Contrast: pushes colour bytes away from the middle value, or pulls them towards it and past it.
#pragma once

#include "effects/effect.h"

namespace vantrel {

class Contrast final : public Effect<Contrast> {
 public:
  static constexpr const char* kLogName = "Contrast";

  int32_t SetEffectArgs(const int32_t* args) override { return Effect_SetArgClamp200(contrast, args); }
  int32_t GetEffectArgs(int32_t* args) override { return Effect_GetFirstArg(contrast, args); }
  void ProcessFrame(Frame frame);

 private:
  int32_t contrast = 2;
};

}  // namespace vantrel
