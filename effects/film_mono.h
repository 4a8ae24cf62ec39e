// Film Mono: a black-and-white negative.
#pragma once

#include "effects/effect.h"

namespace vantrel {

class FilmMono final : public Effect<FilmMono> {
 public:
  static constexpr const char* kLogName = "FilmMono";

  void ProcessFrame(Frame frame);
};

}  // namespace vantrel
