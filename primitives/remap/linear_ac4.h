// The kernel that the effects run: sampleLinearBytes for four-byte pixels, with one pixel in each 32-bit lane.
#pragma once

#include "primitives/core/simd.h"
#include "primitives/remap/linear.h"
#include "primitives/remap/walk.h"

namespace vantrel {
namespace {

// Four points, located. One outside the bounds is moved to (0, 0), and has no written bytes.
struct FourPoints {
  uint32_t columns[4], rows[4];
  __m128i xWeights, yWeights, writtenBytes;
  const uint8_t* topLeft[4];
};

// The bounds of one axis, in every lane.
class AxisLanes {
 public:
  AxisLanes(int32_t min, int32_t max) : min(_mm_set1_ps(float(min))), max(_mm_set1_ps(float(max))) {}

  __m128 contains(__m128 coords) const { return _mm_and_ps(_mm_cmpge_ps(coords, min), _mm_cmple_ps(coords, max)); }

  // linearPosition and linearWeight: stores the bases and returns the weights.
  __m128i split(__m128 coords, uint32_t* bases) const {
    const __m128i whole = _mm_cvttps_epi32(_mm_min_ps(coords, max - 1));
    store16(bases, whole);
    return _mm_cvtps_epi32((coords - _mm_cvtepi32_ps(whole)) * float(kWeightOne));
  }

 private:
  __m128 min, max;
};

inline void locateFour(FourPoints& points, __m128 x, __m128 y, AxisLanes xAxis, AxisLanes yAxis) {
  const __m128 inside = _mm_and_ps(xAxis.contains(x), yAxis.contains(y));
  points.xWeights = xAxis.split(_mm_and_ps(x, inside), points.columns);
  points.yWeights = yAxis.split(_mm_and_ps(y, inside), points.rows);
  points.writtenBytes = _mm_castps_si128(inside) & fourPixels(kColorBytes);
}

// Finds the four windows in memory and asks for them early: a twisting map crosses source rows at every step, in a
// pattern that the processor can't foresee.
inline void addressFour(FourPoints& points, const uint8_t* src, ptrdiff_t srcStep) {
  for (int i = 0; i < 4; ++i) {
    points.topLeft[i] = rowAt(src, srcStep, points.rows[i]) + 4 * ptrdiff_t(points.columns[i]);
    __builtin_prefetch(points.topLeft[i]);
    __builtin_prefetch(points.topLeft[i] + srcStep);
  }
}

// One channel of mixInFixedPoint. A lane of `left` and `right` holds the top pixel's value and the bottom pixel's.
class FourMixer {
 public:
  FourMixer(__m128i wx, __m128i wy)
      : xFactors(_mm_mullo_epi16(wx | _mm_slli_epi32(wx, 16), _mm_set1_epi16(-2))),
        yFactors(_mm_sub_epi32(_mm_set1_epi32(kWeightOne), wy) | _mm_slli_epi32(wy, 16)) {}

  // A row value is 64 left + floor((right - left) wx / 256). The second term is the high half of the product of
  // 128 (left - right) and -2 wx, which both fit 16 bits.
  __m128i operator()(__m128i left, __m128i right) const {
    const __m128i rise = _mm_mulhi_epi16(_mm_slli_epi16(_mm_sub_epi16(left, right), 7), xFactors);
    const __m128i topAndBottom = _mm_add_epi16(_mm_slli_epi16(left, 6), rise);
    return _mm_srli_epi32(_mm_add_epi32(_mm_madd_epi16(topAndBottom, yFactors), _mm_set1_epi32(kLinearBias)), 20);
  }

 private:
  __m128i xFactors, yFactors;
};

inline __m128i mixFour(const FourPoints& points, ptrdiff_t srcStep) {
  // A window's lanes are its left column's bytes 0 and 1, its bytes 2 and 3, and the same of its right column.
  // Transposing four windows gives each of these a vector.
  const auto window = [&](int i) {
    return _mm_unpacklo_epi16(load8(points.topLeft[i]), load8(points.topLeft[i] + srcStep));
  };
  const auto [left01, left23, right01, right23] = transpose4x4(window(0), window(1), window(2), window(3));

  const FourMixer mix(points.xWeights, points.yWeights);
  const __m128i lowBytes = _mm_set1_epi16(0xFF);
  const __m128i byte0 = mix(left01 & lowBytes, right01 & lowBytes);
  const __m128i byte1 = mix(_mm_srli_epi16(left01, 8), _mm_srli_epi16(right01, 8));
  const __m128i byte2 = mix(left23 & lowBytes, right23 & lowBytes);
  return byte0 | _mm_slli_epi32(byte1, 8) | _mm_slli_epi32(byte2, 16);
}

// Does the row's whole groups of four pixels, if the bounds allow it, and returns the number of pixels done.
[[gnu::noinline]] inline int32_t sampleFourAtATime(const MapRow<uint8_t>& row) {
  // A window needs two columns and two rows, and floats must hold the bounds exactly.
  const MapBounds bounds = row.bounds;
  if (row.width < 4 || minOf(bounds.xMax, bounds.yMax) < 1 || maxOf(bounds.xMax, bounds.yMax) > 1 << 24) return 0;

  const AxisLanes xAxis(bounds.xMin, bounds.xMax), yAxis(bounds.yMin, bounds.yMax);
  const uint8_t* const src = row.src.pixels.address(0);
  const ptrdiff_t srcStep = row.src.pixels.step, allGroups = row.width / 4;

  // Three short loops over a chunk keep more pixels under way than one long chain of dependent steps would.
  constexpr ptrdiff_t kChunkGroups = 32;
  FourPoints chunk[kChunkGroups];
  for (ptrdiff_t done = 0; done < allGroups; done += kChunkGroups) {
    const ptrdiff_t groups = minOf(kChunkGroups, allGroups - done);
    const float *const x = row.xRow + 4 * done, *const y = row.yRow + 4 * done;
    uint8_t* const dst = row.dst.at(4 * done).address(0);
    for (ptrdiff_t i = 0; i < groups; ++i) {
      locateFour(chunk[i], load<__m128>(x + 4 * i), load<__m128>(y + 4 * i), xAxis, yAxis);
    }
    for (ptrdiff_t i = 0; i < groups; ++i) addressFour(chunk[i], src, srcStep);
    for (ptrdiff_t i = 0; i < groups; ++i) {
      if (_mm_movemask_epi8(chunk[i].writtenBytes) == 0) continue;
      store16(dst + 16 * i, select(chunk[i].writtenBytes, mixFour(chunk[i], srcStep), load16(dst + 16 * i)));
    }
  }
  return int32_t(4 * allGroups);
}

}  // namespace
}  // namespace vantrel
