// The road of the Rotate and Shear effects: bilinear blending of four-byte pixels, four at a time, in short runs. It
// gives the bytes of blendFixed in linear.cpp.
#pragma once

#include "primitives/core/simd.h"
#include "primitives/warp/walk.h"

namespace vantrel {
namespace {

constexpr int kWeightBits = 14, kWeightOne = 1 << kWeightBits;

#ifndef RUN
#define RUN 64
#endif
#ifndef BAND
#define BAND 16
#endif
constexpr int kRunPixels = RUN, kBandRows = BAND;

// Has takeRun(walk) move each walk to its end, up to kRunPixels at a time. The rows of a band take turns: a turned row
// crosses a new source row with almost every pixel, and its neighbours need those cache lines before they are gone.
template <class TakeRun>
void forEachRun(const WarpJob& job, TakeRun takeRun) {
  Walk band[kBandRows];
  int count = 0;
  const auto finishBand = [&] {
    while (count > 0) {
      int unfinished = 0;
      for (int i = 0; i < count; ++i) {
        takeRun(band[i]);
        if (band[i].remaining() > 0) band[unfinished++] = band[i];
      }
      count = unfinished;
    }
  };
  forEachSpan(job, [&](const Walk& walk) {
    band[count++] = walk;
    if (count == kBandRows) finishBand();
  });
  finishBand();
}

// The source points of a run, each coordinate rounded to 14 fraction bits. Where that carries into the next pixel, the
// weight 0 there blends to the same byte as the full weight here.
struct RunPoints {
  alignas(16) int32_t column[kRunPixels], row[kRunPixels];
  __m128i xWeights[kRunPixels / 4], yWeights[kRunPixels / 4];  // doubled, in both halves of a pixel's lane
};

// Lanes 0 and 2, or 1 and 3, of a and then of b.
inline __m128i evenLanes(__m128i a, __m128i b) { return __m128i(_mm_shuffle_ps(__m128(a), __m128(b), 0x88)); }
inline __m128i oddLanes(__m128i a, __m128i b) { return __m128i(_mm_shuffle_ps(__m128(a), __m128(b), 0xDD)); }

inline __m128i doubledWeights(__m128i fixed) {
  const __m128i high = _mm_slli_epi32(fixed, 32 - kWeightBits);
  return _mm_srli_epi32(high, 1) | _mm_srli_epi32(high, 17);
}

// Notes the points of the walk's next 4 x groups pixels and returns the point after them.
inline __m128d notePoints(const Walk& walk, int groups, RunPoints& points) {
  const __m128d step = {walk.dx, walk.dy};
  __m128d point = {walk.x, walk.y};
  const auto next = [&] {
    // At this magnitude a double's last bit is 2^-14: the sum rounds, and its low half is the fixed-point number.
    const __m128d fixed = point + 0x1.8p38;
    point += step;
    return __m128i(fixed);
  };
  for (int g = 0; g < groups; ++g) {
    const __m128i a = next(), b = next(), c = next(), d = next();
    const __m128i ab = evenLanes(a, b), cd = evenLanes(c, d), x = evenLanes(ab, cd), y = oddLanes(ab, cd);
    store16(points.column + 4 * g, _mm_srli_epi32(x, kWeightBits));
    store16(points.row + 4 * g, _mm_srli_epi32(y, kWeightBits));
    points.xWeights[g] = doubledWeights(x);
    points.yWeights[g] = doubledWeights(y);
  }
  return point;
}

// (a (16384 - w) + b w) >> 8 is 64 a + ((b - a) w >> 8), for bytes a and b in 16-bit lanes.
inline __m128i blendAlongRow(__m128i a, __m128i b, __m128i doubledWeight) {
  return _mm_add_epi16(_mm_slli_epi16(a, 6), _mm_mulhi_epi16(_mm_slli_epi16(_mm_sub_epi16(b, a), 7), doubledWeight));
}

// (top (16384 - w) + bottom w + 2^19) >> 20 is (top + ((bottom - top) w >> 14) + 32) >> 6.
inline __m128i blendRows(__m128i top, __m128i bottom, __m128i doubledWeight) {
  const __m128i rise = _mm_sub_epi16(bottom, top), part = _mm_mulhi_epi16(_mm_add_epi16(rise, rise), doubledWeight);
  return _mm_srli_epi16(_mm_add_epi16(_mm_add_epi16(top, _mm_set1_epi16(32)), part), 6);
}

// Four pixels, from the addresses of their upper left samples.
inline __m128i blendFour(const uint8_t* const (&at)[4], ptrdiff_t srcStep, __m128i xWeights, __m128i yWeights) {
  const auto pairs = [&](int k, ptrdiff_t offset) {
    return __m128i(_mm_loadh_pi(__m128(load8(at[k] + offset)), reinterpret_cast<const __m64*>(at[k + 1] + offset)));
  };
  const __m128i upperAB = pairs(0, 0), upperCD = pairs(2, 0), lowerAB = pairs(0, srcStep), lowerCD = pairs(2, srcStep);
  const __m128i p00 = evenLanes(upperAB, upperCD), p10 = oddLanes(upperAB, upperCD);
  const __m128i p01 = evenLanes(lowerAB, lowerCD), p11 = oddLanes(lowerAB, lowerCD);
  const auto blend = [&](auto bytes) {
    return blendRows(blendAlongRow(bytes(p00), bytes(p10), xWeights), blendAlongRow(bytes(p01), bytes(p11), xWeights),
                     yWeights);
  };
  const __m128i even = blend([](__m128i pixels) { return pixels & _mm_set1_epi16(0xFF); });
  const __m128i odd = blend([](__m128i pixels) { return _mm_srli_epi16(pixels, 8); });
  return even | _mm_slli_epi16(odd, 8);
}

// True if every position from a to b has a fixed-point form, and both of its samples in 0 ... last.
inline bool staysInside(double a, double b, int32_t last) {
  const double limit = minOf(last, INT32_MAX >> kWeightBits) - 1.0 / kWeightOne;
  return a >= 0 && a <= limit && b >= 0 && b <= limit;
}

// Blends the walk's next run, in whole groups of four. False, with nothing done, if there is no group or the run
// touches the source's last column or row.
template <class L>
bool blendRun(const WarpJob& job, Walk& walk) {
  const int groups = int(minOf<ptrdiff_t>(walk.remaining(), kRunPixels) / 4);
  RunPoints points;
  const __m128d end = notePoints(walk, groups, points);
  if (groups == 0 || !staysInside(walk.x, end[0], job.xMax) || !staysInside(walk.y, end[1], job.yMax)) return false;

  const uint8_t* const src = static_cast<const uint8_t*>(job.src);
  const ptrdiff_t srcStep = job.srcStep;
  uint8_t* to = rowAt(static_cast<uint8_t*>(job.dst), job.dstStep, walk.row) + 4 * walk.column;
  for (int g = 0; g < groups; ++g, to += 16) {
    const uint8_t* at[4];
    for (int k = 0; k < 4; ++k)
      at[k] = rowAt(src, srcStep, points.row[4 * g + k]) + 4 * ptrdiff_t(points.column[4 * g + k]);
    const __m128i pixels = blendFour(at, srcStep, points.xWeights[g], points.yWeights[g]);
    store16(to, L::kKeepsFourth ? keepFourth(pixels, load16(to)) : pixels);
  }
  walk.column += 4 * groups;
  walk.x = end[0];
  walk.y = end[1];
  return true;
}

}  // namespace
}  // namespace vantrel
