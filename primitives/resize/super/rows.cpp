// The row of sums: filled from whole source rows, and widened for the columns outside the image.
#include "primitives/resize/super/sums.h"

namespace vantrel {
namespace {

// Builds the row of column sums in two steps: sumRows adds whole source rows down each column,
// then extendRow widens that row in place for columns outside the image. The second step moves
// sums as raw 32-bit values, so one version serves float and integer sums alike.
template <class Element, int Channels>
void sumRows(const Element* src, int32_t srcStep, int32_t width, int32_t rows, ColumnSum<Element>* sums,
             int32_t stride) {
  // One channel of floats adds its last width mod 16 columns in double precision.
  const int32_t inDouble = std::is_same_v<Element, float> && Channels == 1 ? maxOf(width, 0) % 16 : 0;
  clearSums<Channels>(sums, width - inDouble, stride);
  for (int32_t y = 0; y < rows; ++y) addRow<Channels>(rowAt(src, srcStep, y), sums, width - inDouble, stride);
  // At width 37, columns 0 to 31 are summed in floats above and 32 to 36 here, each rounded to
  // float once, after its last row.
  for (int32_t x = width - inDouble; x < width; ++x) {
    double sum = 0;
    for (int32_t y = 0; y < rows; ++y) sum += load<Element>(rowAt(src, srcStep, y) + x);
    sums[x] = ColumnSum<Element>(sum);
  }
}

template <int Channels>
void extendRow(void* row, int32_t width, int32_t left, int32_t right, int32_t stride) {
  const auto pixel = [=](ptrdiff_t x) { return static_cast<uint32_t*>(row) + x * strideOf<Channels>(stride); };
  // Copies just the channels, so at stride 4 a C3 pixel's fourth element stays untouched.
  const auto copy = [=](int32_t from, int32_t to) { memcpy(pixel(to), pixel(from), Channels * sizeof(uint32_t)); };
  const int32_t last = left + width - 1;
  if (left > 0) {
    // Runs downwards so that each sum is read before it is overwritten. With width 3 and left 2, a
    // b c becomes a a a b c.
    for (int32_t x = last; x > 0; --x) copy(maxOf(x - left, 0), x);
  }
  // Must follow the shift, which is what puts the row's final pixel at `last`.
  for (int32_t x = 1; x <= right; ++x) copy(last, last + x);
}

}  // namespace

#define DEFINE_SUM_ROWS(type, layout)                                                                                \
  void IN_BUILD(ResizeSuperSumRows_##type##_##layout)(const void* src, int32_t srcStep, int32_t width, int32_t rows, \
                                                      void* sums, int32_t pixelStride) {                             \
    sumRows<Element_##type, layout::kChannels>(static_cast<const Element_##type*>(src), srcStep, width, rows,        \
                                               static_cast<ColumnSum<Element_##type>*>(sums), pixelStride);          \
  }
FOR_EACH_SUPER_FORMAT(DEFINE_SUM_ROWS)

#define DEFINE_EXTEND_ROW(name, layout)                                                             \
  void IN_BUILD(name)(void* row, int32_t width, int32_t left, int32_t right, int32_t pixelStride) { \
    extendRow<layout::kChannels>(row, width, left, right, pixelStride);                             \
  }
DEFINE_EXTEND_ROW(ResizeSuperExtendRow_C1, C1)
DEFINE_EXTEND_ROW(ResizeSuperExtendRow_C3, C3)
DEFINE_EXTEND_ROW(ResizeSuperExtendRow_C4, C4)
DEFINE_EXTEND_ROW(ResizeSuperShiftLine_16s_C4, C4)

}  // namespace vantrel
