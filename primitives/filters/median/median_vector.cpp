// The vector median: of a window's pixels, the one whose colour is nearest to all the others.
#include "primitives/filters/median/median.h"

namespace vantrel {
namespace {

template <class Element>
struct Color {
  int32_t distanceTo(const Color& other) const {
    int32_t distance = 0;
    for (int c = 0; c < 3; ++c) distance += __builtin_abs(channels[c] - other.channels[c]);
    return distance;
  }

  Element channels[3];
};

// A window that slides along a row. Column x lives in slot x mod Side, and each pixel knows its total distance to each
// column, so that a step costs only the distances to the column that enters.
template <class Element, int Side>
class SlidingWindow {
 public:
  // Column x takes the place of column x - Side.
  void enter(ptrdiff_t x, const uint8_t* top, int32_t step) {
    const int slot = x % Side;
    for (int y = 0; y < Side; ++y) columns[slot][y].color = load<Color<Element>>(rowAt(top, step, y));
    for (int other = 0; other < Side; ++other) measure(slot, other);
  }

  // For the window whose first column is `left`. Of equal sums the first in reading order wins.
  Color<Element> median(ptrdiff_t left) const {
    Color<Element> best = {};
    int32_t bestSum = INT32_MAX;
    for (int y = 0; y < Side; ++y) {
      for (ptrdiff_t x = left; x < left + Side; ++x) {
        const Cell& cell = columns[x % Side][y];
        int32_t sum = 0;
        for (const int32_t distance : cell.distanceToColumn) sum += distance;
        if (sum < bestSum) {
          best = cell.color;
          bestSum = sum;
        }
      }
    }
    return best;
  }

 private:
  struct Cell {
    Color<Element> color;
    int32_t distanceToColumn[Side];
  };

  // Renews the totals between the columns in two slots, or within one.
  void measure(int a, int b) {
    int32_t fromA[Side] = {}, fromB[Side] = {};
    for (int i = 0; i < Side; ++i) {
      for (int j = 0; j < Side; ++j) {
        const int32_t distance = columns[a][i].color.distanceTo(columns[b][j].color);
        fromA[i] += distance;
        fromB[j] += distance;
      }
    }
    for (int y = 0; y < Side; ++y) {
      columns[a][y].distanceToColumn[b] = fromA[y];
      columns[b][y].distanceToColumn[a] = fromB[y];
    }
  }

  Cell columns[Side][Side] = {};
};

template <class Element, int Side>
void filterRow(const uint8_t* origin, int32_t srcStep, uint8_t* dst, int32_t width, ptrdiff_t pixelBytes) {
  SlidingWindow<Element, Side> window;
  for (ptrdiff_t right = 0, left = 1 - Side; left < width; ++right, ++left) {
    window.enter(right, origin + right * pixelBytes, srcStep);
    if (left >= 0) store(dst + left * pixelBytes, window.median(left));
  }
}

template <class Element, int Side>
void filterImage(const uint8_t* origin, int32_t srcStep, uint8_t* dst, int32_t dstStep, int32_t width, int32_t height,
                 int32_t pixelCode) {
  const ptrdiff_t pixelBytes = (pixelCode == 4 ? 4 : 3) * sizeof(Element);
  for (int32_t y = 0; y < height; ++y) {
    filterRow<Element, Side>(rowAt(origin, srcStep, y), srcStep, rowAt(dst, dstStep, y), width, pixelBytes);
  }
}

}  // namespace

#define DEFINE_KERNEL(side, type)                                                                               \
  void IN_BUILD(MedianFixedSquare##side##x##side##_##type)(const void* origin, int32_t srcStep, void* dst,      \
                                                           int32_t dstStep, int32_t width, int32_t height,      \
                                                           int32_t pixelCode) {                                 \
    filterImage<Element_##type, side>(static_cast<const uint8_t*>(origin), srcStep, static_cast<uint8_t*>(dst), \
                                      dstStep, width, height, pixelCode);                                       \
  }
DEFINE_KERNEL(3, 8u)
DEFINE_KERNEL(5, 8u)
DEFINE_KERNEL(3, 16s)
DEFINE_KERNEL(5, 16s)

}  // namespace vantrel
