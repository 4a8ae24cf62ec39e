// The 5 x 5 Laplace and Gauss filters for 8u AC4, faster than their row functions can be: no lane is spent on the
// fourth bytes, and the image is taken in strips whose work rows stay in the first-level cache. For per-build sources.
#pragma once

#include "primitives/filters/fixed/job.h"
#include "primitives/filters/fixed/masks_5x5.h"

namespace vantrel {
namespace {

constexpr int32_t kGroupPixels = 8, kMostStripPixels = 640;

// Eight rows of words for one strip: a ring of five source rows, and what the three rows of the mask make of their
// columns. Each row has the green of all pixels first, then their blue and red in pairs.
template <class Mask>
class ColorStrip {
 public:
  // `work` has room for 48 bytes per pixel, margins included, in whole groups.
  ColorStrip(void* work, ptrdiff_t width)
      : words(static_cast<int16_t*>(work)), width(width), pitch(roundUp(width + 4, kGroupPixels)) {}

  // `corner` is the first pixel of the first window.
  void filter(const uint8_t* corner, int32_t srcStep, uint8_t* dst, int32_t dstStep, int32_t height) const {
    for (ptrdiff_t y = 0; y < 4; ++y) split(rowAt(corner, srcStep, y), ring(y));
    for (ptrdiff_t y = 0; y < height; ++y) {
      split(rowAt(corner, srcStep, y + 4), ring(y + 4));
      weighColumns(y);
      addAcross(rowAt(dst, dstStep, y));
    }
  }

 private:
  int16_t* row(ptrdiff_t index) const { return words + 3 * pitch * index; }
  int16_t* ring(ptrdiff_t y) const { return row(3 + y % 5); }

  // The upper half of (green x 256 + blue) x 256 is the green byte.
  void split(const uint8_t* srcRow, int16_t* green) const {
    coverWithGroups<kGroupPixels>(width + 4, [=, blueRed = green + pitch](ptrdiff_t x) {
      const __m128i first = load16(srcRow + 4 * x), second = load16(srcRow + 4 * x + 16);
      const __m128i evenBytes = _mm_set1_epi16(0xFF), toGreen = _mm_set1_epi32(256);
      store16(blueRed + 2 * x, first & evenBytes);
      store16(blueRed + 2 * x + 8, second & evenBytes);
      store16(green + x, _mm_packs_epi32(_mm_mulhi_epu16(first, toGreen), _mm_mulhi_epu16(second, toGreen)));
    });
  }

  // Eight lanes at a time: sixteen would not leave registers for the weights.
  void weighColumns(ptrdiff_t top) const {
    const int16_t* const rows[] = {ring(top), ring(top + 1), ring(top + 2), ring(top + 3), ring(top + 4)};
    int16_t *const outer = row(0), *const inner = row(1), *const centre = row(2);
#pragma GCC unroll 2
    for (ptrdiff_t i = 0, count = 3 * pitch; i < count; i += 8) {
      const auto w = [&](int k) { return EightWords(load16(alignedRow<int16_t>(rows[k] + i))); };
      const auto weighed = Mask::template rows<C1>(w(0) + w(4), w(1) + w(3), w(2));
      store16(outer + i, weighed.outer.lanes);
      store16(inner + i, weighed.inner.lanes);
      store16(centre + i, weighed.centre.lanes);
    }
  }

  void addAcross(uint8_t* dstRow) const {
    // Eight results, from words whose neighbours are `distance` apart.
    const auto results = [outer = row(0), inner = row(1), centre = row(2)](ptrdiff_t i, ptrdiff_t distance) {
      const EightWords w[] = {load16(outer + i), load16(inner + i + distance), load16(centre + i + 2 * distance),
                              load16(inner + i + 3 * distance), load16(outer + i + 4 * distance)};
      return Mask::result(w);
    };
    coverWithGroups<kGroupPixels>(width, [=, blueRed = pitch](ptrdiff_t x) {
      const EightWords green = results(x, 1);
      const __m128i blueRedBytes = toBytes({results(blueRed + 2 * x, 2), results(blueRed + 2 * x + 8, 2)});
      storeEightPixels(dstRow + 4 * x, blueRedBytes, widenLow(toBytes({green, green})));
    });
  }

  static void storeEightPixels(uint8_t* dst, __m128i blueRedBytes, __m128i greenWords) {
    const __m128i fourthBytes = fourPixels(~kColorBytes);
    store16(dst, _mm_unpacklo_epi8(blueRedBytes, greenWords) | (load16(dst) & fourthBytes));
    store16(dst + 16, _mm_unpackhi_epi8(blueRedBytes, greenWords) | (load16(dst + 16) & fourthBytes));
  }

  int16_t* words;
  ptrdiff_t width, pitch;
};

inline bool suitsColorStrips(const FixedFilterJob& job) { return job.isColorBytes() && job.width >= kGroupPixels; }

// The strips are equally wide, so that none is narrower than a group. `work` has 96 bytes per pixel of a row.
template <class Mask>
void filterColorStrips(const FixedFilterJob& job, void* work) {
  const int64_t strips = roundUp<int64_t>(job.width, kMostStripPixels) / kMostStripPixels;
  for (int64_t i = 0; i < strips; ++i) {
    const int64_t begin = job.width * i / strips, end = job.width * (i + 1) / strips;
    const auto* corner = static_cast<const uint8_t*>(job.srcRow(-2, 2)) + 4 * begin;
    auto* dst = static_cast<uint8_t*>(job.dst) + 4 * begin;
    ColorStrip<Mask>(work, end - begin).filter(corner, job.srcStep, dst, job.dstStep, job.height);
  }
}

}  // namespace
}  // namespace vantrel
