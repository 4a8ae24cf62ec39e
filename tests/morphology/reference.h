// Masks, and the plain definition of dilation and erosion.
#pragma once

#include <algorithm>
#include <string>

#include "tests/support/images.h"

namespace vantrel {

enum class Extreme { Max, Min };

// The cells lie row by row without gaps, and any value but 0 belongs to the mask.
struct TestMask {
  TestMask(int32_t width, int32_t height, int32_t anchorX, int32_t anchorY, uint8_t fill = 1)
      : width(width), height(height), anchorX(anchorX), anchorY(anchorY), cells(width * height, fill) {}
  // From rows like ".#.", in which # is a cell.
  TestMask(const std::vector<std::string>& rows, int32_t anchorX, int32_t anchorY)
      : TestMask(rows[0].size(), rows.size(), anchorX, anchorY) {
    // The width comes from the first row, so the others must be at least as long.
    for (size_t i = 0; i < cells.size(); ++i) cells[i] = rows[i / width][i % width] == '#';
  }

  int32_t width, height, anchorX, anchorY;
  std::vector<uint8_t> cells;
};

// With an even side the anchor is right of and below the middle: side 4 has two cells before it
// and one after.
inline TestMask Square(int32_t side) { return {side, side, side / 2, side / 2}; }

inline TestMask RandomlyAnchored(int32_t width, int32_t height, uint8_t fill = 1) {
  return {width, height, RandomInt(0, width - 1), RandomInt(0, height - 1), fill};
}

inline std::ostream& operator<<(std::ostream& out, const TestMask& mask) {
  return out << mask.width << " x " << mask.height << " at " << mask.anchorX << ", " << mask.anchorY;
}

inline TestFrame ByDefinition(Extreme extreme, const TestFrame& frame, const TestMask& mask) {
  // An empty mask leaves the image as it is. Without this line the result would keep its starting
  // colour, all 0 or all 255.
  if (std::ranges::count(mask.cells, 0) == std::ssize(mask.cells)) return frame;
  // Starts from the value that loses against any other, so the first cell always replaces it.
  TestFrame result(frame.width, frame.height, extreme == Extreme::Max ? Pixel{} : Pixel{255, 255, 255, 255});
  for (int32_t cell = 0; cell < std::ssize(mask.cells); ++cell) {
    if (!mask.cells[cell]) continue;
    // In a mask 3 wide with its anchor at 1, 1, cell 5 is in column 2 of row 1, which gives dx = 1
    // and dy = 0.
    const int32_t dx = cell % mask.width - mask.anchorX, dy = cell / mask.width - mask.anchorY;
    for (int32_t y = 0; y < frame.height; ++y) {
      for (int32_t x = 0; x < frame.width; ++x) {
        // Outside the frame the nearest edge pixel counts, which is what BorderReplicate asks of
        // the filters.
        const Pixel& under = frame.nearest(x + dx, y + dy);
        Pixel& pixel = result.at(x, y);
        for (int b = 0; b < 4; ++b) {
          pixel[b] = extreme == Extreme::Max ? std::max(pixel[b], under[b]) : std::min(pixel[b], under[b]);
        }
      }
    }
  }
  return result;
}

}  // namespace vantrel
