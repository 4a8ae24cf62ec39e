// Feeds a window filter from a padded copy of the frame that is made band by band, and so never leaves the cache.
#pragma once

#include "effects/scratch.h"
#include "primitives/core/status.h"

namespace vantrel {

class PaddedBands {
 public:
  // Calls filter(src, srcStep, band) for runs of whole rows of the frame, top to bottom. `src` is the copy of the
  // band's first pixel, with `border` more pixels on all sides: as they were before any call, and repeating the frame's
  // edges beyond it. The filter may rewrite its band. The first status other than StatusOk ends the walk, and without
  // room for the copy it doesn't begin.
  template <class Filter>
  void forEach(Frame frame, int32_t border, Filter filter) {
    const int32_t rows = bandHeight(frame, border);
    if (!image.prepare(int64_t(frame.width) + 2 * border, rows + 2 * border)) return;
    const uint8_t* src = rowAt(image.data(), image.step(), border) + 4 * border;
    for (int64_t top = 0; top < frame.height; top += rows) {
      const Frame band = {frame.row(int32_t(top)), frame.width, int32_t(minOf<int64_t>(rows, frame.height - top))};
      copyBand(frame, border, top, band.height);
      if (filter(src, image.step(), band) != StatusOk) return;
    }
  }

 private:
  static int32_t bandHeight(Frame frame, int32_t border);
  void copyBand(Frame frame, int32_t border, int64_t top, int32_t rows);

  ScratchImage image;
};

}  // namespace vantrel
