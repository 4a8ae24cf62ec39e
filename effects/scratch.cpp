// Scratch images and the padded copy of a frame.
#include "effects/scratch.h"

#include <algorithm>

#include "primitives/point/point.h"

namespace vantrel {

// Keeps blocks of memory that can serve frame after frame, and builds the bordered copy of a frame
// on top of them. The recorded sizes are set after the block is there and zeroed when it goes, so
// step and bytes describe what is held.
bool ScratchImage::prepare(int64_t width, int64_t height, int32_t pixelBytes) {
  // Dividing the limit avoids an overflowing product: with four-byte pixels and 1000 rows, a width
  // up to 536870 fits. The height is tested before it divides.
  const bool fits = width >= 1 && height >= 1 && width <= INT32_MAX / pixelBytes / height;
  if (!fits || !memory.take(width * pixelBytes * height)) {
    release();
    return false;
  }
  rowBytes = int32_t(width * pixelBytes);
  rows = int32_t(height);
  return true;
}

void ScratchImage::release() {
  memory.release();
  rowBytes = rows = 0;
}

void ScratchImage::fill(uint32_t pixel) { std::fill_n(data<uint32_t>(), bytes() / 4, pixel); }

bool PaddedFrame::copyFrom(Frame frame, int32_t border) {
  // The sums are made in 64 bits, so that prepare sees a size too large for int32_t as it is.
  const int64_t width = int64_t(frame.width) + 2 * border, height = int64_t(frame.height) + 2 * border;
  if (!image.prepare(width, height)) return false;
  CopyReplicateBorder(frame.pixels, frame.step(), frame.width, frame.height, image.data(), image.step(), int32_t(width),
                      int32_t(height), border, border);
  // Set anew after each copy, as prepare may have moved the block. With a border of 2, the first
  // pixel lies two rows down and 8 bytes in.
  first = rowAt(image.data(), image.step(), border) + 4 * border;
  return true;
}

}  // namespace vantrel
