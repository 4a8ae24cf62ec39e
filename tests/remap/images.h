// Images of any of the thirty formats in guarded memory, and a way to run any remap kernel on them.
#pragma once

#include <cmath>
#include <functional>

#include "primitives/remap/remap.h"
#include "tests/support/images.h"

namespace vantrel {
namespace {

struct Format {
  const char* name;
  RemapFormatRow row;
  ElementType type;
  int32_t stride, channels, planes;  // channels: per plane, those that are written

  int32_t elements() const { return stride * planes; }
  bool writes(int32_t element) const { return element < channels * planes; }
  PixelFormat pixelFormat() const { return {stride, channels * planes, planes > 1}; }
  bool isInteger() const { return type <= Type_16s; }
  double lowest() const { return type == Type_16s ? -32768 : 0; }
  double highest() const { return type == Type_8u ? 255 : lowest() + 65535; }
};

#define FORMAT(type, layout) \
  (Format{#type " " #layout, Remap_##type##_##layout, Type_##type, layout::kStride, layout::kChannels, layout::kPlanes})
#define LIST_FORMAT(type, layout) FORMAT(type, layout),
const Format kFormats[] = {FOR_EACH_FORMAT(LIST_FORMAT)};

// Rows start at odd addresses and are an odd number of bytes apart.
class Image : public AnyImage {
 public:
  // Element e of pixel (x, y) is value(x, y, e).
  Image(Format format, ImageSize size, const std::function<double(int32_t, int32_t, int32_t)>& value)
      : AnyImage(format.type, format.pixelFormat(), size, oddRows(format, size.width)), format(format), size(size) {
    forEachElement([&](int32_t x, int32_t y, int32_t e) { set(x, y, e, value(x, y, e)); });
  }

  double at(int32_t x, int32_t y = 0, int32_t e = 0) const { return get(x, y, e); }

  const Format format;
  const ImageSize size;

 private:
  static RowLayout oddRows(Format format, int32_t width) {
    const int32_t rowBytes = width * format.stride * ElementBytes(format.type);
    return {.gap = rowBytes % 2 ? 2 : 3, .byteOffset = 1};
  }
};

// The same image for the same arguments. The float types hold the values of 16u.
inline Image noiseImage(Format format, ImageSize size, uint32_t seed) {
  std::minstd_rand random(seed);
  return Image(format, size,
               [&](auto...) { return format.lowest() + random() % int32_t(format.highest() - format.lowest() + 1); });
}

inline Image flatImage(Format format, ImageSize size, double value) {
  return Image(format, size, [=](auto...) { return value; });
}

// Every row holds these values, in all channels.
inline Image stripes(Format format, const std::vector<double>& columns, int32_t height = 8) {
  return Image(format, {int32_t(columns.size()), height}, [&](int32_t x, auto...) { return columns[x]; });
}

using Point = ImagePoint;

// The points of a destination, row by row.
struct Maps {
  Maps(const Image& dst, const std::vector<Point>& points)
      : x(of(dst, points, &Point::x)), y(of(dst, points, &Point::y)) {}

  static Image of(const Image& dst, const std::vector<Point>& points, double Point::*axis) {
    return Image(dst.format.type == Type_64f ? FORMAT(64f, C1) : FORMAT(32f, C1), dst.size,
                 [&](int32_t x, int32_t y, int32_t) { return points[y * dst.size.width + x].*axis; });
  }

  Image x, y;
};

struct Bounds {
  int32_t xMin, yMin, xMax, yMax;
};

inline Bounds whole(const Image& image) { return {0, 0, image.size.width - 1, image.size.height - 1}; }

inline void run(RemapKernel* kernel, const Image& src, Bounds bounds, const Maps& maps, const Image& dst) {
  kernel(src.data(), src.step, dst.data(), dst.step, maps.x.data(), maps.x.step, maps.y.data(), maps.y.step,
         dst.size.width, dst.size.height, bounds.xMin, bounds.yMin, bounds.xMax, bounds.yMax, src.size.width - 1,
         src.size.height - 1);
}

// Points in and around the bounds, many of them on whole and half pixels. Floats hold them exactly.
inline std::vector<Point> pointsAround(Bounds bounds, int32_t count) {
  const auto coordinate = [](int32_t min, int32_t max) {
    const int32_t perPixel = RandomInt(0, 1) ? 2 : 1 << 16;
    return double(RandomInt(min * perPixel - perPixel * 3 / 2, max * perPixel + perPixel * 3 / 2)) / perPixel;
  };
  std::vector<Point> points(count);
  for (Point& point : points) point = {coordinate(bounds.xMin, bounds.xMax), coordinate(bounds.yMin, bounds.yMax)};
  return points;
}

// One column of one table.
struct Mode {
  RemapModeColumn column;
  bool smooth = false;
};

inline RemapKernel* kernelOf(Rules rules, Format format, Mode mode) {
  const RemapKernelTable* const tables[][2] = {{&gRemapKernelTable_Sse2, &gRemapSmoothKernelTable_Sse2},
                                               {&gRemapKernelTable_Ssse3, &gRemapSmoothKernelTable_Ssse3},
                                               {&gRemapKernelTable_Sse41, &gRemapSmoothKernelTable_Sse41},
                                               {&gRemapKernelTable_Avx, &gRemapSmoothKernelTable_Avx}};
  return (*tables[int(rules)][mode.smooth])[format.row][mode.column];
}

}  // namespace
}  // namespace vantrel
