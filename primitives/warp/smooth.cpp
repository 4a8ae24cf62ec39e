// Edge smoothing. Where an edge passes between two pixels, the outer one takes as much of the inner one as the
// polygon reaches towards it.
#include "primitives/warp/formats.h"
#include "primitives/warp/geometry.h"

namespace vantrel {
namespace {

template <class Element>
void blendElements(void* a, const void* b, int count, double wA, double wB) {
  for (size_t i = 0; i < count * sizeof(Element); i += sizeof(Element)) {
    void* to = static_cast<char*>(a) + i;
    store(to, halfAway<Element>(load<Element>(to) * wA + load<Element>(static_cast<const char*>(b) + i) * wB));
  }
}

auto blendOf(int32_t type) {
  switch (type) {
    case WarpType_8u: return blendElements<Element_8u>;
    case WarpType_32f: return blendElements<Element_32f>;
    case WarpType_64f: return blendElements<Element_64f>;
    case WarpType_16s: return blendElements<Element_16s>;
    default: return blendElements<Element_16u>;
  }
}

// Follows a flat edge from p to q column by column and calls blend(x, outerY, innerY, outerWeight, innerWeight) where
// it passes between two of the rows top to bottom. Rounding can carry it a hair beyond them.
template <class Blend>
void followEdge(WarpVertex p, WarpVertex q, bool insideIsBelow, int32_t top, int32_t bottom, Blend blend) {
  const double slope = (q.y - p.y) / (q.x - p.x);
  for (int64_t x = ceilToInt(minOf(p.x, q.x)), last = floorToInt(maxOf(p.x, q.x)); x <= last; ++x) {
    const double y = (double(x) - p.x) * slope + p.y;
    if (!(y > top && y < bottom) || y == floor(y)) continue;
    const int32_t above = floorToInt(y), below = above + 1;
    const int32_t outer = insideIsBelow ? above : below, inner = insideIsBelow ? below : above;
    blend(int32_t(x), outer, inner, fabs(y - outer), fabs(y - inner));
  }
}

WarpVertex transposed(WarpVertex v) { return {v.y, v.x}; }

}  // namespace

void IN_BUILD(WarpBlendEdgePixel)(void* dst, int32_t dstStep, int32_t code, int32_t xA, int32_t yA, int32_t xB,
                                  int32_t yB, double wA, double wB) {
  const WarpFormat format(code);
  const SubImage a(dst, dstStep, format, xA, yA), b(dst, dstStep, format, xB, yB);
  for (int k = 0; k < format.planes(); ++k) blendOf(format.type)(a.plane(k), b.plane(k), format.stride(), wA, wB);
}

void IN_BUILD(WarpSmoothEdges)(void* dst, int32_t dstStep, int32_t code, const WarpQuad* quad, WarpBox box,
                               WarpOrientation orientation) {
  const auto blendInColumn = [=](int32_t x, int32_t outerY, int32_t innerY, double outerWeight, double innerWeight) {
    IN_BUILD(WarpBlendEdgePixel)(dst, dstStep, code, x, outerY, x, innerY, outerWeight, innerWeight);
  };
  const auto blendInRow = [=](int32_t y, int32_t outerX, int32_t innerX, double outerWeight, double innerWeight) {
    IN_BUILD(WarpBlendEdgePixel)(dst, dstStep, code, outerX, y, innerX, y, outerWeight, innerWeight);
  };

  const ClippedQuad polygon(*quad, box);
  if (polygon.count < 3) return;
  const bool clockwise = orientation == WarpClockwise;
  for (int32_t i = 0; i < polygon.count; ++i) {
    const WarpVertex p = polygon.vertices[i], q = polygon.vertices[(i + 1) % polygon.count], edge = q - p;
    if (edge.x == 0 || edge.y == 0) continue;
    if (fabs(edge.y) <= fabs(edge.x)) {
      followEdge(p, q, clockwise == (edge.x > 0), box.top, box.bottom, blendInColumn);
    } else {  // a steep edge is a flat one of the transposed image
      followEdge(transposed(p), transposed(q), clockwise != (edge.y > 0), box.left, box.right, blendInRow);
    }
  }
}

}  // namespace vantrel
