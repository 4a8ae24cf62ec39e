// The argument checks that the right-angle copy and the affine warp have in common.
#pragma once

#include "primitives/core/numbers.h"
#include "primitives/warp/formats.h"
#include "primitives/warp/polygon.h"

namespace vantrel {
namespace {

inline bool isRegion(ImageRect roi) { return roi.x >= 0 && roi.y >= 0 && roi.width >= 1 && roi.height >= 1; }

// A region whose last column and row can be named, as boxOf needs.
inline bool isBoundedRegion(ImageRect roi) {
  return isRegion(roi) && fitsInt32(int64_t(roi.x) + roi.width - 1) && fitsInt32(int64_t(roi.y) + roi.height - 1);
}

inline WarpBox boxOf(ImageRect roi) { return {roi.x, roi.y, roi.x + (roi.width - 1), roi.y + (roi.height - 1)}; }

inline Status checkImages(const void* src, ImageSize srcSize, ImageRect srcRoi, const void* dst, ImageRect dstRoi) {
  if (!src || !dst) return StatusNullPointer;
  if (srcSize.width < 1 || srcSize.height < 1 || !isRegion(srcRoi) || !isBoundedRegion(dstRoi)) return StatusBadSize;
  return StatusOk;
}

inline bool hasNullPlane(const void* image, WarpFormat format) {
  if (!format.isPlanar()) return false;
  for (int k = 0; k < format.planes(); ++k) {
    if (!static_cast<const void* const*>(image)[k]) return true;
  }
  return false;
}

inline bool startsOutside(ImageRect roi, ImageSize size) { return roi.x >= size.width || roi.y >= size.height; }

inline ImageRect cutToImage(ImageRect roi, ImageSize size) {
  return {roi.x, roi.y, minOf(roi.width, size.width - roi.x), minOf(roi.height, size.height - roi.y)};
}

}  // namespace
}  // namespace vantrel
