// Saturation: pushes a pixel's colour bytes away from their mean, or pulls them towards it and past it.
#pragma once

#include "effects/effect.h"

namespace vantrel {

class Saturation final : public Effect<Saturation> {
 public:
  static constexpr const char* kLogName = "Saturation";

  int32_t SetEffectArgs(const int32_t* args) override { return Effect_SetArgClamp200(level, args); }
  int32_t GetEffectArgs(int32_t* args) override { return Effect_GetFirstArg(level, args); }
  void ProcessFrame(Frame frame);

 private:
  int32_t level = 2;
};

}  // namespace vantrel
