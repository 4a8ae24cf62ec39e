// The padded copy of one band of a frame.
#include "effects/padded_bands.h"

namespace vantrel {
namespace {

// A band and its copy fit the second-level cache together.
constexpr int64_t kBandBytes = 256 * 1024;
// Bands grow by this many rows, which some filters take at once. A filter takes in the border before its first result,
// so a band has at least one such step per row of border.
constexpr int32_t kRowStep = 8;

}  // namespace

int32_t PaddedBands::bandHeight(Frame frame, int32_t border) {
  const int32_t fittingSteps = int32_t(kBandBytes / (4 * int64_t(frame.width)) / kRowStep);
  return minOf(kRowStep * maxOf(fittingSteps, maxOf(border, 1)), frame.height);
}

void PaddedBands::copyBand(Frame frame, int32_t border, int64_t top, int32_t rows) {
  // The frame's rows above the band are rewritten by now, but the previous copy ends with them.
  const int32_t kept = top > 0 ? 2 * border : 0;
  const ptrdiff_t keptBytes = ptrdiff_t(kept) * image.step();
  memmove(image.data(), image.data() + image.bytes() - keptBytes, keptBytes);

  for (int32_t y = kept; y < rows + 2 * border; ++y) {
    const uint8_t* from = frame.row(int32_t(clamp(top + y - border, 0, frame.height - 1)));
    uint8_t* to = rowAt(image.data(), image.step(), y) + 4 * border;
    memcpy(to, from, 4 * size_t(frame.width));
    repeatEdgePixels<4>(from, to, frame.width, border, border);
  }
}

}  // namespace vantrel
