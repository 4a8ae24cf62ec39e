// Canny: the frame's edges as white lines on black.
#pragma once

#include "effects/scratch.h"

namespace vantrel {

class Canny final : public Effect<Canny> {
 public:
  static constexpr const char* kLogName = "Canny";

  int32_t SetEffectArgs(const int32_t* args) override;
  int32_t GetEffectArgs(int32_t* args) override { return Effect_GetTwoArgs(lowThreshold, highThreshold, args); }
  void ProcessFrame(Frame frame);

 private:
  [[nodiscard]] bool prepare(int32_t width, int32_t height);
  void release();

  int32_t lowThreshold = 60, highThreshold = 80;  // in tens of the gradient's magnitude
  ScratchImage grayImage, gradientX, gradientY, workBuffer;
};

}  // namespace vantrel
