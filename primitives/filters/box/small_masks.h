// The fixed-point path once more, for four-byte pixels and fewer than 128 cells: such sums fit 16-bit lanes. For
// per-build sources.
#pragma once

#include "primitives/filters/taps.h"

namespace vantrel {
namespace {

// The shift of the reciprocal of 64 to 127 cells.
constexpr int32_t kLargestSmallMaskShift = 18;

// (sum x multiplier + 2^(shift - 1)) >> shift. Fewer cells leave room in the sum to make every shift the largest.
struct SmallMaskMean {
  SmallMaskMean(int32_t multiplier, int32_t shift)
      : multiplier(int16_t(multiplier)), upscale(int16_t(1 << (kLargestSmallMaskShift - shift))) {}

  auto operator()(auto sum) const { return (highProduct(sum * upscale, multiplier) + 2) >> 2; }

  int16_t multiplier, upscale;
};

// A vector holds the windows of two pixels. It moves on by two: two columns enter each window, and two leave. After the
// last pixel that takes up to two columns of which no result is made.
inline void writeSmallMaskMeans(const int16_t* sums, uint8_t* dstRow, ptrdiff_t width, ptrdiff_t maskW,
                                SmallMaskMean mean) {
  const auto columns = [=](ptrdiff_t x) { return EightWords(load16(sums + 4 * x)); };
  const auto change = [=](ptrdiff_t x) {
    return (columns(x + maskW) + columns(x + maskW + 1)) - (columns(x) + columns(x + 1));
  };
  EightWords windows = 0;
  for (ptrdiff_t x = 0; x < maskW; ++x) windows = windows + columns(x);

  const ptrdiff_t vectorEnd = width & -4;
  for (ptrdiff_t x = 0; x < vectorEnd; x += 4) {
    const EightWords next = windows + change(x);
    SixteenElements{4 * x}.write(AC4(), dstRow, mean(SixteenWords(windows, next)));
    windows = next + change(x + 2);
  }
  for (ptrdiff_t i = 4 * vectorEnd; i < 4 * width; ++i) {
    int32_t sum = 0;
    for (ptrdiff_t x = 0; x < maskW; ++x) sum += sums[i + 4 * x];
    OneElement{i, 4 * width}.write(AC4(), dstRow, mean(sum));
  }
}

// `top` is the first pixel of the first window. `work` has room for four words per column and for two more columns.
inline void filterSmallMask(const uint8_t* top, int32_t srcStep, uint8_t* dst, int32_t dstStep, ImageSize size,
                            ImageSize mask, SmallMaskMean mean, void* work) {
  auto* sums = static_cast<int16_t*>(work);
  const ptrdiff_t count = 4 * (ptrdiff_t(size.width) + mask.width - 1);
  const auto addToSums = [=](auto change) {
    alongRow<uint8_t>(count, [=](auto at) { at.write(C1(), sums, at.read(sums) + change(at)); });
  };

  memset(sums, 0, (count + 8) * sizeof *sums);
  for (ptrdiff_t y = 0; y < mask.height; ++y) {
    addToSums([row = rowAt(top, srcStep, y)](auto at) { return at.read(row); });
  }
  for (ptrdiff_t y = 0; y < size.height; ++y) {
    if (y > 0) {
      const uint8_t *leaving = rowAt(top, srcStep, y - 1), *entering = rowAt(leaving, srcStep, mask.height);
      addToSums([=](auto at) { return at.read(entering) - at.read(leaving); });
    }
    writeSmallMaskMeans(sums, rowAt(dst, dstStep, y), size.width, mask.width, mean);
  }
}

}  // namespace
}  // namespace vantrel
