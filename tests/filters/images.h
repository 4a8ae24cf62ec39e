// Images in guarded memory, and the plain arithmetic that the filters are held against.
#pragma once

#include <algorithm>
#include <cmath>
#include <functional>
#include <limits>

#include "tests/support/images.h"

namespace vantrel {

// Half of the integers are extremes. Floats are small whole numbers, which add up exactly in any order.
template <class T>
T RandomElement() {
  if constexpr (std::is_floating_point_v<T>) {
    return T(RandomInt(-999, 999));
  } else {
    const int32_t low = std::numeric_limits<T>::min(), high = std::numeric_limits<T>::max();
    return T(RandomInt(0, 1) ? RandomInt(low, high) : RandomInt(0, 1) ? low : high);
  }
}

// Pixels around a region.
struct Margins {
  Margins(int32_t all = 0) : Margins(all, all, all, all) {}
  Margins(int32_t left, int32_t top, int32_t right, int32_t bottom)
      : left(left), top(top), right(right), bottom(bottom) {}
  int32_t left, top, right, bottom;
};

// A random image at a random alignment, with random gaps between its rows and not a byte to spare around them.
template <class T>
class TestImage {
 public:
  TestImage(int32_t width, int32_t height, PixelFormat format = kAC4, Margins margins = {})
      : width(width),
        height(height),
        format(format),
        rowLength((margins.left + width + margins.right) * format.stride),
        pitch(rowLength + RandomInt(0, 5)),
        first(margins.top * pitch + margins.left * format.stride),
        memory((margins.top + height + margins.bottom - 1) * pitch + rowLength, sizeof(T) * RandomInt(0, 3)) {
    std::generate_n(memory.data(), memory.size(), RandomElement<T>);
  }

  T* data() const { return memory.data() + first; }
  int32_t step() const { return int32_t(pitch * sizeof(T)); }
  T& at(int32_t x, int32_t y, int32_t c = 0) const { return data()[y * pitch + x * format.stride + c]; }
  void fill(T value) const { std::fill_n(memory.data(), memory.size(), value); }

  // Runs `filter`, which must store expected(x, y, channel) in the region and change nothing else.
  testing::AssertionResult becomes(const std::function<T(int32_t, int32_t, int32_t)>& expected,
                                   const std::function<void()>& filter) const {
    std::vector<T> wanted = memory.contents();
    for (int32_t y = 0; y < height; ++y) {
      for (int32_t x = 0; x < width; ++x) {
        for (int32_t c = 0; c < format.channels; ++c) wanted[&at(x, y, c) - memory.data()] = expected(x, y, c);
      }
    }
    filter();
    const ptrdiff_t i = std::mismatch(wanted.begin(), wanted.end(), memory.data()).first - wanted.begin();
    if (i == std::ssize(wanted)) return testing::AssertionSuccess();
    return testing::AssertionFailure() << "element " << i % pitch << " of row " << i / pitch << " of " << width << " x "
                                       << height << " x " << format.stride << " is " << +memory[i] << ", not "
                                       << +wanted[i];
  }

  testing::AssertionResult survives(const std::function<void()>& call) const {
    return becomes([&](int32_t x, int32_t y, int32_t c) { return at(x, y, c); }, call);
  }

  const int32_t width, height;
  const PixelFormat format;

 private:
  ptrdiff_t rowLength, pitch, first;
  Guarded<T> memory;
};

// Widths with and without whole vectors, and with every remainder.
constexpr int32_t kTestWidths[] = {1, 2, 3, 4, 5, 6, 7, 8, 9, 11, 12, 13, 16, 17, 33, 50};

// sum / divisor to nearest, ties to even, limited to the range of T. Floats are multiplied by the reciprocal.
template <class T>
T Quotient(int64_t sum, int32_t divisor) {
  if constexpr (std::is_floating_point_v<T>) {
    return float(sum) * (1 / float(divisor));
  } else {
    return T(std::clamp<double>(std::nearbyint(double(sum) / divisor), std::numeric_limits<T>::min(),
                                std::numeric_limits<T>::max()));
  }
}

// A square mask with its centre over the result.
struct TestMask {
  std::vector<int32_t> weights;
  int32_t divisor = 1;

  int32_t radius() const { return weights.size() == 9 ? 1 : 2; }

  // valueAt(dx, dy) is the element that far from the centre.
  template <class T>
  T apply(const auto& valueAt) const {
    int64_t sum = 0;
    auto weight = weights.begin();
    for (int32_t dy = -radius(); dy <= radius(); ++dy) {
      for (int32_t dx = -radius(); dx <= radius(); ++dx) sum += *weight++ * int64_t(valueAt(dx, dy));
    }
    return Quotient<T>(sum, divisor);
  }

  // For TestImage::becomes.
  template <class Out, class In>
  auto over(const TestImage<In>& src) const {
    return [&](int32_t x, int32_t y, int32_t c) {
      return apply<Out>([&](int32_t dx, int32_t dy) { return src.at(x + dx, y + dy, c); });
    };
  }
};

inline TestMask WithCentre(int32_t cells, int32_t others, int32_t centre, int32_t divisor = 1) {
  TestMask mask = {std::vector(cells, others), divisor};
  mask.weights[cells / 2] = centre;
  return mask;
}

inline const TestMask kPrewittHoriz = {{-1, -1, -1, 0, 0, 0, 1, 1, 1}}, kPrewittVert = {{1, 0, -1, 1, 0, -1, 1, 0, -1}};
inline const TestMask kSobelHoriz = {{-1, -2, -1, 0, 0, 0, 1, 2, 1}}, kSobelVert = {{1, 0, -1, 2, 0, -2, 1, 0, -1}};
inline const TestMask kRobertsDown = {{-1, 0, 0, 0, 1, 0, 0, 0, 0}}, kRobertsUp = {{0, 0, -1, 0, 1, 0, 0, 0, 0}};
inline const TestMask kHipass3 = WithCentre(9, -1, 8), kHipass5 = WithCentre(25, -1, 24);
inline const TestMask kLowpass3 = WithCentre(9, 1, 1, 9), kLowpass5 = WithCentre(25, 1, 1, 25);
inline const TestMask kGauss3 = {{1, 2, 1, 2, 4, 2, 1, 2, 1}, 16};
inline const TestMask kGauss5 = {
    {2, 7, 12, 7, 2, 7, 31, 52, 31, 7, 12, 52, 127, 52, 12, 7, 31, 52, 31, 7, 2, 7, 12, 7, 2}, 571};
inline const TestMask kLaplace5 = {
    {-1, -3, -4, -3, -1, -3, 0, 6, 0, -3, -4, 6, 20, 6, -4, -3, 0, 6, 0, -3, -1, -3, -4, -3, -1}};

// ALL_BUILDS with the second SSSE3 build; the second form takes the five names themselves.
#define FIVE_BUILDS(name) FIVE_NAMED(name##_Sse2, name##_Ssse3, name##_Ssse3b, name##_Sse41, name##_Avx)
#define FIVE_NAMED(...) FIVE_NAMED_(__VA_ARGS__)
#define FIVE_NAMED_(sse2, ssse3, ssse3b, sse41, avx)                                                     \
  RunnableBuilds<decltype(sse2)>({BUILD_OF(Sse2, sse2), BUILD_OF(Ssse3, ssse3), BUILD_OF(Ssse3, ssse3b), \
                                  BUILD_OF(Sse41, sse41), BUILD_OF(Avx, avx)})

}  // namespace vantrel
