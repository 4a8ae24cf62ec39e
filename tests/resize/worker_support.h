// What the tests of the workers share: images of any format in guarded memory, and their comparison with the reference.
#pragma once

#include <functional>
#include <limits>

#include "tests/resize/resampling.h"

namespace vantrel {

template <class T>
constexpr int32_t kTypeCode = std::is_same_v<T, uint8_t>    ? Resize_8u
                              : std::is_same_v<T, uint16_t> ? Resize_16u
                              : std::is_same_v<T, int16_t>  ? Resize_16s
                              : std::is_same_v<T, float>    ? Resize_32f
                                                            : Resize_64f;

// Random elements without gaps between rows or planes.
template <class T>
class Image {
 public:
  Image(ImageSize size, PixelFormat format)
      : size(size), format(format), elements(planeLength() * (format.planar ? format.channels : 1)) {
    constexpr double kLow = std::is_integral_v<T> ? std::numeric_limits<T>::min() : -255;
    constexpr double kHigh = std::is_integral_v<T> ? std::numeric_limits<T>::max() : 255;
    for (size_t i = 0; i < elements.size(); ++i) elements[i] = T(RandomReal(kLow, kHigh));
    for (int c = 0; format.planar && c < format.channels; ++c) planes[c] = &at(0, 0, c);
  }
  // Every channel of pixel (x, y) is values[y x width + x].
  Image(int32_t width, const std::vector<T>& values, PixelFormat format = kC1)
      : Image({width, int32_t(values.size() / width)}, format) {
    for (size_t i = 0; i < values.size(); ++i) {
      for (int c = 0; c < format.channels; ++c) at(i % width, i / width, c) = values[i];
    }
  }

  size_t indexOf(int32_t x, int32_t y, int32_t c) const {
    return (size_t(y) * size.width + x) * format.stride + c * (format.planar ? planeLength() : 1);
  }
  T& at(int32_t x, int32_t y, int32_t c) const { return elements[indexOf(x, y, c)]; }
  int32_t step() const { return size.width * format.stride * sizeof(T); }
  void* origin() const { return format.planar ? (void*)planes : elements.data(); }

  const ImageSize size;
  const PixelFormat format;
  Guarded<T> elements;

 private:
  size_t planeLength() const { return size_t(size.width) * size.height * format.stride; }
  T* planes[4] = {};
};

struct Mapping {
  double xFactor, yFactor, xShift = 0, yShift = 0;
};

// The context of a call that maps a whole image, by the filter path if the mode has one. The mode isn't lowered,
// however small the image.
inline ResizeContext ContextOf(ImageSize srcSize, Mapping mapping, int32_t mode) {
  const ResizeCall call = {.srcSize = srcSize,
                           .dstRoi = {0, 0, INT32_MAX, INT32_MAX},
                           .xFactor = mapping.xFactor,
                           .yFactor = mapping.yFactor,
                           .xShift = mapping.xShift,
                           .yShift = mapping.yShift,
                           .interpolation = mode | InterpolationFlagAntialias};
  ResizeContext context = call.context();
  context.mode = mode;
  return context;
}

// The smallest image that holds a context's rectangle.
inline ImageSize DstSizeOf(const ResizeContext& context) {
  return {context.dstX + context.dstWidth, context.dstY + context.dstHeight};
}

// Expects `resize` to write the reference's values into the context's rectangle, properly rounded, and nothing else.
// `slack` allows for a worker whose weights are coarser.
template <class T>
void ExpectResampled(const Image<T>& src, const ResizeContext& context,
                     const std::function<void(Image<T>& dst)>& resize, double slack = 0) {
  Image<T> dst(DstSizeOf(context), src.format);
  std::vector<double> expected(dst.elements.data(), dst.elements.data() + dst.elements.size());
  Resample(src.size, context, [&](int32_t x, int32_t y, const auto& valueOf) {
    for (int c = 0; c < src.format.channels; ++c) {
      expected[dst.indexOf(x, y, c)] =
          std::clamp<double>(valueOf([&](int i, int j) { return src.at(i, j, c); }), std::numeric_limits<T>::lowest(),
                             std::numeric_limits<T>::max());
    }
  });
  resize(dst);
  const double tolerance = std::is_integral_v<T> ? (sizeof(T) == 1 ? 0.501 : 0.6) : sizeof(T) == 4 ? 1e-3 : 1e-9;
  for (size_t i = 0; i < expected.size(); ++i) {
    ASSERT_NEAR(dst.elements[i], expected[i], tolerance + slack) << "element " << i;
  }
}

}  // namespace vantrel
