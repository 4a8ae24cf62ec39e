// The passes of the two edge flags: they write the ring of partly covered pixels around the resized rectangle.
#include "primitives/resize/arithmetic.h"
#include "primitives/resize/resize.h"

namespace vantrel {
namespace {

// How much of the pixel before the rectangle, and of the one behind it, lies between the mapped edges. They round as
// the check did, so the ring never leaves the destination region.
double coverageBefore(double edge) { return maxOf(0.0, wholePixelsBegin(edge) - edge); }
double coverageBehind(double edge) { return maxOf(0.0, edge - wholePixelsEnd(edge)); }

// The ring's part along one axis: the line before the rectangle, the rectangle's own lines, or the line behind it.
struct Stretch {
  int32_t begin, count;
  double coverage;
  int32_t inward;  // from one of its lines to the nearest line of the rectangle
};

void coverPixel(uint8_t* pixel, const uint8_t* edge, float coverage, bool overBlack) {
  for (int c = 0; c < 4; ++c) {
    const int32_t background = overBlack ? 0 : pixel[c];
    pixel[c] = roundInDouble<uint8_t>((edge[c] - background) * coverage + background);
  }
}

void coverArea(uint8_t* rect, int32_t step, Stretch columns, Stretch rows, bool overBlack) {
  const float coverage = float(columns.coverage * rows.coverage);
  for (ptrdiff_t y = rows.begin; y < ptrdiff_t(rows.begin) + rows.count; ++y) {
    uint8_t* row = rowAt(rect, step, y);
    const uint8_t* edgeRow = rowAt(rect, step, y + rows.inward);
    for (ptrdiff_t x = columns.begin; x < ptrdiff_t(columns.begin) + columns.count; ++x) {
      coverPixel(row + 4 * x, edgeRow + 4 * (x + columns.inward), coverage, overBlack);
    }
  }
}

void coverRing(uint8_t* rect, int32_t step, int32_t width, int32_t height, double xMin, double xMax, double yMin,
               double yMax, bool overBlack) {
  const Stretch across[] = {{-1, 1, coverageBefore(xMin), 1}, {0, width, 1, 0}, {width, 1, coverageBehind(xMax), -1}};
  const Stretch down[] = {{-1, 1, coverageBefore(yMin), 1}, {0, height, 1, 0}, {height, 1, coverageBehind(yMax), -1}};
  for (const Stretch& rows : down) {
    for (const Stretch& columns : across) {
      const bool inRing = rows.inward != 0 || columns.inward != 0;
      if (inRing && rows.coverage != 0 && columns.coverage != 0) coverArea(rect, step, columns, rows, overBlack);
    }
  }
}

}  // namespace

void IN_BUILD(ResizeEdgeBlend_8u_C4)(uint8_t* rect, int32_t dstStep, int32_t width, int32_t height, double xMin,
                                     double xMax, double yMin, double yMax) {
  coverRing(rect, dstStep, width, height, xMin, xMax, yMin, yMax, /*overBlack=*/false);
}

void IN_BUILD(ResizeEdgeFade_8u_C4)(uint8_t* rect, int32_t dstStep, int32_t width, int32_t height, double xMin,
                                    double xMax, double yMin, double yMax) {
  coverRing(rect, dstStep, width, height, xMin, xMax, yMin, yMax, /*overBlack=*/true);
}

}  // namespace vantrel
