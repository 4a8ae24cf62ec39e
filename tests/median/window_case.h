// A random image for a window filter, and what a plain reference makes of it.
#pragma once

#include <algorithm>
#include <limits>
#include <span>

#include "primitives/core/pixels.h"
#include "tests/support/support.h"

namespace vantrel {
namespace {

// Source and destination are no larger than they must be, and have any address and step.
template <class Element>
class WindowCase {
 public:
  // Windows of `box` pixels over `size` pixels of `stride` elements.
  WindowCase(ImageSize size, ImageSize box, int stride)
      : size(size),
        pixelBytes(stride * sizeof(Element)),
        srcStep((size.width + box.width - 1) * pixelBytes + RandomInt(0, 3)),
        dstStep(size.width * pixelBytes + RandomInt(0, 3)),
        src(srcStep * (size.height + box.height - 2) + (size.width + box.width - 1) * pixelBytes, RandomInt(0, 15)),
        expected(RandomBytes(dstStep * (size.height - 1) + size.width * pixelBytes)),
        dst(expected, RandomInt(0, 15)) {
    // Few different values make ties, and with only two every fault of a network shows soonest.
    const int levels = std::array{1, 3, kHighest - kLowest}[RandomInt(0, 2)];
    for (int y = 0; y < size.height + box.height - 1; ++y) {
      for (int i = 0; i < (size.width + box.width - 1) * stride; ++i) {
        const int value = kLowest + RandomInt(0, levels) * ((kHighest - kLowest) / levels);
        store(source(0, y) + i * sizeof(Element), Element(value));
      }
    }
  }

  // Counted from the top-left pixel of the first window.
  uint8_t* source(int x, int y) const { return &src[y * srcStep + x * pixelBytes]; }
  int value(int x, int y, int c) const { return load<Element>(source(x, y) + c * sizeof(Element)); }

  // Expects reference(x, y, c) in the first `channels` elements of each pixel, and every other byte unchanged.
  template <class Reference>
  testing::AssertionResult gave(int channels, Reference reference) {
    for (int y = 0; y < size.height; ++y) {
      for (int x = 0; x < size.width; ++x) {
        for (int c = 0; c < channels; ++c) {
          store(&expected[y * dstStep + x * pixelBytes + c * sizeof(Element)], Element(reference(x, y, c)));
        }
      }
    }
    const size_t wrong = std::ranges::mismatch(expected, std::span(dst.data(), dst.size())).in1 - expected.begin();
    if (wrong == expected.size()) return testing::AssertionSuccess();
    return testing::AssertionFailure() << "byte " << wrong % dstStep << " of row " << wrong / dstStep << " in "
                                       << size.width << " x " << size.height;
  }

  // For windows that fill the box, or only its middle row and column.
  testing::AssertionResult gaveMedians(int channels, ImageSize box, bool cross = false) {
    std::vector<int> window;
    return gave(channels, [&](int x, int y, int c) {
      window.clear();
      for (int j = 0; j < box.height; ++j) {
        for (int i = 0; i < box.width; ++i) {
          if (!cross || i == box.width / 2 || j == box.height / 2) window.push_back(value(x + i, y + j, c));
        }
      }
      std::ranges::nth_element(window, window.begin() + window.size() / 2);
      return window[window.size() / 2];
    });
  }

  static constexpr int kLowest = std::numeric_limits<Element>::min(), kHighest = std::numeric_limits<Element>::max();

  const ImageSize size;
  const int pixelBytes, srcStep, dstStep;
  const Guarded<> src;
  std::vector<uint8_t> expected;
  const Guarded<> dst;
};

}  // namespace
}  // namespace vantrel
