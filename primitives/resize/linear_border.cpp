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
struct LinearBands {
  const ResizeBorder& border;
  const int32_t channels;
  const ResizeAxis &x = border.x, &y = border.y;
  const Element* const src = static_cast<const Element*>(border.pSrc);

  void writePixel(int32_t column, int32_t row, const Element* first, const Element* second,
                  Weight<Element> weight) const {
    Element* pixel = static_cast<Element*>(border.pDst) + ptrdiff_t(row) * border.dstStep + ptrdiff_t(column) * x.pitch;
    for (int32_t c = 0; c < channels; ++c) pixel[c] = interpolate(first[c], second[c], weight);
  }

  // A row of the top or bottom band, from the source's first or last row.
  void writeRow(int32_t row, const Element* edgeRow) const {
    const auto* weights = static_cast<const Weight<Element>*>(x.weights);
    for (int32_t column = 0; column < x.count; ++column) {
      const int32_t first = x.index[column] + (column < x.leading[0] ? x.pitch : 0);
      const int32_t second = x.index[column] + (column < x.count - x.trailing[0] ? x.pitch : 0);
      // 8u columns hold the weights of both taps.
      writePixel(column, row, edgeRow + first, edgeRow + second,
                 weights[sizeof(Element) == 1 ? 2 * column + 1 : column]);
    }
  }

  // A column of the left or right band, from the source's first or last column.
  void writeColumn(int32_t column, const Element* edgeColumn) const {
    const auto* weights = static_cast<const Weight<Element>*>(y.weights);
    for (int32_t row = y.leading[0]; row < y.count - y.trailing[0]; ++row) {
      const Element* upper = edgeColumn + y.index[row];
      writePixel(column, row, upper, upper + y.pitch, weights[row]);
    }
  }

  void write() const {
    for (int32_t row = 0; row < y.leading[0]; ++row) writeRow(row, src);
    for (int32_t column = 0; column < x.leading[0]; ++column) writeColumn(column, src);
    for (int32_t column = x.count - x.trailing[0]; column < x.count; ++column)
      writeColumn(column, src + x.index[column]);
    for (int32_t row = y.count - y.trailing[0]; row < y.count; ++row) writeRow(row, src + y.index[row]);
  }
};

}  // namespace

#define DEFINE_BORDER(family, type)                                               \
  void IN_BUILD(Resize##family##Border_##type##_Cn)(const ResizeBorder& border) { \
    LinearBands<Element_##type>{border, border.channels}.write();                 \
  }                                                                               \
  void IN_BUILD(Resize##family##Border_##type##_C1)(const ResizeBorder& border) { \
    LinearBands<Element_##type>{border, 1}.write();                               \
  }
FOR_EACH_DIRECT_TYPE(DEFINE_BORDER, Linear)

}  // namespace vantrel
