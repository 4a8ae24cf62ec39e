// Color Average and Color Emphase: one fixed colour matrix, applied a number of times.
#pragma once

#include "effects/effect.h"
#include "primitives/point/point.h"

namespace vantrel {

template <class Self>
class ColorMatrixEffect : public Effect<Self> {
 public:
  int32_t SetEffectArgs(const int32_t* args) override { return Effect_SetArgClamp(count, args, 1, 16); }
  int32_t GetEffectArgs(int32_t* args) override { return Effect_GetFirstArg(count, args); }

  void ProcessFrame(Frame frame) {
    frame.forEachRun([&](Frame run) {
      for (int32_t i = 0; i < count; ++i) {
        ApplyColorMatrix(run.pixels, run.step(), run.width, run.height, Self::kMatrix);
      }
    });
  }

 private:
  int32_t count = 3;
};

// Mixes each colour byte with the other two.
class ColorAverage final : public ColorMatrixEffect<ColorAverage> {
 public:
  static constexpr const char* kLogName = "ColorAverage";
  static constexpr float kMatrix[12] = {0.75f,  0.125f, 0.125f, 0.75f,  // blue
                                        0.125f, 0.75f,  0.125f, 1.0f,   // green
                                        0.125f, 0.125f, 0.75f,  0.75f};
};

// Takes the other two away from each colour byte.
class ColorEmphase final : public ColorMatrixEffect<ColorEmphase> {
 public:
  static constexpr const char* kLogName = "ColorEmphase";
  static constexpr float kMatrix[12] = {1.4f,  -0.2f, -0.2f, -0.4f,   // blue
                                        -0.2f, 1.4f,  -0.2f, -0.55f,  // green
                                        -0.2f, -0.2f, 1.4f,  -0.4f};
};

}  // namespace vantrel
