// Film Color: the colour negative.
#pragma once

#include "effects/effect.h"

namespace vantrel {

class CFilmColor final : public Effect<CFilmColor> {
 public:
  void ProcessFrame(Frame frame);
};

}  // namespace vantrel
