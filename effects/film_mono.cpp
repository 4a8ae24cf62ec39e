// The Film Mono effect.
#include "effects/film_mono.h"

#include "effects/tone.h"
#include "primitives/point/point.h"

namespace vantrel {

void FilmMono::ProcessFrame(Frame frame) {
  // A gray value depends on the pixel's column: runs must not cross rows, and all but a row's last are whole groups.
  static_assert(Frame::kRunLength % 8 == 0);
  for (int32_t y = 0; y < frame.height; ++y) {
    Frame{frame.row(y), frame.width, 1}.forEachRun([](Frame run) {
      uint8_t gray[Frame::kRunLength];
      ColorToGray(run.pixels, run.step(), gray, run.width, run.width, 1);
      for (int32_t x = 0; x < run.width; ++x) gray[x] = 255 - gray[x];
      storeGrayAsColor(gray, run.pixels, run.width);
    });
  }
}

}  // namespace vantrel
