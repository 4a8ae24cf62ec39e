// Red/Blue, Red/Green and Yellow/Blue: a fake anaglyph. One colour byte moves sideways, the other two the other way.
#pragma once

#include "effects/effect.h"

namespace vantrel {

class StereoscopicVideo final : public Effect<StereoscopicVideo> {
 public:
  static constexpr const char* kLogName = "StereoscopicVideo";

  // args[0] is the depth. args[5] must name one of the three effects: until it has, frames stay as they are.
  int32_t SetEffectArgs(const int32_t* args) override;
  int32_t GetEffectArgs(int32_t* args) override { return Effect_GetFirstArg(depth, args); }
  void ProcessFrame(Frame frame);

 private:
  using Shifter = void(Frame frame, ptrdiff_t shift, uint32_t soloByte);

  int32_t depth = 10;  // the shift, in about one percent of the width
  // Chosen by the last record that was accepted.
  uint32_t soloByte = 0;       // the mask of the byte that moves alone
  Shifter* shifter = nullptr;  // which way it moves
};

}  // namespace vantrel
