// The fixed-point path for four-byte pixels and fewer than 128 cells, whose sums fit 16-bit lanes. For per-build
// sources.
#pragma once

#include "primitives/filters/taps.h"

namespace vantrel {
namespace {

// The shift of the reciprocal of up to 127 cells.
constexpr int32_t kLargestSmallMaskShift = 18;

class SmallMaskBox {
 public:
  // `work` has room for width + maskW + 2 columns of four words.
  SmallMaskBox(void* work, int32_t width, ImageSize mask, int32_t multiplier, int32_t shift)
      : sums(static_cast<int16_t*>(work)),
        width(width),
        mask(mask),
        multiplier(int16_t(multiplier)),
        upscale(int16_t(1 << (kLargestSmallMaskShift - shift))) {}

  // `top` is the first pixel of the first window.
  void filter(const uint8_t* top, int32_t srcStep, uint8_t* dst, int32_t dstStep, int32_t height) const {
    memset(sums, 0, 4 * (width + mask.width + 2) * sizeof *sums);
    for (ptrdiff_t y = 0; y < mask.height; ++y) {
      addToSums([row = rowAt(top, srcStep, y)](auto at) { return at.read(row); });
    }
    for (ptrdiff_t y = 0; y < height; ++y) {
      writeMeans(rowAt(dst, dstStep, y));
      if (y + 1 == height) break;
      const uint8_t *entering = rowAt(top, srcStep, y + mask.height), *leaving = rowAt(top, srcStep, y);
      addToSums([=](auto at) { return at.read(entering) - at.read(leaving); });
    }
  }

 private:
  void addToSums(auto change) const {
    alongRow<uint8_t>(4 * (width + mask.width - 1),
                      [=, sums = sums](auto at) { at.write(C1(), sums, at.read(sums) + change(at)); });
  }

  // (sum x multiplier + 2^(shift - 1)) >> shift, with both sides of the fraction raised to a shift of 18.
  auto mean(auto sum) const { return (highProduct(sum * upscale, multiplier) + 2) >> 2; }

  // A vector holds the windows of two pixels. It moves on by two: two columns enter each window, and two leave.
  void writeMeans(uint8_t* dstRow) const {
    const SmallMaskBox self = *this;
    const auto columnPairs = [=](ptrdiff_t x) {
      return _mm_add_epi16(load16(self.sums + 4 * x), load16(self.sums + 4 * x + 4));
    };
    const auto advanced = [=](__m128i windows, ptrdiff_t x) {
      return _mm_add_epi16(windows, _mm_sub_epi16(columnPairs(x + self.mask.width), columnPairs(x)));
    };
    __m128i windows = _mm_setzero_si128();
    for (ptrdiff_t x = 0; x < mask.width; ++x) windows = _mm_add_epi16(windows, load16(sums + 4 * x));

    ptrdiff_t x = 0;
    for (; x + 4 <= self.width; x += 4) {
      const __m128i next = advanced(windows, x);
      SixteenElements{4 * x}.write(AC4(), dstRow, self.mean(SixteenWords(windows, next)));
      windows = advanced(next, x + 2);
    }
    for (ptrdiff_t i = 4 * x; i < 4 * width; ++i) {
      int32_t sum = 0;
      for (ptrdiff_t column = 0; column < mask.width; ++column) sum += sums[i + 4 * column];
      OneElement{i, 4 * width}.write(AC4(), dstRow, mean(sum));
    }
  }

  int16_t* sums;
  ptrdiff_t width;
  ImageSize mask;
  int16_t multiplier, upscale;
};

}  // namespace
}  // namespace vantrel
