// The 5 x 5 Laplace and Gauss filters for 8u AC4, faster than their row functions can be: no lane is spent on the
// fourth bytes, and a column of eight words goes down a tile without leaving the registers. For per-build sources.
#pragma once

#include "primitives/filters/fixed/job.h"
#include "primitives/filters/fixed/masks_5x5.h"

namespace vantrel {
namespace {

// A symmetric mask is the sum of three parts, each of them one row that is repeated with binomial weights: the tall
// part as 1 4 6 4 1 going down, the low part as 1 2 1, the flat part once. Such weights take additions only, and the
// parts have smaller numbers than the mask. This is what their rows make of five pixels.
struct MaskParts {
  EightWords tall, low, flat;
};

struct ColumnSums {
  EightWords whole;  // under the mask, modulo 2^16
  EightWords core;   // of the three middle rows: the tall part as 1 2 1, and the low part once
};

// Takes in rows from the top. From the fifth on, it gives the sums of the window that ends there.
class ColumnSummer {
 public:
  // Adding a row to the one before it twice weighs 1 2 1, and four times 1 4 6 4 1.
  ColumnSums takeIn(MaskParts row) {
    const EightWords once = last.tall + row.tall, twice = last.once + once, thrice = last.twice + twice;
    const ColumnSums sums = {last.thrice + thrice, last.twice};
    last = {row.tall, once + row.low, twice, thrice + last.flat, row.flat};
    return sums;
  }

 private:
  struct {
    EightWords tall = 0, once = 0, twice = 0, thrice = 0, flat = 0;
  } last;
};

struct LaplaceInParts {
  // The rows are -1 -3 -4, 1 12 22 and nothing.
  static MaskParts parts(EightWords far, EightWords near, EightWords middle) {
    return {-3 * near - 4 * middle - far, far + 12 * near + 22 * middle, 0};
  }

  static EightWords result(ColumnSums sums) { return widenLow(toBytes({sums.whole, sums.whole})); }
};

struct GaussInParts {
  // The rows are 2 7 12, -1 3 4 and 2 4 47.
  static MaskParts parts(EightWords far, EightWords near, EightWords middle) {
    const EightWords both = near + middle, both3 = 3 * both, slope = far - middle;
    const EightWords tall = 7 * (both + middle) + (slope + slope);
    return {tall, both3 - slope, 38 * middle - both3 + tall};
  }

  // Three times the core weighs no pixel more than the mask does, and leaves only 187 of its 571.
  static EightWords result(ColumnSums sums) { return gaussMean(sums.whole, highProduct(sums.core, 3 * 65536 / 571)); }
};

// A tile's words fit the first-level cache.
constexpr int32_t kTileWidth = 64, kMostTileRows = 32;
// Going down several rows at once saves moves between registers. Sums below a tile's last row are never used.
constexpr int kRowsAtOnce = 4;
static_assert(kMostTileRows % kRowsAtOnce == 0);

template <class Mask>
class ColorTile {
 public:
  // `corner` is the first pixel of the first window. Inlined, this runs short of registers.
  [[gnu::noinline]] void filter(const uint8_t* corner, ptrdiff_t srcStep, uint8_t* dst, ptrdiff_t dstStep,
                                ptrdiff_t height) {
    for (ptrdiff_t y = 0; y < height + 4; ++y) split(rowAt(corner, srcStep, y), words[y]);
    for (ptrdiff_t i = 0; i < kTileWidth; i += 8) sumColumn(kGreen + i, 1, height);
    for (ptrdiff_t i = 0; i < 2 * kTileWidth; i += 8) sumColumn(kBlueRed + i, 2, height);
    for (ptrdiff_t y = 0; y < height; ++y) storeResults(y, rowAt(dst, dstStep, y));
  }

 private:
  // A row of words has the green of all pixels first, then their blue and red in pairs.
  static constexpr ptrdiff_t kGreen = 0, kBlueRed = kTileWidth + 8, kRowWords = 3 * kBlueRed;

