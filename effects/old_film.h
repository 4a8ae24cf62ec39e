// Old Film: the pixel's mean in a warm brown.
#pragma once

#include "effects/effect.h"

namespace vantrel {

class OldFilm final : public Effect<OldFilm> {
 public:
  static constexpr const char* kLogName = "OldFilm";

  void ProcessFrame(Frame frame);
};

}  // namespace vantrel
