// The kernels of the right-angle turns. Pixels of four bytes move four at a time.
#include "primitives/warp/turns.h"

#include "primitives/core/numbers.h"
#include "primitives/core/simd.h"

namespace vantrel {
namespace {

// A pixel of `Bytes` bytes, of which the first `Written` are copied.
template <int Bytes, int Written>
struct MovedPixel {
  static constexpr ptrdiff_t kBytes = Bytes;

  static void copy(const uint8_t* from, uint8_t* to) { memcpy(to, from, Written); }
  static void storeFour(uint8_t* to, __m128i pixels) {
    store16(to, Written < Bytes ? keepFourth(pixels, load16(to)) : pixels);
  }
};

template <class Element, class L>
using PixelOf = MovedPixel<L::kStride * sizeof(Element), L::kChannels * sizeof(Element)>;

template <class Pixel>
void halfTurn(const void* src, void* dst, int32_t rows, int32_t cols, ptrdiff_t srcStep, ptrdiff_t dstStep) {
  for (ptrdiff_t i = 0; i < rows; ++i) {
    const uint8_t* from = rowAt(static_cast<const uint8_t*>(src), srcStep, -i);
    uint8_t* to = rowAt(static_cast<uint8_t*>(dst), dstStep, i);
    ptrdiff_t j = 0;
    if constexpr (Pixel::kBytes == 4) {
#pragma GCC unroll 4
      for (; j + 4 <= cols; j += 4) {
        Pixel::storeFour(to + 4 * j, reversePixels(load16(from - 4 * (j + 3))));
      }
    }
    for (; j < cols; ++j) Pixel::copy(from - j * Pixel::kBytes, to + j * Pixel::kBytes);
  }
}

// Column k of a block of 4 x 4 four-byte pixels becomes row k.
template <class Pixel>
void transposeBlock(const uint8_t* from, ptrdiff_t srcStep, uint8_t* to, ptrdiff_t dstStep) {
  const auto row = [=](int k) { return load16(from + k * srcStep); };
  const auto [a, b, c, d] = transpose4x4(row(0), row(1), row(2), row(3));
  Pixel::storeFour(to, a);
  Pixel::storeFour(to + dstStep, b);
  Pixel::storeFour(to + 2 * dstStep, c);
  Pixel::storeFour(to + 3 * dstStep, d);
}

// Pixel j of row i is pixel i of source row j.
template <class Pixel>
void transpose(const uint8_t* src, ptrdiff_t srcStep, uint8_t* dst, ptrdiff_t dstStep, int32_t rows, int32_t cols) {
  constexpr ptrdiff_t kSourcePixelsAhead = 32, kRowsAhead = 8;
  const ptrdiff_t blockRows = Pixel::kBytes == 4 ? rows & -4 : 0, blockCols = cols & -4;
  for (ptrdiff_t i = 0; i < blockRows; i += 4) {
    for (ptrdiff_t j = 0; j < blockCols; j += 4) {
      // Too many rows for the processor to foresee. Four blocks share their cache lines, so each asks for one row's.
      prefetch(src, (j + i / 4 % 4) * srcStep + 4 * (i + kSourcePixelsAhead));
      prefetch(dst, (i + kRowsAhead + j / 4 % 4) * dstStep + 4 * j);
      transposeBlock<Pixel>(rowAt(src, srcStep, j) + 4 * i, srcStep, rowAt(dst, dstStep, i) + 4 * j, dstStep);
    }
  }
  for (ptrdiff_t i = 0; i < rows; ++i) {
    for (ptrdiff_t j = i < blockRows ? blockCols : 0; j < cols; ++j) {
      Pixel::copy(rowAt(src, srcStep, j) + i * Pixel::kBytes, rowAt(dst, dstStep, i) + j * Pixel::kBytes);
    }
  }
}

template <class Pixel>
void quarterTurnStrip(const void* src, void* dst, int32_t rows, int32_t cols, ptrdiff_t srcStep, ptrdiff_t dstStep,
                      int32_t direction) {
  if (rows < 1 || cols < 1) return;
  const uint8_t* from = static_cast<const uint8_t*>(src);
  uint8_t* to = static_cast<uint8_t*>(dst);
  if (direction > 0) {
    transpose<Pixel>(from, srcStep, to, dstStep, rows, cols);
  } else {  // from the last row up, so that the source is read forwards
    transpose<Pixel>(from - (rows - 1) * Pixel::kBytes, srcStep, rowAt(to, dstStep, rows - 1), -dstStep, rows, cols);
  }
}

// The source rows of one strip stay in the cache while it is written.
constexpr int32_t kStripColumns = 64;

void quarterTurn(RotateCopyKernel* strip, ptrdiff_t pixelBytes, const void* src, void* dst, int32_t rows, int32_t cols,
                 int32_t srcStep, int32_t dstStep, int32_t direction) {
  for (ptrdiff_t j = 0; j < cols; j += kStripColumns) {
    strip(rowAt(src, srcStep, j), static_cast<uint8_t*>(dst) + j * pixelBytes, rows,
          minOf(int32_t(cols - j), kStripColumns), srcStep, dstStep, direction);
  }
}

template <int Planes>
void turnPlanes(RotateCopyKernel* turn, const void* src, void* dst, int32_t rows, int32_t cols, int32_t srcStep,
                int32_t dstStep, int32_t direction) {
  for (int k = 0; k < Planes; ++k) {
    turn(static_cast<const void* const*>(src)[k], static_cast<void* const*>(dst)[k], rows, cols, srcStep, dstStep,
         direction);
  }
}

}  // namespace

// A kernel's name, as in RotateHalfTurn_8u_C1_Sse2, and its parameters.
#define TURN(kind, type, layout) IN_BUILD(Rotate##kind##_##type##_##layout)
// clang-format off
#define TURN_PARAMS                                                                         \
  const void* src, void* dst, int32_t rows, int32_t cols, int32_t srcStep, int32_t dstStep, \
  [[maybe_unused]] int32_t direction
// clang-format on
#define TURN_ARGS src, dst, rows, cols, srcStep, dstStep, direction

#define DEFINE_HALF_TURN(type, layout)                                                 \
  void TURN(HalfTurn, type, layout)(TURN_PARAMS) {                                     \
    halfTurn<PixelOf<Element_##type, layout>>(src, dst, rows, cols, srcStep, dstStep); \
  }
#define DEFINE_QUARTER_TURN(type, layout)                                                                  \
  void TURN(QuarterTurnStrip, type, layout)(TURN_PARAMS) {                                                 \
    quarterTurnStrip<PixelOf<Element_##type, layout>>(TURN_ARGS);                                          \
  }                                                                                                        \
  void TURN(QuarterTurn, type, layout)(TURN_PARAMS) {                                                      \
    quarterTurn(TURN(QuarterTurnStrip, type, layout), PixelOf<Element_##type, layout>::kBytes, TURN_ARGS); \
  }
#define DEFINE_PLANAR_TURN(kind, type, layout) \
  void TURN(kind, type, layout)(TURN_PARAMS) { turnPlanes<layout::kPlanes>(TURN(kind, type, C1), TURN_ARGS); }

#define DEFINE_TURNS(type)                                   \
  FOR_EACH_INTERLEAVED_LAYOUT(DEFINE_HALF_TURN, type)        \
  FOR_EACH_INTERLEAVED_LAYOUT(DEFINE_QUARTER_TURN, type)     \
  FOR_EACH_PLANAR_LAYOUT(DEFINE_PLANAR_TURN, HalfTurn, type) \
  FOR_EACH_PLANAR_LAYOUT(DEFINE_PLANAR_TURN, QuarterTurn, type)

// Each build defines what the tables take from it.
#if BUILD_IS(Sse41)
DEFINE_QUARTER_TURN(32f, AC4)
#elif BUILD_IS(Avx)
DEFINE_TURNS(64f)
#else
FOR_EACH_WARP_TYPE(DEFINE_TURNS)
#endif

}  // namespace vantrel
