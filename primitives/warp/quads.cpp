// Mapping a region to a quad, and cutting the quad with the destination region.
#include "primitives/warp/checks.h"
#include "primitives/warp/geometry.h"

namespace vantrel {
namespace {

// Turns a region of pixels into a quad and cuts that quad down to a box. The corner pixels go
// through the affine matrix, and the signs of the turns between the sides then tell whether the
// result is usable and which way it runs. Clipping measures the polygon once, then passes it
// through four one-line cuts that alternate between two arrays. Repeated vertices are dropped
// after the last cut, and a final range check discards results spoilt by overflow.
WarpVertex mapped(const AffineCoeffs& m, double x, double y) {
  return {(m.c00 * x + m.c01 * y) + m.c02, (m.c10 * x + m.c11 * y) + m.c12};
}

enum class Side { Top, Bottom, Left, Right };

template <Side S>
void clipAt(const WarpVertex* src, WarpVertex* dst, int32_t* count, double extreme, double line) {
  constexpr bool kHorizontal = S == Side::Top || S == Side::Bottom;
  constexpr auto kAcross = kHorizontal ? &WarpVertex::y : &WarpVertex::x;
  constexpr auto kAlong = kHorizontal ? &WarpVertex::x : &WarpVertex::y;
  // Positive inside, 0 on the line.
  const auto depth = [line](double across) {
    return S == Side::Top || S == Side::Left ? across - line : line - across;
  };

  // The extreme is measured before the first cut, and cuts only shrink the polygon, so it still
  // bounds it in the later ones. The vertices are copied even so, because the next step reads dst.
  if (depth(extreme) >= 0) {
    for (int32_t i = 0; i < *count; ++i) dst[i] = src[i];
    return;
  }
  int32_t kept = 0;
  for (int32_t i = 0; i < *count; ++i) {
    const WarpVertex p = src[i], q = src[(i + 1) % *count];
    const double from = depth(p.*kAcross), to = depth(q.*kAcross);
    // Both signs are strict, so an end on the line makes no crossing and is kept once, by the test
    // below. With a top line of 0, p = (0, -1) and q = (4, 3) cross at x = 1 * 4 / 4 + 0 = 1.
    if ((from < 0 && to > 0) || (from > 0 && to < 0)) {
      WarpVertex& crossing = dst[kept++];
      crossing.*kAcross = line;
      crossing.*kAlong = (line - p.*kAcross) * (q.*kAlong - p.*kAlong) / (q.*kAcross - p.*kAcross) + p.*kAlong;
    }
    if (to >= 0) dst[kept++] = q;
  }
  *count = kept;
}

// Returns the new count. The last vertex may still equal the first.
int32_t dropRepeats(WarpVertex* polygon, int32_t count) {
  int32_t kept = 0;
  for (int32_t i = 0; i < count; ++i) {
    if (kept == 0 || polygon[i].x != polygon[kept - 1].x || polygon[i].y != polygon[kept - 1].y) {
      polygon[kept++] = polygon[i];
    }
  }
  return kept;
}

bool isWithinAPixelOf(WarpBox box, const WarpVertex* polygon, int32_t count) {
  for (int32_t i = 0; i < count; ++i) {
    const auto [x, y] = polygon[i];
    // Negated as a whole, so that a NaN coordinate fails too. The 1.0 makes the sums doubles,
    // which cannot overflow at the ends of int32_t.
    if (!(x > box.left - 1.0 && x < box.right + 1.0 && y > box.top - 1.0 && y < box.bottom + 1.0)) return false;
  }
  return true;
}

}  // namespace

void IN_BUILD(WarpMapRectCorners)(const AffineCoeffs* coeffs, WarpBox rect, WarpQuad* quad) {
  *quad = {{mapped(*coeffs, rect.left, rect.top), mapped(*coeffs, rect.right, rect.top),
            mapped(*coeffs, rect.right, rect.bottom), mapped(*coeffs, rect.left, rect.bottom)}};
}

WarpOrientation IN_BUILD(WarpCheckQuad)(const WarpQuad* quad) {
  int rightTurns = 0;
  for (int i = 0; i < 4; ++i) {
    const WarpVertex before = quad->p[i], corner = quad->p[(i + 1) % 4], after = quad->p[(i + 2) % 4];
    // With y pointing down, a positive product is a right turn as displayed: (1, 0) followed by
    // (0, 1) gives 1.
    const double turn = cross(corner - before, after - corner);
    if (turn == 0) return WarpDegenerate;
    rightTurns += turn > 0;
  }
  return rightTurns == 4 ? WarpClockwise : rightTurns == 0 ? WarpCounterClockwise : WarpNotConvex;
}

Status IN_BUILD(WarpMapRoiQuad)(ImageRect roi, WarpQuad* quad, const AffineCoeffs* coeffs) {
  if (!isBoundedRegion(roi)) return StatusBadSize;
  IN_BUILD(WarpMapRectCorners)(coeffs, boxOf(roi), quad);
  // Both failures are negative enumerators. The quad has been written even then.
  return IN_BUILD(WarpCheckQuad)(quad) < 0 ? StatusBadTransform : StatusOk;
}

#define DEFINE_CLIP(side)                                                                               \
  void IN_BUILD(WarpClip##side)(const WarpVertex* src, WarpVertex* dst, int32_t* count, double extreme, \
                                int32_t line) {                                                         \
    clipAt<Side::side>(src, dst, count, extreme, line);                                                 \
  }
DEFINE_CLIP(Top)
DEFINE_CLIP(Bottom)
DEFINE_CLIP(Left)
DEFINE_CLIP(Right)

void IN_BUILD(WarpClipQuad)(WarpVertex* polygon, WarpVertex* scratch, int32_t* count, WarpBox box) {
  const Extent extent = extentOf(polygon, *count);
  // Strict, so a polygon that just touches the box goes on and may leave a segment or a point.
  if (box.top > extent.yMax || extent.yMin > box.bottom || box.left > extent.xMax || extent.xMin > box.right) {
    *count = 0;
    return;
  }
  if (box.bottom < extent.yMax || extent.yMin < box.top || box.right < extent.xMax || extent.xMin < box.left) {
    // The number of cuts is even, which brings the result back into polygon.
    IN_BUILD(WarpClipTop)(polygon, scratch, count, extent.yMin, box.top);
    IN_BUILD(WarpClipBottom)(scratch, polygon, count, extent.yMax, box.bottom);
    IN_BUILD(WarpClipLeft)(polygon, scratch, count, extent.xMin, box.left);
    IN_BUILD(WarpClipRight)(scratch, polygon, count, extent.xMax, box.right);
    *count = dropRepeats(polygon, *count);
  }
  // Corners so far away that the crossings overflow, or miss by whole pixels, leave nothing that could be drawn.
  if (!isWithinAPixelOf(box, polygon, *count)) *count = 0;
}

}  // namespace vantrel
