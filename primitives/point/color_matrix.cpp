// The 3 x 4 colour matrix.
#include "primitives/core/float_modes.h"
#include "primitives/core/numbers.h"
#include "primitives/core/simd.h"
#include "primitives/point/point.h"

namespace vantrel {
namespace {

// Output k of one pixel, or of four pixels side by side. The order of the operations is part of the result.
template <class Real>
Real weigh(const Real* columns, int k, const Real (&x)[3]) {
  // Columns lie four floats apart, the constant one last. Float addition isn't associative, so
  // regrouping could change the last bit and with it a rounded result. Scalar and vector code
  // share this line to agree.
  return (columns[12 + k] + x[0] * columns[k]) + (x[2] * columns[8 + k] + x[1] * columns[4 + k]);
}

// NaN counts as too large.
template <class Element>
Element toElement(float value) {
  // Only NaN differs from itself. Float elements keep it; for integers it is replaced before the
  // conversion.
  return nearestEven<Element>(std::is_integral_v<Element> && value != value ? 65536.0f : value);
}

// Channel k of a pixel lies srcOffsets[k] or dstOffsets[k] bytes behind its first.
template <class Element>
void transformPixels(const void* src, const ptrdiff_t (&srcOffsets)[3], void* dst, const ptrdiff_t (&dstOffsets)[3],
                     ptrdiff_t stride, ptrdiff_t pixels, const float* columns) {
  for (ptrdiff_t i = 0; i < pixels; ++i) {
    // The stride counts elements and the offsets count bytes: at stride 1 with two-byte elements,
    // pixel 3 starts at byte 6.
    const ptrdiff_t at = i * stride * sizeof(Element);
    float x[3];
    // All three inputs are read before the first store, so a pixel may be transformed in place.
    for (int k = 0; k < 3; ++k) x[k] = load<Element>(static_cast<const char*>(src) + at + srcOffsets[k]);
    for (int k = 0; k < 3; ++k) {
      store(static_cast<char*>(dst) + at + dstOffsets[k], toElement<Element>(weigh(columns, k, x)));
    }
  }
}

// `count` is in elements, not pixels; the layout's stride turns it into pixels.
template <class Element, class Layout>
void interleavedRow(const void* src, void* dst, ptrdiff_t count, const float* columns) {
  constexpr ptrdiff_t kOffsets[] = {0, sizeof(Element), 2 * sizeof(Element)};
  transformPixels<Element>(src, kOffsets, dst, kOffsets, Layout::kStride, count / Layout::kStride, columns);
}

// The frames' format: four pixels a step, one vector per channel.
template <>
void interleavedRow<uint8_t, AC4>(const void* src, void* dst, ptrdiff_t count, const float* columns) {
  __m128 wideColumns[16];
  for (int i = 0; i < 16; ++i) wideColumns[i] = _mm_set1_ps(columns[i]);
  const auto transform = [&](__m128i old, __m128i pixels) {
    const auto channel = [&](int k) { return _mm_cvtepi32_ps(_mm_srli_epi32(pixels, 8 * k) & fourPixels(0xFF)); };
    const __m128 x[] = {channel(0), channel(1), channel(2)};
    // The fourth byte comes from the destination, not from the source.
    __m128i result = onlyFourth(old);
    for (int k = 0; k < 3; ++k) {
      // _mm_min_ps returns its second operand if either is NaN, so NaN becomes 255; swapping the
      // operands would lose that. Without the limits, a result outside 0 … 255 would spill into
      // the bytes of other channels.
      const __m128 limited = _mm_max_ps(_mm_min_ps(weigh(wideColumns, k, x), _mm_set1_ps(255)), _mm_setzero_ps());
      result |= _mm_slli_epi32(_mm_cvtps_epi32(limited), 8 * k);
    }
    return result;
  };
  mapPixels(static_cast<uint8_t*>(dst), count / 4, transform, static_cast<const uint8_t*>(src));
}

}  // namespace

#define DEFINE_INTERLEAVED(name, type, layout)                                             \
  void IN_BUILD(name)(const void* src, void* dst, ptrdiff_t count, const float* columns) { \
    interleavedRow<Element_##type, layout>(src, dst, count, columns);                      \
  }
// In the planar kernels `count` is in pixels. The first plane of each image is the pointer itself;
// offsets 0 and 1 lead to the other source planes, 2 and 3 to the other destination planes, in
// bytes.
#define DEFINE_KERNELS(type)                                                                                          \
  DEFINE_INTERLEAVED(ColorMatrixRow_##type##_C3, type, C3)                                                            \
  DEFINE_INTERLEAVED(ColorMatrixRow_##type##_AC4, type, AC4)                                                          \
  void IN_BUILD(ColorMatrixRow_##type##_P3)(const void* src, void* dst, const int32_t* planeOffsets, ptrdiff_t count, \
                                            const float* columns) {                                                   \
    transformPixels<Element_##type>(src, {0, planeOffsets[0], planeOffsets[1]}, dst,                                  \
                                    {0, planeOffsets[2], planeOffsets[3]}, 1, count, columns);                        \
  }
FOR_EACH_COLOR_MATRIX_TYPE(DEFINE_KERNELS)
DEFINE_INTERLEAVED(ColorMatrixRow_32f_C3_Aligned, 32f, C3)
DEFINE_INTERLEAVED(ColorMatrixRow_32f_C3_Stream, 32f, C3)

Status IN_BUILD(ApplyColorMatrix)(uint8_t* image, int32_t step, int32_t width, int32_t height, const float m[12]) {
  if (!image || !m) return StatusNullPointer;
  if (width < 1 || height < 1) return StatusBadSize;
  if (step < 1) return StatusBadStep;

  float columns[16] = {};
  // Turns the rows of m into columns. m[6], row 1 and column 2, goes to columns[9], where weigh
  // finds the weight of x[2] for output 1; m[3] goes to columns[12], the constant of output 0.
  // Every fourth float stays 0.
  for (int i = 0; i < 12; ++i) columns[i % 4 * 4 + i / 4] = m[i];
  // _mm_cvtps_epi32 rounds by the thread's current mode, so this scope has to span the loop.
  const RoundToNearestScope rounding;
  for (int32_t y = 0; y < height; ++y) {
    uint8_t* row = rowAt(image, step, y);
    // The row is source and destination at once, which leaves its fourth bytes unchanged.
    IN_BUILD(ColorMatrixRow_8u_AC4)(row, row, 4 * ptrdiff_t(width), columns);
  }
  return StatusOk;
}

}  // namespace vantrel
