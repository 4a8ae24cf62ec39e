// Which destination pixels a warp covers: the quad of the source region, cut with the destination region and scanned
// into row spans; and the smoothing of its edges. Coverage depends on the last bit, so every order of operations in
// these functions is part of the result.
#pragma once

#include "primitives/warp/warp.h"

namespace vantrel {

using WarpVertex = ImagePoint;

// Where a region's corner pixels land: those of its top left, top right, bottom right and bottom left.
struct WarpQuad {
  WarpVertex p[4];
};

// A rectangle of pixels, all four sides included.
struct WarpBox {
  int32_t left, top, right, bottom;
};

// The columns to compute in one row, both included; none if xFirst > xLast.
struct WarpRowSpan {
  int32_t xFirst, xLast;
};

// How a polygon's vertices run as displayed. Only a quad under test can be one of the last two.
enum WarpOrientation : int32_t { WarpClockwise = 1, WarpCounterClockwise = 0, WarpNotConvex = -4, WarpDegenerate = -5 };

// Quads

using WarpMapRectCorners = void(const AffineCoeffs* coeffs, WarpBox rect, WarpQuad* quad);
PER_BUILD(WarpMapRectCorners, WarpMapRectCorners);

using WarpCheckQuad = WarpOrientation(const WarpQuad* quad);
PER_BUILD(WarpCheckQuad, WarpCheckQuad);

// Both in one: StatusBadSize for a bad region, StatusBadTransform for a quad without an orientation.
using WarpMapRoiQuad = Status(ImageRect roi, WarpQuad* quad, const AffineCoeffs* coeffs);
PER_BUILD(WarpMapRoiQuad, WarpMapRoiQuad);

// The quad of a rotation, which may be degenerate, and its extremes.
using RotateMapRoiCorners = Status(ImageRect roi, WarpQuad* quad, double angle, double xShift, double yShift);
using RotateQuadBound = void(const WarpQuad* quad, RotateBound bound);
PER_BUILD(RotateMapRoiCorners, RotateMapRoiCorners);
PER_BUILD(RotateQuadBound, RotateQuadBound);

// Clipping

// The room that clipping a quad needs in each of its two arrays.
constexpr int kWarpPolygonSlots = 9;

// Cuts a convex polygon with one line, adding at most one vertex. `extreme` is how far it reaches out on that side.
using WarpClipStep = void(const WarpVertex* src, WarpVertex* dst, int32_t* count, double extreme, int32_t line);
PER_BUILD(WarpClipStep, WarpClipTop);
PER_BUILD(WarpClipStep, WarpClipBottom);
PER_BUILD(WarpClipStep, WarpClipLeft);
PER_BUILD(WarpClipStep, WarpClipRight);

// Cuts a convex quad with a box, in place. What is left may be a segment, a point or nothing.
using WarpClipQuad = void(WarpVertex* polygon, WarpVertex* scratch, int32_t* count, WarpBox box);
PER_BUILD(WarpClipQuad, WarpClipQuad);

// Spans

// Fills one span for each whole row that a convex polygon of at least one vertex reaches, from the top.
using WarpScanPolygon = void(const WarpVertex* polygon, int32_t count, WarpOrientation orientation, WarpRowSpan* spans);
PER_BUILD(WarpScanPolygon, WarpScanPolygon);

// The spans of the quad's part in the box, in a block that the caller releases with MemFreeAligned. There is none
// after StatusNoRows and StatusNoMemory.
using WarpBuildSpans = Status(const WarpQuad* quad, WarpBox box, WarpOrientation orientation, WarpRowSpan** spans,
                              int32_t* firstRow, int32_t* lastRow);
PER_BUILD(WarpBuildSpans, WarpBuildSpans);

// Edge smoothing

// Blends the pixels of the box just outside the quad's slanted edges with their neighbours just inside.
using WarpSmoothEdges = void(void* dst, int32_t dstStep, int32_t code, const WarpQuad* quad, WarpBox box,
                             WarpOrientation orientation);
PER_BUILD(WarpSmoothEdges, WarpSmoothEdges);

// Pixel A becomes A wA + B wB in all its elements, the fourth of AC4 too.
using WarpBlendEdgePixel = void(void* dst, int32_t dstStep, int32_t code, int32_t xA, int32_t yA, int32_t xB,
                                int32_t yB, double wA, double wB);
PER_BUILD(WarpBlendEdgePixel, WarpBlendEdgePixel);

}  // namespace vantrel
