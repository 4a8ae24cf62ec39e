// The argument checks that several families make alike. Each primitive picks its own, and their order.
#pragma once

#include "primitives/core/numbers.h"
#include "primitives/core/pixels.h"
#include "primitives/core/status.h"

namespace vantrel {
namespace {

// The two images of a call, as most primitives take them.
struct ImagePair {
  const uint8_t* src;
  int32_t srcStep;
  uint8_t* dst;
  int32_t dstStep, width, height;
};

// Pointers, then the size, then the steps.
inline Status checkImages(const ImagePair& images) {
  if (!images.src || !images.dst) return StatusNullPointer;
  if (images.width < 1 || images.height < 1) return StatusBadSize;
  if (images.srcStep < 1 || images.dstStep < 1) return StatusBadStep;
  return StatusOk;
}

// Whether an anchor is one of the cells along a mask's side.
inline bool isInside(int32_t anchor, int32_t side) { return anchor >= 0 && anchor < side; }

// A region of interest has pixels and no negative coordinate. It may reach beyond its image.
inline bool isRegion(ImageRect roi) { return roi.x >= 0 && roi.y >= 0 && roi.width >= 1 && roi.height >= 1; }

inline bool startsOutside(ImageRect roi, ImageSize size) { return roi.x >= size.width || roi.y >= size.height; }

inline ImageRect cutToImage(ImageRect roi, ImageSize size) {
  return {roi.x, roi.y, minOf(roi.width, size.width - roi.x), minOf(roi.height, size.height - roi.y)};
}

// The end of a size query: stores the bytes, which are counted in a wider type, unless they don't fit.
template <class Wide>
Status reportSize(Wide bytes, int32_t* size) {
  if (bytes > INT32_MAX) return StatusBadSize;
  *size = int32_t(bytes);
  return StatusOk;
}

}  // namespace
}  // namespace vantrel
