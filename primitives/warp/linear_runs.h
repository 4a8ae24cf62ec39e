// The road of the Rotate and Shear effects: bilinear blending of four-byte pixels, eight at a time. It
// gives the bytes of blendFixed in linear.cpp.
#pragma once

#include "primitives/core/simd.h"
#include "primitives/warp/walk.h"

namespace vantrel {
namespace {

constexpr int kWeightBits = 14, kWeightOne = 1 << kWeightBits;

// A run is located first and blended afterwards, group by group.
constexpr int kGroupPixels = 8, kRunPixels = 128;

// Where the eight pixels of a group come from. Each coordinate is rounded to 14 fraction bits; where that carries into
// the next pixel, the weight 0 there blends to the same byte as the full weight here.
struct Group {
  int32_t upperLeft[kGroupPixels];  // the place of p00, in pixels from the source's first
  __m128i xWeights, yWeights;       // doubled
};

// Lanes 0 and 2, or 1 and 3, of a and then of b.
inline __m128i evenLanes(__m128i a, __m128i b) { return __m128i(_mm_shuffle_ps(__m128(a), __m128(b), 0x88)); }
inline __m128i oddLanes(__m128i a, __m128i b) { return __m128i(_mm_shuffle_ps(__m128(a), __m128(b), 0xDD)); }

// A walk with x and y in two lanes.
struct PointWalk {
  __m128d point, step, previous;

  // The next two points in fixed point: x, y, x, y.
  __m128i takeTwo() {
    constexpr double kShift = 0x1.8p38;  // the last bit of a sum with it is 2^-14, and the sum's low half the result
    const __m128d first = point;
    previous = first + step;
    point = previous + step;
    return evenLanes(__m128i(first + kShift), __m128i(previous + kShift));
  }
};

inline __m128i doubledWeights(__m128i low, __m128i high) {
  const __m128i fraction = _mm_set1_epi32(kWeightOne - 1), weights = _mm_packs_epi32(low & fraction, high & fraction);
  return _mm_add_epi16(weights, weights);
}

inline void takeGroup(PointWalk& walk, int32_t rowPixels, Group& group) {
  const auto places = [=](__m128i a, __m128i b) {
    const __m128i indices = _mm_packs_epi32(_mm_srli_epi32(a, kWeightBits), _mm_srli_epi32(b, kWeightBits));
    return _mm_madd_epi16(indices, _mm_set1_epi32(rowPixels << 16 | 1));
  };
  const __m128i a = walk.takeTwo(), b = walk.takeTwo(), c = walk.takeTwo(), d = walk.takeTwo();
  store16(group.upperLeft, places(a, b));
  store16(group.upperLeft + 4, places(c, d));
  group.xWeights = doubledWeights(evenLanes(a, b), evenLanes(c, d));
  group.yWeights = doubledWeights(oddLanes(a, b), oddLanes(c, d));
}

// The left and right samples of a group in one source row. Each vector has two channels of all eight pixels.
struct Samples {
  __m128i left[2], right[2];
};

inline Samples gather(const uint8_t* row, const Group& group) {
  const auto two = [&](int k) {
    return _mm_unpacklo_epi16(load8(row + 4 * ptrdiff_t(group.upperLeft[k])),
                              load8(row + 4 * ptrdiff_t(group.upperLeft[k + 1])));
  };
  const __m128i a = two(0), b = two(2), c = two(4), d = two(6);
  const __m128i leftAB = _mm_unpacklo_epi32(a, b), rightAB = _mm_unpackhi_epi32(a, b);
  const __m128i leftCD = _mm_unpacklo_epi32(c, d), rightCD = _mm_unpackhi_epi32(c, d);
  return {{_mm_unpacklo_epi64(leftAB, leftCD), _mm_unpackhi_epi64(leftAB, leftCD)},
          {_mm_unpacklo_epi64(rightAB, rightCD), _mm_unpackhi_epi64(rightAB, rightCD)}};
}

// (a (16384 - w) + b w) >> 8 is 64 a + ((b - a) w >> 8).
template <int Channel>
__m128i blendAlongRow(const Samples& samples, __m128i doubledWeights) {
  const auto bytes = [](__m128i pairs) {
    return Channel % 2 ? _mm_srli_epi16(pairs, 8) : pairs & _mm_set1_epi16(0xFF);
  };
  const __m128i a = bytes(samples.left[Channel / 2]), b = bytes(samples.right[Channel / 2]);
  return _mm_add_epi16(_mm_slli_epi16(a, 6), _mm_mulhi_epi16(_mm_slli_epi16(_mm_sub_epi16(b, a), 7), doubledWeights));
}

// (top (16384 - w) + bottom w + 2^19) >> 20 is (top + ((bottom - top) w >> 14) + 32) >> 6.
template <int Channel>
__m128i blendChannel(const Samples& upper, const Samples& lower, const Group& group) {
  const __m128i top = blendAlongRow<Channel>(upper, group.xWeights);
  const __m128i rise = _mm_sub_epi16(blendAlongRow<Channel>(lower, group.xWeights), top);
  const __m128i part = _mm_mulhi_epi16(_mm_add_epi16(rise, rise), group.yWeights);
  return _mm_srli_epi16(_mm_add_epi16(_mm_add_epi16(top, _mm_set1_epi16(32)), part), 6);
}

template <class L>
void blendGroup(const Samples& upper, const Samples& lower, const Group& group, uint8_t* to) {
  const __m128i first = blendChannel<0>(upper, lower, group) | _mm_slli_epi16(blendChannel<1>(upper, lower, group), 8);
  __m128i second = blendChannel<2>(upper, lower, group);
  if constexpr (!L::kKeepsFourth) second |= _mm_slli_epi16(blendChannel<3>(upper, lower, group), 8);
  const __m128i kept = fourPixels(L::kKeepsFourth ? ~kColorBytes : 0);
  store16(to, _mm_unpacklo_epi16(first, second) | (load16(to) & kept));
  store16(to + 16, _mm_unpackhi_epi16(first, second) | (load16(to + 16) & kept));
}

// A turned row crosses the source's rows, which no processor foresees. So each group asks for the memory of the group
// a few rows below it. Those addresses may lie outside the images; a prefetch of them is harmless.
class Lookahead {
 public:
  explicit Lookahead(const WarpJob& job)
      : src(uintptr_t(job.src) + truncateToInt(kRows * job.inverse.c11) * ptrdiff_t(job.srcStep) +
            truncateToInt(kRows * job.inverse.c01) * ptrdiff_t(4)),
        dstOffset(kRows * job.dstStep) {}

