// The row of sums: filled from whole source rows, and widened for the columns outside the image.
#include "primitives/resize/super/sums.h"

namespace vantrel {
namespace {

// A fourth element that isn't a channel is summed too, and never looked at.
template <class Element>
void sumRows(const void* src, int32_t srcStep, ptrdiff_t count, int32_t rows, void* sums) {
  memset(sums, 0, count * sizeof(ColumnSum<Element>));
  for (int32_t y = 0; y < rows; ++y) {
    addRow(rowAt(static_cast<const Element*>(src), srcStep, y), static_cast<ColumnSum<Element>*>(sums), count);
  }
}

// One channel of floats adds its last width mod 16 columns in double precision.
void sumFloatPlaneRows(const float* src, int32_t srcStep, int32_t width, int32_t rows, float* sums) {
  const int32_t floatColumns = width - width % 16;
  sumRows<float>(src, srcStep, floatColumns, rows, sums);
  for (int32_t x = floatColumns; x < width; ++x) {
    double sum = 0;
    for (int32_t y = 0; y < rows; ++y) sum += load<float>(rowAt(src, srcStep, y) + x);
    sums[x] = float(sum);
  }
}

template <class Element, int Channels>
void sumPixelRows(const void* src, int32_t srcStep, int32_t width, int32_t rows, void* sums, int32_t pixelStride) {
  if constexpr (std::is_same_v<Element, float> && Channels == 1) {
    sumFloatPlaneRows(static_cast<const float*>(src), srcStep, width, rows, static_cast<float*>(sums));
  } else {
    sumRows<Element>(src, srcStep, ptrdiff_t(width) * pixelStride, rows, sums);
  }
}

template <int Channels>
void extendRow(void* row, int32_t width, int32_t left, int32_t right, int32_t pixelStride) {
  constexpr size_t kSumBytes = 4;
  const auto pixel = [&](ptrdiff_t x) { return static_cast<uint8_t*>(row) + x * pixelStride * kSumBytes; };
  if (left > 0) memmove(pixel(left), row, pixel(width) - pixel(0));
  for (int32_t x = 1; x < left; ++x) memcpy(pixel(x), row, Channels * kSumBytes);
  const int32_t last = left + width - 1;
  for (int32_t x = 1; x <= right; ++x) memcpy(pixel(last + x), pixel(last), Channels * kSumBytes);
}

}  // namespace

#define DEFINE_SUM_ROWS(type, layout)                                                                                \
  void IN_BUILD(ResizeSuperSumRows_##type##_##layout)(const void* src, int32_t srcStep, int32_t width, int32_t rows, \
                                                      void* sums, int32_t pixelStride) {                             \
    sumPixelRows<Element_##type, layout::kChannels>(src, srcStep, width, rows, sums, pixelStride);                   \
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
