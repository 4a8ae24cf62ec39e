// The road of the Rotate and Shear effects: bilinear blending of four-byte pixels, eight at a time. It gives the
// bytes of mixBytes in linear.cpp.
#pragma once

#include "primitives/core/simd.h"
#include "primitives/warp/walk.h"

namespace vantrel {
namespace {

constexpr int kWeightBits = 14, kWeightOne = 1 << kWeightBits;

// A run is located first and blended afterwards, group by group.
constexpr ptrdiff_t kGroupPixels = 8, kRunGroups = 32;

// Where the eight pixels of a group come from. Each coordinate is rounded to 14 fraction bits; where that carries into
// the next pixel, the weight 0 there blends to the same byte as the full weight here.
struct Group {
  int32_t upperLeft[kGroupPixels];  // the first of the four samples, in pixels from the source's origin
  __m128i xWeights, yWeights;       // doubled
};

// Lanes 0 and 2, or 1 and 3, of a and then of b.
inline __m128i evenLanes(__m128i a, __m128i b) { return __m128i(_mm_shuffle_ps(__m128(a), __m128(b), 0x88)); }
inline __m128i oddLanes(__m128i a, __m128i b) { return __m128i(_mm_shuffle_ps(__m128(a), __m128(b), 0xDD)); }

// A walk with x and y in two lanes.
struct PointWalk {
  __m128d point, step, lastTaken;

  // The next two points in fixed point: x, y, x, y.
  __m128i takeTwo() {
    // A sum with this has 2^-14 as its last bit: adding rounds, and leaves the fixed-point number in the low half.
    constexpr double kShift = 0x1.8p38;
    const __m128d first = point;
    lastTaken = first + step;
    point = lastTaken + step;
    return evenLanes(__m128i(first + kShift), __m128i(lastTaken + kShift));
  }
};

// The fractions of eight coordinates, times two, in 16-bit lanes.
inline __m128i doubledFractions(__m128i low, __m128i high) {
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
  group.xWeights = doubledFractions(evenLanes(a, b), evenLanes(c, d));
  group.yWeights = doubledFractions(oddLanes(a, b), oddLanes(c, d));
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
  // The first and the second half of each pixel.
  const __m128i first = blendChannel<0>(upper, lower, group) | _mm_slli_epi16(blendChannel<1>(upper, lower, group), 8);
  __m128i second = blendChannel<2>(upper, lower, group);
  if constexpr (!L::kKeepsFourth) second |= _mm_slli_epi16(blendChannel<3>(upper, lower, group), 8);
  const __m128i kept = fourPixels(L::kKeepsFourth ? ~kColorBytes : 0);
  store16(to, _mm_unpacklo_epi16(first, second) | (load16(to) & kept));
  store16(to + 16, _mm_unpackhi_epi16(first, second) | (load16(to + 16) & kept));
}

// Groups count pixels in signed 16-bit lanes.
inline bool suitsGroups(const SampleSource<uint8_t>& src) {
  const ptrdiff_t step = src.pixels.step;
  return step > 0 && step % 4 == 0 && step / 4 <= INT16_MAX && src.maxX <= INT16_MAX && src.maxY <= INT16_MAX;
}

// Blends runs of a job whose source suits groups. L is AC4 or C4.
template <class L>
class RunBlender {
 public:
  explicit RunBlender(const WarpJob<uint8_t>& job)
      : src(job.src.pixels.address(0)),
        srcStep(job.src.pixels.step),
        dst(job.dst),
        limit(__m128d{double(job.src.maxX), double(job.src.maxY)} - 1.0 / kWeightOne),
        srcAhead(truncateToInt(kRowsAhead * job.inverse.c11) * srcStep +
                 truncateToInt(kRowsAhead * job.inverse.c01) * ptrdiff_t(4)),
        dstAhead(kRowsAhead * job.dst.step) {}

  // Moves the walk on by as many whole groups as a run has. False, with nothing done, if there is none, or if they
  // reach the source's last column or row. A span often ends there, so its last pixel is left to the caller.
  bool blendRun(Walk& walk) const {
    const ptrdiff_t count = minOf((walk.remaining() - 1) / kGroupPixels, kRunGroups);
    const __m128d start = {walk.x, walk.y};
    PointWalk points = {start, {walk.dx, walk.dy}, start};
    Group groups[kRunGroups];
    for (ptrdiff_t g = 0; g < count; ++g) takeGroup(points, int32_t(srcStep / 4), groups[g]);
    if (count == 0 || !isInside(start) || !isInside(points.lastTaken)) return false;

    blendGroups(groups, count, dst.at(walk.column, walk.row).address(0));
    walk.column += count * kGroupPixels;
    walk.x = points.point[0];
    walk.y = points.point[1];
    return true;
  }

 private:
  // A turned row crosses the source's rows, which no processor foresees: each group asks for the memory of the one
  // this far below it.
  static constexpr ptrdiff_t kRowsAhead = 8;

  bool isInside(__m128d point) const {
    return _mm_movemask_pd(_mm_and_pd(_mm_cmpge_pd(point, _mm_setzero_pd()), _mm_cmple_pd(point, limit))) == 3;
  }

  void blendGroups(const Group* groups, ptrdiff_t count, uint8_t* to) const {
    for (const Group* group = groups; group < groups + count; ++group, to += 4 * kGroupPixels) {
      for (int k = 0; k < kGroupPixels; k += 2) prefetch(src, srcAhead + 4 * ptrdiff_t(group->upperLeft[k]));
      prefetch(to, dstAhead);
      blendGroup<L>(gather(src, *group), gather(src + srcStep, *group), *group, to);
    }
  }

  const uint8_t* src;
  ptrdiff_t srcStep;
  PixelView<uint8_t> dst;
  __m128d limit;  // the last point that can't round up to the last column or row
  ptrdiff_t srcAhead, dstAhead;
};

}  // namespace
}  // namespace vantrel
