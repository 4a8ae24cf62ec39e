// Edge Detect: one of fourteen fixed filters. The mode names a pair of them, the variant one of the two.
#pragma once

#include "effects/padded_bands.h"

namespace vantrel {

class EdgeDetect final : public Effect<EdgeDetect> {
 public:
  static constexpr const char* kLogName = "EdgeDetect";

  int32_t SetEffectArgs(const int32_t* args) override;
  int32_t GetEffectArgs(int32_t* args) override { return Effect_GetTwoArgs(mode, variant, args); }
  void ProcessFrame(Frame frame);

 private:
  int32_t mode = 0, variant = 0;
  PaddedBands bands;
};

}  // namespace vantrel
