// The colours of a triangle's pixels: its texture in perspective, filtered, times its light.
#pragma once

#include <xmmintrin.h>

#include <array>

#include "platform/graphics/device.h"

namespace vantrel::graphics {

// Corners lie on a grid, so that two triangles agree exactly on the edge they share.
constexpr int64_t kSubpixels = 256;
struct ScreenPoint {
  int64_t x, y;
};

struct Corner {
  ScreenPoint at;
  float depth;  // the w of the projection
  float u, v;
  Color color;
};
using Triangle = std::array<Corner, 3>;

// Positive when the corners run clockwise on the screen.
inline int64_t TwiceArea(const Triangle& t) {
  return (t[1].at.x - t[0].at.x) * (t[2].at.y - t[0].at.y) - (t[2].at.x - t[0].at.x) * (t[1].at.y - t[0].at.y);
}

class Shader {
 public:
  Shader(const Triangle& triangle, const Surface& texture, int32_t maxAnisotropy);

  // Opaque colours for the pixels from `begin` up to `end` of row y, kBlockPixels at most.
  static constexpr int32_t kBlockPixels = 128;
  void Shade(int32_t begin, int32_t end, int32_t y, uint32_t (&colors)[kBlockPixels]) const;

 private:
  // A quantity that is linear on the screen. In perspective that holds for each of a corner's values over its depth.
  struct Plane {
    double origin, perX, perY;
    double at(double x, double y) const { return origin + perX * x + perY * y; }
  };

  // The samples that a pixel takes: so many, so far apart in the texture, centred on the pixel.
  struct Footprint {
    int32_t taps;
    float du, dv;
    ptrdiff_t lookAhead;  // in bytes, from a texel to the one needed two rows further down the screen
  };

  template <class Value>
  static Plane planeOf(const Triangle& triangle, Value value);
  Footprint footprintAt(ScreenPoint point, int32_t maxAnisotropy) const;
  void findTexturePositions(int32_t begin, int32_t y, int32_t groups, __m128* us, __m128* vs) const;
  __m128 lightAt(int32_t x, int32_t y) const;

  const Surface& texture;
  Plane one, u, v, red, green, blue;  // each over the depth; u and v in texels from the first texel's centre
  Footprint footprint;                // one for the whole triangle: a change in the number of taps would show as a seam
};

}  // namespace vantrel::graphics
