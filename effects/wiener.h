// Wiener: smooths where the picture varies no more than its noise does, and leaves edges sharp.
#pragma once

#include <optional>

#include "effects/scratch.h"
#include "primitives/filters/wiener/wiener.h"

namespace vantrel {

class CWiener final : public Effect<CWiener> {
 public:
  int32_t SetEffectArgs(const int32_t* args) override;
  int32_t GetEffectArgs(int32_t* args) override;
  void ProcessFrame(Frame frame);

 private:
  // What the filter runs with. The settings get here only when the object sets up.
  struct Setup {
    int32_t maskSize;
    WienerNoiseLevels noiseLevels;  // the filter replaces zeros with its estimate, and later frames reuse that
  };

  void setUp(ImageSize size);
  [[nodiscard]] bool prepareBlocks(Frame frame);

  int32_t maskSize = 3;
  int32_t noise[3] = {};
  std::optional<Setup> setup;
  PaddedFrame paddedImage;  // whole, not in bands: the estimate is a mean over the frame
  ScratchImage workBuffer;
};

}  // namespace vantrel
