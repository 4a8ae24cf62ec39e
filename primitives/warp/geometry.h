// What the per-build sources behind polygon.h share.
#pragma once

#include <cmath>

#include "primitives/core/numbers.h"
#include "primitives/warp/polygon.h"

namespace vantrel {
namespace {

// Rounding, vector and bounding-box helpers in double precision, with a quad that clips itself to
// a box on construction.
inline int32_t floorToInt(double value) { return truncateToInt(floor(value)); }
inline int32_t ceilToInt(double value) { return truncateToInt(ceil(value)); }

inline WarpVertex operator-(WarpVertex a, WarpVertex b) { return {a.x - b.x, a.y - b.y}; }
// Positive when v lies clockwise of u with y pointing down: (1, 0) and (0, 1) give 1.
inline double cross(WarpVertex u, WarpVertex v) { return u.x * v.y - u.y * v.x; }

struct Extent {
  double xMin, yMin, xMax, yMax;
};

inline Extent extentOf(const WarpVertex* vertices, int32_t count) {
  // The first vertex is read unconditionally, so count must be at least 1.
  Extent extent = {vertices[0].x, vertices[0].y, vertices[0].x, vertices[0].y};
  for (int32_t i = 1; i < count; ++i) {
    const auto [x, y] = vertices[i];
    extent = {minOf(extent.xMin, x), minOf(extent.yMin, y), maxOf(extent.xMax, x), maxOf(extent.yMax, y)};
  }
  return extent;
}

// The part of a quad that lies in a box.
struct ClippedQuad {
  ClippedQuad(const WarpQuad& quad, WarpBox box) : vertices{quad.p[0], quad.p[1], quad.p[2], quad.p[3]} {
    WarpVertex scratch[kWarpPolygonSlots];
    IN_BUILD(WarpClipQuad)(vertices, scratch, &count, box);
  }

  WarpVertex vertices[kWarpPolygonSlots];
  // Set to 4 before the constructor's body runs, then handed to the clipper by address; only the
  // first count slots are meaningful.
  int32_t count = 4;
};

}  // namespace
}  // namespace vantrel
