// Dilate, Erode, Max Filter and Min Filter: every byte, the fourth too, becomes the largest or the smallest of a square
// around its pixel. An even side reaches one pixel further left and up than right and down.
#pragma once

#include "effects/scratch.h"

namespace vantrel {

// The one setting of all four: the square's side.
template <class Self, int32_t DefaultSide>
class SquareMaskEffect : public Effect<Self> {
 public:
  int32_t SetEffectArgs(const int32_t* args) override { return Effect_SetArgClamp2To10(maskSize, args); }
  int32_t GetEffectArgs(int32_t* args) override { return Effect_GetFirstArg(maskSize, args); }

 protected:
  int32_t maskSize = DefaultSide;
};

class Dilate final : public SquareMaskEffect<Dilate, 2> {
 public:
  static constexpr const char* kLogName = "Dilate";

  void ProcessFrame(Frame frame);
};

class Erode final : public SquareMaskEffect<Erode, 4> {
 public:
  static constexpr const char* kLogName = "Erode";

  void ProcessFrame(Frame frame);
};

class MinFilter final : public SquareMaskEffect<MinFilter, 3> {
 public:
  static constexpr const char* kLogName = "MinFilter";

  void ProcessFrame(Frame frame);

 private:
  ScratchImage workBuffer;
};

class CMaxFilter final : public SquareMaskEffect<CMaxFilter, 2> {
 public:
  void ProcessFrame(Frame frame);

 private:
  ScratchImage workBuffer;
};

}  // namespace vantrel