  // The upper half of (green x 256 + blue) x 256 is the green byte.
  static void split(const uint8_t* srcRow, int16_t* row) {
    coverWithGroups<8>(kTileWidth + 4, [=](ptrdiff_t x) {
      const __m128i first = load16(srcRow + 4 * x), second = load16(srcRow + 4 * x + 16);
      const __m128i evenBytes = _mm_set1_epi16(0xFF), toGreen = _mm_set1_epi32(256);
      store16(row + kBlueRed + 2 * x, first & evenBytes);
      store16(row + kBlueRed + 2 * x + 8, second & evenBytes);
      store16(row + kGreen + x, _mm_packs_epi32(_mm_mulhi_epu16(first, toGreen), _mm_mulhi_epu16(second, toGreen)));
    });
  }

  // Eight words whose neighbours are `distance` apart. A whole sum replaces its window's corner, which no later window
  // covers. Dividing here too would be slower: the processor can't overlap such long chains.
  void sumColumn(ptrdiff_t i, ptrdiff_t distance, ptrdiff_t height) {
    ColumnSummer summer;
    const auto takeIn = [&](ptrdiff_t y) {
      const auto w = [row = alignedRow<int16_t>(words[y] + i), distance](int k) -> EightWords {
        return load16(row + k * distance);
      };
      return summer.takeIn(Mask::parts(w(4) + w(0), w(1) + w(3), w(2)));
    };
    for (ptrdiff_t y = 0; y < 4; ++y) takeIn(y);
    for (ptrdiff_t top = 0; top < height; top += kRowsAtOnce) {
#pragma GCC unroll kRowsAtOnce
      for (int k = 0; k < kRowsAtOnce; ++k) {
        const ColumnSums sums = takeIn(top + k + 4);
        store16(words[top + k] + i, sums.whole.lanes);
        store16(cores[top + k] + i, sums.core.lanes);
      }
    }
  }

  void storeResults(ptrdiff_t y, uint8_t* dstRow) const {
    const auto results = [&](ptrdiff_t i) { return Mask::result({load16(words[y] + i), load16(cores[y] + i)}); };
    for (ptrdiff_t x = 0; x < kTileWidth; x += 8) {
      const __m128i blueRedBytes = toBytes({results(kBlueRed + 2 * x), results(kBlueRed + 2 * x + 8)});
      storeEightPixels(dstRow + 4 * x, blueRedBytes, results(kGreen + x).lanes);
    }
  }

  static void storeEightPixels(uint8_t* dst, __m128i blueRedBytes, __m128i greenWords) {
    store16(dst, _mm_unpacklo_epi8(blueRedBytes, greenWords) | onlyFourth(load16(dst)));
    store16(dst + 16, _mm_unpackhi_epi8(blueRedBytes, greenWords) | onlyFourth(load16(dst + 16)));
  }

  alignas(16) int16_t words[kMostTileRows + 4][kRowWords] = {}, cores[kMostTileRows][kRowWords] = {};
};

inline bool suitsColorTiles(const FixedFilterJob& job) { return job.isColorBytes() && job.width >= kTileWidth; }

template <class Mask>
void filterColorTiles(const FixedFilterJob& job) {
  ColorTile<Mask> tile;
  for (ptrdiff_t y = 0; y < job.height; y += kMostTileRows) {
    const auto* corner = static_cast<const uint8_t*>(job.srcRow(y - 2, 2));
    auto* dst = static_cast<uint8_t*>(job.dstRow(y));
    const ptrdiff_t height = minOf<ptrdiff_t>(kMostTileRows, job.height - y);
    coverWithGroups<kTileWidth>(
        job.width, [&](ptrdiff_t x) { tile.filter(corner + 4 * x, job.srcStep, dst + 4 * x, job.dstStep, height); });
  }
}

}  // namespace
}  // namespace vantrel
