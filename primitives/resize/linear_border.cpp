// The border bands of a linear resize. In a band both taps of one axis fall on the source's edge, so a pixel is one
// interpolation along that edge. For 8u that is one rounding, where the interior has two.
#include "primitives/core/pixels.h"
#include "primitives/resize/arithmetic.h"
#include "primitives/resize/direct.h"

namespace vantrel {
namespace {

// The share of the second tap.
template <class Element>
using Weight = std::conditional_t<sizeof(Element) == 1, uint16_t, float>;

template <class Element>
Element interpolate(Element first, Element second, Weight<Element> weight) {
  if constexpr (sizeof(Element) == 1) {
    return Element((first * (kWeightOne - weight) + second * weight + kWeightOne / 2) >> kWeightBits);
  } else {
    return roundInDouble<Element>(first + (second - first) * weight);
  }
}

template <class Element>
void writePixel(const ResizeBorder& border, int32_t column, int32_t row, const Element* first, const Element* second,
                Weight<Element> weight) {
  Element* dstRow = static_cast<Element*>(border.pDst) + ptrdiff_t(row) * border.dstStep;
  Element* pixel = dstRow + ptrdiff_t(column) * border.x.pitch;
  for (int32_t c = 0; c < border.channels; ++c) pixel[c] = interpolate(first[c], second[c], weight);
}

// A row of the top or bottom band, from the source's first or last row.
template <class Element>
void writeRow(const ResizeBorder& border, int32_t row, const Element* edgeRow) {
  const ResizeAxis& x = border.x;
  const auto* weights = static_cast<const Weight<Element>*>(x.weights);
  for (int32_t column = 0; column < x.count; ++column) {
    // In a corner one tap lies outside and falls on the other.
    const int32_t first = x.index[column] + (column < x.leading[0] ? x.pitch : 0);
    const int32_t second = x.index[column] + (column < x.count - x.trailing[0] ? x.pitch : 0);
    const ptrdiff_t slot = sizeof(Element) == 1 ? 2 * ptrdiff_t(column) + 1 : column;  // 8u holds both taps' weights
    writePixel(border, column, row, edgeRow + first, edgeRow + second, weights[slot]);
  }
}

// The left or right band, from the source's first or last column.
template <class Element>
void writeSide(const ResizeBorder& border, int32_t begin, int32_t end, const Element* edgeColumn) {
  const ResizeAxis& y = border.y;
  const auto* weights = static_cast<const Weight<Element>*>(y.weights);
  for (int32_t row = y.leading[0]; row < y.count - y.trailing[0]; ++row) {
    const Element* upper = edgeColumn + y.index[row];
    for (int32_t column = begin; column < end; ++column) {
      writePixel(border, column, row, upper, upper + y.pitch, weights[row]);
    }
  }
}

template <class Element>
void writeBands(const ResizeBorder& border) {
  const Element* src = static_cast<const Element*>(border.pSrc);
  const ResizeAxis &x = border.x, &y = border.y;
  for (int32_t row = 0; row < y.leading[0]; ++row) writeRow(border, row, src);
  if (x.leading[0] > 0) writeSide(border, 0, x.leading[0], src);
  if (x.trailing[0] > 0) writeSide(border, x.count - x.trailing[0], x.count, src + x.index[x.count - 1]);
  for (int32_t row = y.count - y.trailing[0]; row < y.count; ++row) writeRow(border, row, src + y.index[row]);
}

}  // namespace

#define DEFINE_BORDER(family, type)                                               \
  void IN_BUILD(Resize##family##Border_##type##_Cn)(const ResizeBorder& border) { \
    writeBands<Element_##type>(border);                                           \
  }                                                                               \
  void IN_BUILD(Resize##family##Border_##type##_C1)(const ResizeBorder& border) { writeBands<Element_##type>(border); }
FOR_EACH_DIRECT_TYPE(DEFINE_BORDER, Linear)

}  // namespace vantrel
