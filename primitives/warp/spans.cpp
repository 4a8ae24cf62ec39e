// Scanning the clipped quad into row spans: two chains of edges run down from its top vertex, one on each side.
#include "primitives/core/memory.h"
#include "primitives/warp/geometry.h"

namespace vantrel {
namespace {

// An edge that misses a pixel by less than this still covers it.
constexpr double kTolerance = 1e-13;

int32_t firstColumn(double x) {
  const double column = ceil(x);
  return truncateToInt((x + 1.0) - column < kTolerance ? column - 1 : column);
}

int32_t lastColumn(double x) {
  const double column = floor(x);
  return truncateToInt((1.0 - x) + column < kTolerance ? column + 1 : column);
}

// One side of the polygon, followed edge by edge.
class Chain {
 public:
  Chain(const WarpVertex* polygon, int32_t count, int32_t top, int32_t direction)
      : polygon(polygon), count(count), direction(direction), end(top) {}

  double yStart() const { return start.y; }
  double yEnd() const { return polygon[end].y; }
  double xAt(double y) const { return (y - start.y) * slope + start.x; }
  bool meets(const Chain& other) const { return end == other.end; }

  // Moves on to the next edge that is not horizontal. False if the other chain's end comes first.
  bool advance(const Chain& other) {
    do {
      start = polygon[end];
      end = (end + count + direction) % count;
      if (const WarpVertex edge = polygon[end] - start; edge.y != 0) {
        slope = edge.x / edge.y;
        return true;
      }
    } while (!meets(other));
    return false;
  }

 private:
  const WarpVertex* polygon;
  int32_t count, direction, end;
  WarpVertex start = {};
  double slope = 0;
};

// Advances the chain that ends higher, or both if they end level. False at the bottom.
bool advanceChains(Chain& backward, Chain& forward) {
  if (forward.yEnd() < backward.yEnd()) return forward.advance(backward);
  if (!backward.advance(forward)) return false;
  return backward.yStart() < forward.yEnd() || forward.advance(backward);
}

int32_t topVertex(const WarpVertex* polygon, int32_t count) {
  int32_t top = 0;
  for (int32_t i = 1; i < count; ++i) {
    if (polygon[i].y < polygon[top].y) top = i;
  }
  return top;
}

}  // namespace

void IN_BUILD(WarpScanPolygon)(const WarpVertex* polygon, int32_t count, WarpOrientation orientation,
                               WarpRowSpan* spans) {
  if (count == 1) {
    spans[0] = {floorToInt(polygon[0].x), floorToInt(polygon[0].x)};
    return;
  }
  // This one stays if the polygon is a horizontal segment.
  spans[0] = {ceilToInt(minOf(polygon[0].x, polygon[1].x)), floorToInt(maxOf(polygon[0].x, polygon[1].x))};

  const int32_t top = topVertex(polygon, count);
  Chain backward(polygon, count, top, -1), forward(polygon, count, top, +1);
  const Chain& left = orientation == WarpClockwise ? backward : forward;
  const Chain& right = orientation == WarpClockwise ? forward : backward;
  const int64_t firstRow = ceilToInt(polygon[top].y);
  int64_t row = firstRow;
  while (advanceChains(backward, forward)) {
    for (const int64_t last = floorToInt(minOf(backward.yEnd(), forward.yEnd())); row <= last; ++row) {
      spans[row - firstRow] = {firstColumn(left.xAt(double(row))), lastColumn(right.xAt(double(row)))};
    }
    if (backward.meets(forward)) break;
  }
}

Status IN_BUILD(WarpBuildSpans)(const WarpQuad* quad, WarpBox box, WarpOrientation orientation, WarpRowSpan** spans,
                                int32_t* firstRow, int32_t* lastRow) {
  const ClippedQuad polygon(*quad, box);
  if (polygon.count < 1) return StatusNoRows;
  const Extent extent = extentOf(polygon.vertices, polygon.count);
  *firstRow = ceilToInt(extent.yMin);
  *lastRow = floorToInt(extent.yMax);
  const int64_t rows = int64_t(*lastRow) - *firstRow + 1;
  if (rows < 1 || floorToInt(extent.xMax) < ceilToInt(extent.xMin)) return StatusNoRows;

  WarpRowSpan* const block = *spans = static_cast<WarpRowSpan*>(MemAllocAligned(rows * sizeof(WarpRowSpan)));
  if (!block) return StatusNoMemory;
  // Whatever rounding has made of a sliver, every row gets a span, and every span lies in the box.
  for (int64_t i = 0; i < rows; ++i) block[i] = {0, -1};
  IN_BUILD(WarpScanPolygon)(polygon.vertices, polygon.count, orientation, block);
  for (int64_t i = 0; i < rows; ++i) block[i] = {maxOf(block[i].xFirst, box.left), minOf(block[i].xLast, box.right)};
  return StatusOk;
}

}  // namespace vantrel
