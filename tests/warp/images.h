// An image of any of the warp's formats, in guarded memory of exactly its size.
#pragma once

#include <deque>

#include "primitives/warp/warp.h"
#include "tests/support/support.h"

namespace vantrel {

constexpr int32_t kSmoothLinear = InterpolationLinear | InterpolationFlagSmoothEdge;

inline double RandomReal(double low, double high) { return std::uniform_real_distribution(low, high)(Random()); }

// In the order of the tables.
inline std::vector<int32_t> AllFormatCodes() {
  std::vector<int32_t> codes;
  for (int32_t i = 0; i < 24; ++i) codes.push_back(i / 6 * 8 + i % 6);
  return codes;
}

class WarpImage {
 public:
  // Random elements; `gap` bytes between rows.
  WarpImage(int32_t code, int32_t width, int32_t height, int32_t gap = 0)
      : type(code & ~7), layout(code & 7), width(width), height(height), step(width * pixelBytes() + gap) {
    for (int k = 0; k < (planar() ? elements() : 1); ++k) {
      planes[k] = memory.emplace_back(size_t(step * height - gap)).data();
    }
    forEachElement([&](int x, int y, int c) { set(x, y, c, randomValue()); });
  }

  bool planar() const { return layout == WarpLayout_P3 || layout == WarpLayout_P4; }
  bool integral() const { return type == WarpType_8u || type == WarpType_16u; }
  double largest() const { return type == WarpType_8u ? 255 : 65535; }
  int elements() const { return std::array{1, 3, 4, 3, 4, 4}[layout]; }
  int written() const { return layout == WarpLayout_AC4 ? 3 : elements(); }
  ImageSize size() const { return {width, height}; }
  ImageRect whole() const { return {0, 0, width, height}; }
  void* data() { return planar() ? static_cast<void*>(planes) : planes[0]; }
  uint8_t* bytes() { return planes[0]; }

  double get(int x, int y, int c) const {
    const uint8_t* at = address(x, y, c);
    if (integral()) return type == WarpType_8u ? *at : load<uint16_t>(at);
    return type == WarpType_32f ? load<float>(at) : load<double>(at);
  }

  void set(int x, int y, int c, double value) {
    uint8_t* at = address(x, y, c);
    if (integral()) return type == WarpType_8u ? store(at, uint8_t(value)) : store(at, uint16_t(value));
    type == WarpType_32f ? store(at, float(value)) : store(at, value);
  }

  template <class Visit>
  void forEachElement(Visit visit) const {
    for (int i = 0; i < width * height * elements(); ++i) {
      visit(i / elements() % width, i / elements() / width, i % elements());
    }
  }

  size_t indexOf(int x, int y, int c) const { return (size_t(y) * width + x) * elements() + c; }
  std::vector<double> values() const {
    std::vector<double> all;
    forEachElement([&](int x, int y, int c) { all.push_back(get(x, y, c)); });
    return all;
  }

  const int32_t type, layout, width, height, step;

 private:
  int elementBytes() const { return std::array{1, 4, 2, 8, 2}[type / 8]; }
  int pixelBytes() const { return elementBytes() * (planar() ? 1 : elements()); }
  double randomValue() const { return integral() ? RandomInt(0, int32_t(largest())) : RandomReal(-100, 100); }
  uint8_t* address(int x, int y, int c) const {
    return (planar() ? planes[c] : planes[0] + c * elementBytes()) + y * step + x * pixelBytes();
  }

  std::deque<Guarded<>> memory;
  uint8_t* planes[4] = {};
};

}  // namespace vantrel
