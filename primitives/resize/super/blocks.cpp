// The block kernels: one channel of floats, shrunk by 2, 4, 8 or 16 along each axis. Each adds its block's columns from
// the top and then the column sums, in an order that is part of the result.
#include "primitives/resize/super/sums.h"

namespace vantrel {
namespace {

template <int Side>
float sumOfSquare(const float* block, int32_t step) {
  float column[Side];
  memcpy(column, block, sizeof column);
  for (int y = 1; y < Side; ++y) addRow<1>(rowAt(block, step, y), column, Side, 1);
  if constexpr (Side == 16) {
    for (int i = 0; i < 4; ++i) column[i] = (column[i] + column[i + 4]) + (column[i + 8] + column[i + 12]);
    return foldLanes<4, Fold::Halves>(column);
  } else {
    return foldLanes<Side, Fold::Halves>(column);
  }
}

// 4 x 4 blocks that come in pairs add their rows in pairs too, and only SSE2 still folds their columns in halves.
float sumOfPairedSquare(const float* block, int32_t step) {
  float column[4];
  for (int x = 0; x < 4; ++x) {
    const auto at = [&](int y) { return load<float>(rowAt(block, step, y) + x); };
    column[x] = (at(0) + at(1)) + (at(2) + at(3));
  }
  constexpr Fold kFold = kRules == Rules::Sse2 ? Fold::Halves : Fold::Neighbours;
  return foldLanes<4, kFold>(column);
}

template <int Side>
void averageSquares(const float* src, float* dst, int32_t srcStep, int32_t dstStep, int32_t dstWidth,
                    int32_t dstHeight) {
  constexpr float kScale = 1.0f / (Side * Side);
  const int32_t paired = Side == 4 ? maxOf(dstWidth, 0) / 2 * 2 : 0;
  for (ptrdiff_t y = 0; y < dstHeight; ++y) {
    const float* from = rowAt(src, srcStep, y * Side);
    float* to = rowAt(dst, dstStep, y);
    for (ptrdiff_t x = 0; x < paired; ++x) store(to + x, sumOfPairedSquare(from + x * Side, srcStep) * kScale);
    for (ptrdiff_t x = paired; x < dstWidth; ++x) store(to + x, sumOfSquare<Side>(from + x * Side, srcStep) * kScale);
  }
}

// Not inlined, so that the kernels of one width share it.
template <int Width>
[[gnu::noinline]] void averageOblongs(int32_t height, const float* src, float* dst, int32_t srcStep, int32_t dstStep,
                                      int32_t dstWidth, int32_t dstHeight, double pixelArea, float* sums) {
  for (ptrdiff_t y = 0; y < dstHeight; ++y) {
    clearSums<1>(sums, dstWidth * Width, 1);
    for (int32_t i = 0; i < height; ++i) addRow<1>(rowAt(src, srcStep, y * height + i), sums, dstWidth * Width, 1);
    float* to = rowAt(dst, dstStep, y);
    for (ptrdiff_t x = 0; x < dstWidth; ++x) {
      storeMean(to + x, addPixels<kInTurn>(PixelSum<float, 1>{}, sums + x * Width, 1, 0, Width), pixelArea);
    }
  }
}

}  // namespace

#define BLOCK(width, height) ResizeSuperBlock##width##x##height##_32f_C1

#define DEFINE_SQUARE(side, sameSide)                                                                                \
  void IN_BUILD(BLOCK(side, side))(const float* src, float* dst, int32_t srcStep, int32_t dstStep, int32_t srcCount, \
                                   int32_t dstHeight, double, float*) {                                              \
    averageSquares<side>(src, dst, srcStep, dstStep, srcCount / side, dstHeight);                                    \
  }
#define DEFINE_OBLONG(width, height)                                                                           \
  void IN_BUILD(BLOCK(width, height))(const float* src, float* dst, int32_t srcStep, int32_t dstStep,          \
                                      int32_t srcCount, int32_t dstHeight, double pixelArea, float* buffer) {  \
    averageOblongs<width>(height, src, dst, srcStep, dstStep, srcCount / width, dstHeight, pixelArea, buffer); \
  }
FOR_EACH_SUPER_BLOCK(DEFINE_SQUARE, DEFINE_OBLONG)

ResizeSuperRatioIndex IN_BUILD(gResizeSuperRatioIndex) = {-1, -1, 0,  -1, 1,  -1, -1, -1, 2,
                                                          -1, -1, -1, -1, -1, -1, -1, 3};

// SSE4.1 takes its oblong kernels from SSSE3.
#define SQUARE_ENTRY(width, height) IN_BUILD(BLOCK(width, height)),
#define OBLONG_ENTRY(width, height) \
  kRules == Rules::Sse41 ? BUILD_JOIN(BLOCK(width, height), Ssse3) : IN_BUILD(BLOCK(width, height)),
ResizeSuperBlockTable IN_BUILD(gResizeSuperBlockTable) = {FOR_EACH_SUPER_BLOCK(SQUARE_ENTRY, OBLONG_ENTRY)};

}  // namespace vantrel
