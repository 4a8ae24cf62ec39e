// Plain, slow statements of the border rules, the Sobel sums and the Canny detector, for the tests to compare with.
#pragma once

#include <cmath>
#include <optional>
#include <utility>

#include "primitives/core/modes.h"
#include "tests/support/images.h"

namespace vantrel {

using Weights = std::vector<int>;

template <class T>
struct Plane {
  Plane(int width, int height) : width(width), height(height), values(size_t(width) * height) {}
  T& at(int x, int y) { return values[size_t(y) * width + x]; }
  T at(int x, int y) const { return values[size_t(y) * width + x]; }
  bool contains(int x, int y) const { return x >= 0 && x < width && y >= 0 && y < height; }

  int width, height;
  std::vector<T> values;
};

// Which position stands for position i, at most 2 beyond a line of n; none for the border value.
inline std::optional<int> standIn(int i, int n, int rule, bool memoryBefore, bool memoryAfter) {
  const auto isReal = [=](int j) { return j < 0 ? memoryBefore : j < n || memoryAfter; };
  if (isReal(i) || rule == BorderInMemory) return i;
  if (rule == BorderConst) return std::nullopt;
  if (rule == BorderReplicate) return i < 0 ? 0 : n - 1;
  if (rule == BorderWrap) return (i + 2 * n) % n;
  const int repeat = rule == BorderMirrorEdge, mirrored = i < 0 ? -i - repeat : 2 * n - 2 + repeat - i;
  if (isReal(mirrored)) return mirrored;
  return n == 1 ? 0 : (i + 2) % 2;  // only a mirror without repeat overshoots a line of 2, and that alternates
}

// A random gray image in guarded memory that ends where the border type says it does.
class BorderedImage {
 public:
  static constexpr uint8_t kBorderValue = 77;

  BorderedImage(int width, int height, int radius, int borderType)
      : width(width),
        height(height),
        step(width + 2 * radius + 1),
        borderType(borderType),
        origin(radius * (has(BorderFlagTopInMemory) * step + has(BorderFlagLeftInMemory))),
        bytes(RandomBytes(origin + (height - 1) * step + width +
                          radius * (has(BorderFlagBottomInMemory) * step + has(BorderFlagRightInMemory)))) {}

  const uint8_t* pixels() const { return bytes.data() + origin; }

  int at(int x, int y) const {
    const auto column = standIn(x, width, borderType & 15, has(BorderFlagLeftInMemory), has(BorderFlagRightInMemory));
    const auto row = standIn(y, height, borderType & 15, has(BorderFlagTopInMemory), has(BorderFlagBottomInMemory));
    return column && row ? pixels()[*row * step + *column] : kBorderValue;
  }

  // Row y of the image under a mask that is the product of two centred sets of weights.
  std::vector<int16_t> filtered(int y, const Weights& across, const Weights& down = {1}) const {
    const int columns = across.size(), rows = down.size();
    std::vector<int16_t> sums(width);
    for (int x = 0; x < width; ++x) {
      for (int j = 0; j < rows; ++j) {
        for (int i = 0; i < columns; ++i) sums[x] += across[i] * down[j] * at(x + i - columns / 2, y + j - rows / 2);
      }
    }
    return sums;
  }

  const int width, height, step, borderType;

 private:
  bool has(int flag) const { return (borderType & flag) || (borderType & 15) == BorderInMemory; }

  int origin;
  Guarded<> bytes;
};

// Sorts gradients by their angle, and sweeps the image until no edge spreads any more. It ignores the last-bit
// differences between the detector's columns, which derivatives below 3771 don't show.
inline std::vector<uint8_t> referenceCanny(const Plane<int16_t>& dx, const Plane<int16_t>& dy, float low, float high) {
  const auto magnitude = [&](int x, int y) {
    const int sum = dx.contains(x, y) ? std::abs(dx.at(x, y)) + std::abs(dy.at(x, y)) : 0;
    return sum > low ? sum : 0;
  };
  const auto isPeak = [&](int x, int y) {
    const double degrees = std::atan2(std::abs(dy.at(x, y)), std::abs(dx.at(x, y))) * 180 / M_PI;
    const int own = magnitude(x, y), slant = dx.at(x, y) * dy.at(x, y) < 0 ? -1 : 1;
    if (degrees < 22.5) return own > magnitude(x - 1, y) && own >= magnitude(x + 1, y);
    if (degrees > 67.5) return own > magnitude(x, y - 1) && own >= magnitude(x, y + 1);
    return own > magnitude(x - slant, y - 1) && own > magnitude(x + slant, y + 1);
  };
  Plane<uint8_t> edges(dx.width, dx.height);
  const auto touchesEdge = [&](int x, int y) {
    for (int i = 0; i < 9; ++i) {
      if (edges.contains(x + i % 3 - 1, y + i / 3 - 1) && edges.at(x + i % 3 - 1, y + i / 3 - 1)) return true;
    }
    return false;
  };
  for (bool spreading = true; std::exchange(spreading, false);) {
    for (int y = 0; y < dx.height; ++y) {
      for (int x = 0; x < dx.width; ++x) {
        if (!edges.at(x, y) && (magnitude(x, y) > high || touchesEdge(x, y)) && isPeak(x, y)) {
          edges.at(x, y) = 255;
          spreading = true;
        }
      }
    }
  }
  return edges.values;
}

}  // namespace vantrel
