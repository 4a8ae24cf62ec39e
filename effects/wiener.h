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
  struct Settings {
    int32_t maskSize = 3;
    int32_t noise[3] = {};  // variances of blue, green and red, in tenths of 255 x 255

    bool operator==(const Settings&) const = default;
  };

  void setUp(ImageSize size);
  [[nodiscard]] bool prepareBlocks(Frame frame);

  Settings settings;
  std::optional<Settings> setUpWith;  // those of the last set-up
  // If one of them is 0 the filter replaces all three with its estimate, which then serves until the next set-up.
  WienerNoiseLevels noiseLevels = {};
  PaddedFrame paddedImage;  // whole, not in bands: the estimate is a mean over the frame
  ScratchImage workBuffer;
};

}  // namespace vantrel
