// The 24 formats of rotation and warp: what a format code says, and lists of them in the order of the tables.
#pragma once

#include "primitives/warp/warp.h"

// clang-format off
#define FOR_EACH_WARP_LAYOUT(X, ...)                        \
  X(__VA_ARGS__, C1) X(__VA_ARGS__, C3) X(__VA_ARGS__, AC4) \
  X(__VA_ARGS__, P3) X(__VA_ARGS__, C4) X(__VA_ARGS__, P4)
#define FOR_EACH_WARP_TYPE(X, ...) \
  X(__VA_ARGS__ __VA_OPT__(,) 8u)  \
  X(__VA_ARGS__ __VA_OPT__(,) 32f) \
  X(__VA_ARGS__ __VA_OPT__(,) 16u) \
  X(__VA_ARGS__ __VA_OPT__(,) 64f)
#define FOR_EACH_WARP_FORMAT(X, ...) FOR_EACH_WARP_TYPE(FOR_EACH_WARP_LAYOUT, X __VA_OPT__(,) __VA_ARGS__)
// clang-format on

namespace vantrel {

constexpr int kWarpLayoutCount = 6;

namespace {

class WarpFormat {
 public:
  explicit WarpFormat(int32_t code) : type(code & ~7), layout(code & 7) {}

  int tableRow() const { return type / 8 * kWarpLayoutCount + layout; }
  int planes() const { return layout == WarpLayout_P3 ? 3 : layout == WarpLayout_P4 ? 4 : 1; }
  bool isPlanar() const { return planes() > 1; }
  // Elements from one pixel of a plane to the next.
  int stride() const { return layout == WarpLayout_C1 || isPlanar() ? 1 : layout == WarpLayout_C3 ? 3 : 4; }
  int elementBytes() const { return type == WarpType_8u ? 1 : type == WarpType_32f ? 4 : type == WarpType_64f ? 8 : 2; }

  const int32_t type, layout;
};

// An image that starts at pixel (x, y) of another one. Void is `void` or `const void`.
template <class Void>
class SubImage {
 public:
  SubImage(Void* image, ptrdiff_t step, WarpFormat format, ptrdiff_t x, ptrdiff_t y) : planar(format.isPlanar()) {
    const ptrdiff_t offset = y * step + x * format.stride() * format.elementBytes();
    for (int k = 0; k < format.planes(); ++k) {
      planes[k] = (char*)(planar ? static_cast<Void* const*>(image)[k] : image) + offset;
    }
  }

  Void* plane(int k) const { return planes[k]; }
  // As kernels take it: the first pixel, or the array of plane pointers.
  Void* argument() { return planar ? planes : planes[0]; }

 private:
  Void* planes[4] = {};
  bool planar;
};

}  // namespace
}  // namespace vantrel
