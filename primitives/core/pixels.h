// The vocabulary of images: sizes, element types, layouts, and how rows and elements are reached.
#pragma once

#include <cstddef>
#include <cstdint>
#include <cstring>

namespace vantrel {

struct ImageSize {
  int32_t width, height;
};

struct ImageRect {
  int32_t x, y, width, height;
};

// A place that may lie between pixels.
struct ImagePoint {
  double x, y;
};

// Element types, spelled so that a macro can paste them: Element_##type.
using Element_8u = uint8_t;
using Element_8s = int8_t;
using Element_16u = uint16_t;
using Element_16s = int16_t;
using Element_32f = float;
using Element_64f = double;

namespace {

constexpr bool operator==(ImageSize a, ImageSize b) { return a.width == b.width && a.height == b.height; }

constexpr ImageRect wholeOf(ImageSize size) { return {0, 0, size.width, size.height}; }

template <int Stride, int Channels, int Planes>
struct Layout {
  static constexpr int kStride = Stride;      // elements from one pixel of a plane to the next
  static constexpr int kChannels = Channels;  // those of them that are written
  static constexpr int kPlanes = Planes;      // a planar image is an array of plane pointers that share one step
  static constexpr bool kPlanar = Planes > 1;
  static constexpr bool kKeepsFourth = Channels < Stride;
};

using C1 = Layout<1, 1, 1>;
using C3 = Layout<3, 3, 1>;
using AC4 = Layout<4, 3, 1>;
using C4 = Layout<4, 4, 1>;
using P3 = Layout<1, 1, 3>;
using P4 = Layout<1, 1, 4>;

// Row y of an image whose rows are `step` bytes apart. The product is formed in 64 bits.
template <class T>
T* rowAt(T* image, ptrdiff_t step, ptrdiff_t y) {
  return (T*)((const char*)image + step * y);
}

// An element at any address, aligned or not, whatever type the memory has otherwise.
template <class T>
T load(const void* from) {
  T value;
  memcpy(&value, from, sizeof value);
  return value;
}

template <class T>
void store(void* to, T value) {
  memcpy(to, &value, sizeof value);
}

// Fills `left` pixels before a row of four-byte pixels and `right` pixels behind it with the first and the last pixel
// of `from`, which is as wide. Of each, the first BytesWritten bytes are written.
template <int BytesWritten>
void repeatEdgePixels(const uint8_t* from, uint8_t* row, ptrdiff_t width, ptrdiff_t left, ptrdiff_t right) {
  for (ptrdiff_t x = -left; x < 0; ++x) memcpy(row + 4 * x, from, BytesWritten);
  for (ptrdiff_t x = width; x < width + right; ++x) memcpy(row + 4 * x, from + 4 * (width - 1), BytesWritten);
}

// The first address from `pointer` on that is a multiple of `alignment`.
template <class T>
T* alignUp(T* pointer, uintptr_t alignment) {
  return (T*)((const char*)pointer + -uintptr_t(pointer) % alignment);
}

}  // namespace
}  // namespace vantrel

// List macros, for the names of a kernel family: FOR_EACH_LAYOUT(X, Linear, 8u) is X(Linear, 8u, C1) X(Linear, 8u, C3)
// … They nest: FOR_EACH_FORMAT(X, Linear) is X(Linear, 8u, C1) … X(Linear, 64f, P4).
// clang-format off
#define FOR_EACH_INTERLEAVED_LAYOUT(X, ...) \
  X(__VA_ARGS__ __VA_OPT__(,) C1)           \
  X(__VA_ARGS__ __VA_OPT__(,) C3)           \
  X(__VA_ARGS__ __VA_OPT__(,) AC4)          \
  X(__VA_ARGS__ __VA_OPT__(,) C4)
#define FOR_EACH_PLANAR_LAYOUT(X, ...) \
  X(__VA_ARGS__ __VA_OPT__(,) P3)      \
  X(__VA_ARGS__ __VA_OPT__(,) P4)
#define FOR_EACH_LAYOUT(X, ...) FOR_EACH_INTERLEAVED_LAYOUT(X, __VA_ARGS__) FOR_EACH_PLANAR_LAYOUT(X, __VA_ARGS__)

// The types that images are resampled in.
#define FOR_EACH_TYPE(X, ...)      \
  X(__VA_ARGS__ __VA_OPT__(,) 8u)  \
  X(__VA_ARGS__ __VA_OPT__(,) 16u) \
  X(__VA_ARGS__ __VA_OPT__(,) 16s) \
  X(__VA_ARGS__ __VA_OPT__(,) 32f) \
  X(__VA_ARGS__ __VA_OPT__(,) 64f)
#define FOR_EACH_FORMAT(X, ...) FOR_EACH_TYPE(FOR_EACH_LAYOUT, X __VA_OPT__(,) __VA_ARGS__)
// clang-format on
