// Images in guarded memory, for the tests of primitives. Their rows lie as a test asks, and nothing between or around
// them may change.
#pragma once

#include <deque>
#include <functional>

#include "primitives/core/pixels.h"
#include "tests/support/support.h"

namespace vantrel {

// A layout as a value.
struct PixelFormat {
  int32_t stride;    // elements from one pixel to the next
  int32_t channels;  // those that are written, or the planes
  bool planar = false;
};
constexpr PixelFormat kC1 = {1, 1}, kC3 = {3, 3}, kAC4 = {4, 3}, kC4 = {4, 4}, kP3 = {1, 3, true}, kP4 = {1, 4, true};

// How rows lie in memory.
struct RowLayout {
  int32_t gap = 0;  // elements between two rows
  bool bottomUp = false;
  int32_t byteOffset = 0;  // of the memory, past a multiple of 64

  int32_t pitchOf(int32_t width) const { return bottomUp ? -(width + gap) : width + gap; }
};

// Rows of `width` elements in memory that begins and ends with a row. They start out as kMark. The gaps hold random
// values, and a change to one fails the test when the rows go.
template <class T = uint8_t>
class GuardedRows {
 public:
  static constexpr T kMark = 99;

  GuardedRows(int32_t width, int32_t height, RowLayout layout = {.gap = 3})
      : width(width),
        height(height),
        pitch(layout.pitchOf(width)),
        step(pitch * int32_t(sizeof(T))),
        memory(std::vector(size_t(height) * (width + layout.gap) - layout.gap, kMark), layout.byteOffset) {
    forEachGapElement([&](T& element) { gaps.push_back(element = T(RandomInt(0, 255))); });
  }

  ~GuardedRows() {
    std::vector<T> now;
    forEachGapElement([&](T& element) { now.push_back(element); });
    EXPECT_EQ(now, gaps) << "written between rows of " << width << " elements";
  }

  T* row(int32_t y) const { return memory.data() + ptrdiff_t(pitch < 0 ? y - (height - 1) : y) * pitch; }
  std::vector<T> contents(int32_t y) const { return {row(y), row(y) + width}; }
  // All rows without their gaps, the top one first.
  std::vector<T> contents() const {
    std::vector<T> all;
    for (int32_t y = 0; y < height; ++y) all.insert(all.end(), row(y), row(y) + width);
    return all;
  }

  const int32_t width, height;
  const int32_t pitch, step;  // from one row to the next, in elements and in bytes

 private:
  template <class Visit>
  void forEachGapElement(Visit visit) const {
    const size_t distance = std::abs(pitch);
    for (size_t next = distance; next < memory.size(); next += distance) {
      for (size_t i = next - distance + width; i < next; ++i) visit(memory[i]);
    }
  }

  Guarded<T> memory;
  std::vector<T> gaps;
};

// A frame in such rows; unless told otherwise, at any address and with any gap.
class StoredFrame {
 public:
  explicit StoredFrame(const TestFrame& frame, RowLayout layout = {RandomInt(0, 9), false, RandomInt(0, 15)});

  uint8_t* data() const { return rows.row(0); }
  TestFrame frame() const;

  const int32_t width, height, step;

 private:
  GuardedRows<> rows;
};

enum ElementType { Type_8u, Type_16u, Type_16s, Type_32f, Type_64f };

int32_t ElementBytes(ElementType type);

// An image whose type and layout are chosen at run time. Element e of a pixel is its channel or its plane, and its
// value a double. Gaps count in bytes here, so that elements may lie at any address.
class AnyImage {
 public:
  AnyImage(ElementType type, PixelFormat format, ImageSize size, RowLayout layout);

  // What a kernel takes: the first pixel, or the array of plane pointers.
  void* data() const;
  int32_t elements() const { return pixelFormat.planar ? pixelFormat.channels : pixelFormat.stride; }

  double get(int32_t x, int32_t y, int32_t e) const;
  void set(int32_t x, int32_t y, int32_t e, double value);

  // Both in the order of indexOf.
  void forEachElement(const std::function<void(int32_t x, int32_t y, int32_t e)>& visit) const;
  std::vector<double> values() const;
  size_t indexOf(int32_t x, int32_t y, int32_t e) const { return (size_t(y) * width + x) * elements() + e; }

  const ElementType elementType;
  const PixelFormat pixelFormat;
  const int32_t width, height, step;

 private:
  uint8_t* address(int32_t x, int32_t y, int32_t e) const;

  std::deque<GuardedRows<>> memory;
  uint8_t* planes[4] = {};
};

}  // namespace vantrel
