// What makes a pixel a peak of the gradient's magnitude: one rule, for single pixels and for vectors of them.
#pragma once

#include "primitives/core/pixels.h"
#include "primitives/edges/canny_kernels.h"

namespace vantrel {
namespace {

constexpr double kTan22 = 0.41421356237309503, kTan67 = 2.414213562373095;  // of 22.5 and 67.5 degrees

// Which way a gradient points. Neither vertical nor horizontal is diagonal, and the signs tell which diagonal.
template <class Mask>
struct Sector {
  Mask vertical, horizontal, oppositeSigns;
};

// All that the suppression of row y reads and writes.
template <class Derivative, class Magnitude, class Coordinate>
struct SuppressedRow {
  const Derivative *dx, *dy;
  const Magnitude *above, *centre, *below;
  uint8_t* map;
  Coordinate* stack;
  int32_t* count;
  Magnitude high;
  uint8_t* dst;
  int32_t y;

  // Compares Lanes, a Magnitude or a vector of them, with both neighbours along the gradient. Of two equals, the left
  // or the upper one is the peak; on a diagonal neither is.
  template <class Lanes, class Mask>
  Mask isPeak(ptrdiff_t x, Sector<Mask> sector) const {
    const auto at = [x](const Magnitude* row, int offset) { return load<Lanes>(row + x + offset); };
    const Lanes own = at(centre, 0);
    const auto both = [](Mask a, Mask b) -> Mask { return a & b; };  // without the branch of &&
    const Mask across = both(own > at(centre, -1), own >= at(centre, 1));
    const Mask down = both(own > at(above, 0), own >= at(below, 0));
    const Mask rising = both(own > at(above, 1), own > at(below, -1));
    const Mask falling = both(own > at(above, -1), own > at(below, 1));
    return sector.vertical ? down : sector.horizontal ? across : sector.oppositeSigns ? rising : falling;
  }

  // Makes an edge of pixel first + i for each bit i that is set.
  void addEdges(ptrdiff_t first, uint64_t pixels) const {
    Coordinate* top = stack + *count;
    for (; pixels; pixels &= pixels - 1) {
      const ptrdiff_t x = first + __builtin_ctzll(pixels);
      dst[x] = kCannyEdge;
      *top++ = Coordinate(y);
      *top++ = Coordinate(x);
    }
    *count = int32_t(top - stack);
  }

  // The limits of the sectors are multiplied in the precision Real, then rounded to float.
  template <class Real>
  void suppressPixel(ptrdiff_t x) const {
    const float gradientX = dx[x], gradientY = dy[x];
    const float sizeX = __builtin_fabsf(gradientX), sizeY = __builtin_fabsf(gradientY);
    const bool peak = isPeak<Magnitude, bool>(
        x, {.vertical = sizeY > float(sizeX * Real(kTan67)),
            .horizontal = sizeY < float(sizeX * Real(kTan22)),
            .oppositeSigns = bool(__builtin_signbit(gradientX)) != bool(__builtin_signbit(gradientY))});
    map[x] = peak ? kCannyCandidate : 0;
    addEdges(x, (peak ? centre[x] : 0) > high);
  }
};

}  // namespace
}  // namespace vantrel
