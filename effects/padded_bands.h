// Feeds a window filter from a padded copy of the frame that is made band by band, and so never leaves the cache.
#pragma once

#include "effects/scratch.h"
#include "primitives/core/status.h"

namespace vantrel {

class PaddedBands {
 public:
  // Runs the twin of a window filter (see core/memory.h) over the frame; `further` are its arguments behind the height.
  // Its source has `border` more pixels on all sides: as they were before the call, and repeating the frame's edges
  // beyond it. Only the first band can fail, so the frame is filtered whole or not at all.
  void apply(Frame frame, int32_t border, const auto& filter, auto... further) {
    const int32_t rows = bandHeight(frame, border);
    if (!image.prepare(int64_t(frame.width) + 2 * border, rows + 2 * border)) return;
    const uint8_t* src = rowAt(image.data(), image.step(), border) + 4 * border;
    for (int64_t top = 0; top < frame.height; top += rows) {
      const Frame band = {frame.row(int32_t(top)), frame.width, int32_t(minOf<int64_t>(rows, frame.height - top))};
      copyBand(frame, border, top, band.height);
      const Status status =
          filter(work, src, image.step(), band.pixels, band.step(), band.width, band.height, further...);
      if (status != StatusOk) return;
    }
  }

 private:
  static int32_t bandHeight(Frame frame, int32_t border);
  void copyBand(Frame frame, int32_t border, int64_t top, int32_t rows);

  ScratchImage image;
  WorkMemory work;
};

}  // namespace vantrel
