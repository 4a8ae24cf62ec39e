// Fills a region of a one-channel image.
#include "primitives/core/pixels.h"
#include "primitives/edges/edges.h"

namespace vantrel {

Status IN_BUILD(FillImage_8u_C1)(uint8_t value, uint8_t* dst, int32_t dstStep, int32_t width, int32_t height) {
  if (!dst) return StatusNullPointer;
  if (width < 1 || height < 1) return StatusBadSize;
  for (int32_t y = 0; y < height; ++y) memset(rowAt(dst, dstStep, y), value, width);
  return StatusOk;
}

}  // namespace vantrel
