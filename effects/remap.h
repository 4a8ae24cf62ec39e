// Explode, Faceted, Eye and Whirl: each pixel is fetched from elsewhere in the frame, through two coordinate maps that
// are kept from frame to frame. What lies outside the frame is black, and every pixel comes back opaque.
#pragma once

#include "effects/scratch.h"

namespace vantrel {

// The state of Explode's random numbers, one for the whole process. While it is 0, the next draw reads the clock.
extern std::atomic<uint32_t> gExplodeSeed;

class CRemap final : public Effect<CRemap> {
 public:
  // args[0] is the mode, the rest its parameters. An unknown mode leaves frames as they are.
  int32_t SetEffectArgs(const int32_t* args) override;
  int32_t GetEffectArgs(int32_t* args) override;
  void ProcessFrame(Frame frame);

  // Builds the maps anew from the current settings, if there are any maps.
  virtual void RebuildMaps();

 private:
  enum Mode : int32_t { Explode, Faceted, Eye, Whirl };

  struct Settings {
    int32_t mode = Faceted;
    int32_t param1 = 1;  // Explode: radius; Faceted: quarter turns; Eye: strength in percent; Whirl: twist
    int32_t param2 = 2;  // Faceted: block side; Whirl: damping

    bool operator==(const Settings&) const = default;
  };

  bool setUp(ImageSize size);
  bool BuildMaps(ImageSize size);

  Settings settings;
  ScratchImage xMap, yMap, remapImage;
  // What the maps were built for. The size is empty while there are none.
  ImageSize mapSize = {0, 0};
  Settings mapSettings;
};

}  // namespace vantrel
