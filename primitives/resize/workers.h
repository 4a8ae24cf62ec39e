// What the workers make of their arguments before they part ways.
#pragma once

#include "primitives/resize/resize.h"

namespace vantrel {
namespace {

constexpr int32_t elementBytesOf(int32_t dataType) {
  return dataType == Resize_8u ? 1 : dataType == Resize_32f ? 4 : dataType == Resize_64f ? 8 : 2;
}

// The rectangle, its mapping and the mode, as one record again.
inline ResizeContext contextOf(ImageRect rect, double xInvFactor, double yInvFactor, double xOffset, double yOffset,
                               int32_t mode) {
  ResizeContext context{};
  context.dstX = rect.x;
  context.dstY = rect.y;
  context.dstWidth = rect.width;
  context.dstHeight = rect.height;
  context.xInvFactor = xInvFactor;
  context.yInvFactor = yInvFactor;
  context.xOffset = xOffset;
  context.yOffset = yOffset;
  context.mode = mode;
  return context;
}

// The images of a call as the kernels take them: one of interleaved pixels, or three or four of one channel.
class Planes {
 public:
  Planes(const void* src, void* dst, int32_t stride, int32_t channels, int32_t dataType, int32_t planar)
      : count(planar ? 3 + (channels == 4) : 1),
        stride(planar ? 1 : stride),
        channels(planar ? 1 : channels),
        elementBytes(elementBytesOf(dataType)) {
    for (int32_t i = 0; i < count; ++i) {
      sources[i] = static_cast<const uint8_t*>(planar ? static_cast<const void* const*>(src)[i] : src);
      destinations[i] = static_cast<uint8_t*>(planar ? static_cast<void* const*>(dst)[i] : dst);
    }
  }

  // Pixel (x, y) of a plane whose rows are `step` bytes apart.
  const void* srcPixel(int32_t plane, int32_t step, int32_t x, int32_t y) const {
    return rowAt(sources[plane], step, y) + ptrdiff_t(x) * stride * elementBytes;
  }
  void* dstPixel(int32_t plane, int32_t step, int32_t x, int32_t y) const {
    return rowAt(destinations[plane], step, y) + ptrdiff_t(x) * stride * elementBytes;
  }

  const int32_t count;
  const int32_t stride, channels, elementBytes;  // of each

 private:
  const uint8_t* sources[4];
  uint8_t* destinations[4];
};

}  // namespace
}  // namespace vantrel