  void fetch(const Group& group, const uint8_t* to) const {
    prefetch(src + 4 * uintptr_t(group.upperLeft[0]));
    prefetch(src + 4 * uintptr_t(group.upperLeft[kGroupPixels / 2]));
    prefetch(uintptr_t(to) + dstOffset);
  }

 private:
  static constexpr ptrdiff_t kRows = 8;
  static void prefetch(uintptr_t address) { __builtin_prefetch(reinterpret_cast<const void*>(address)); }

  uintptr_t src, dstOffset;
};

// Groups count in signed 16-bit lanes.
inline bool suitsGroups(const WarpJob& job) {
  return job.srcStep % 4 == 0 && job.srcStep > 0 && maxOf(job.srcStep / 4, maxOf(job.xMax, job.yMax)) <= INT16_MAX;
}

// True if both samples of every point from a to b lie in the source, also after rounding.
inline bool staysInside(const WarpJob& job, __m128d a, __m128d b) {
  const __m128d limit = __m128d{double(job.xMax), double(job.yMax)} - 1.0 / kWeightOne;
  const auto inside = [=](__m128d p) { return _mm_and_pd(_mm_cmpge_pd(p, _mm_setzero_pd()), _mm_cmple_pd(p, limit)); };
  return _mm_movemask_pd(_mm_and_pd(inside(a), inside(b))) == 3;
}

// Blends the walk's next run, in whole groups. False, with nothing done, if there is no whole group or the run
// touches the source's last column or row.
template <class L>
bool blendRun(const WarpJob& job, Walk& walk) {
  const int count = int(minOf<ptrdiff_t>(walk.remaining(), kRunPixels) / kGroupPixels);
  const __m128d start = {walk.x, walk.y};
  PointWalk points = {start, {walk.dx, walk.dy}, start};
  Group groups[kRunPixels / kGroupPixels];
  for (int g = 0; g < count; ++g) takeGroup(points, job.srcStep / 4, groups[g]);
  if (count == 0 || !staysInside(job, start, points.previous)) return false;

  const uint8_t *upper = static_cast<const uint8_t*>(job.src), *lower = upper + job.srcStep;
  uint8_t* to = rowAt(static_cast<uint8_t*>(job.dst), job.dstStep, walk.row) + 4 * walk.column;
  const Lookahead lookahead(job);
  for (int g = 0; g < count; ++g, to += 4 * kGroupPixels) {
    lookahead.fetch(groups[g], to);
    blendGroup<L>(gather(upper, groups[g]), gather(lower, groups[g]), groups[g], to);
  }
  walk.column += count * kGroupPixels;
  walk.x = points.point[0];
  walk.y = points.point[1];
  return true;
}

}  // namespace
}  // namespace vantrel
