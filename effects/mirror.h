// Mirror Vertical, Mirror Horizontal and Mirror Both.
#pragma once

#include "effects/effect.h"
#include "primitives/point/point.h"

namespace vantrel {

class Mirror final : public Effect<Mirror> {
 public:
  static constexpr const char* kLogName = "Mirror";

  int32_t SetEffectArgs(const int32_t* args) override {
    return Effect_SetArgClamp(axis, args, MirrorTopToBottom, MirrorBothWays);
  }
  int32_t GetEffectArgs(int32_t* args) override { return Effect_GetFirstArg(axis, args); }

  void ProcessFrame(Frame frame) {
    if (frame.step() != 0) MirrorImage(frame.pixels, frame.step(), frame.width, frame.height, axis);
  }

 private:
  int32_t axis = MirrorTopToBottom;
};

}  // namespace vantrel
