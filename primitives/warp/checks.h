// The argument checks that the right-angle copy and the affine warp have in common.
#pragma once

#include "primitives/core/checks.h"
#include "primitives/warp/formats.h"
#include "primitives/warp/polygon.h"

namespace vantrel {
namespace {

// A region whose last column and row can be named, as boxOf needs.
inline bool isBoundedRegion(ImageRect roi) {
  return isRegion(roi) && fitsInt32(int64_t(roi.x) + roi.width - 1) && fitsInt32(int64_t(roi.y) + roi.height - 1);
}

inline WarpBox boxOf(ImageRect roi) { return {roi.x, roi.y, roi.x + (roi.width - 1), roi.y + (roi.height - 1)}; }

inline Status checkRegions(const void* src, ImageSize srcSize, ImageRect srcRoi, const void* dst, ImageRect dstRoi) {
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

}  // namespace
}  // namespace vantrel
