// Bilinear row kernels. The one for four-byte pixels is what the effects run.
#include "primitives/remap/linear.h"

#include "primitives/core/simd.h"
#include "primitives/remap/walk.h"

namespace vantrel {
namespace {

// Four-byte pixels, four at a time: sampleLinearBytes with one pixel in each 32-bit lane.

// One axis of four points. Lanes whose point is outside the bounds must hold 0.
struct FourPositions {
  FourPositions(__m128 coords, __m128 lastBase) {
    const __m128i whole = _mm_cvttps_epi32(_mm_min_ps(coords, lastBase));
    store16(bases, whole);
    weights = _mm_cvtps_epi32((coords - _mm_cvtepi32_ps(whole)) * float(kLinearOne));
  }

  uint32_t bases[4];
  __m128i weights;
};

// The windows of four points. Each lane holds two channels of a column: the top pixel's, then the bottom pixel's.
struct FourWindows {
  FourWindows(const uint8_t* src, ptrdiff_t step, const uint32_t* columns, const uint32_t* rows) {
    const auto window = [&](int i) {
      const uint8_t* top = rowAt(src, step, rows[i]) + 4 * ptrdiff_t(columns[i]);
      return _mm_unpacklo_epi16(load8(top), load8(top + step));
    };
    const __m128i a = window(0), b = window(1), c = window(2), d = window(3);
    const __m128i leftAB = _mm_unpacklo_epi32(a, b), rightAB = _mm_unpackhi_epi32(a, b);
    const __m128i leftCD = _mm_unpacklo_epi32(c, d), rightCD = _mm_unpackhi_epi32(c, d);
    left01 = _mm_unpacklo_epi64(leftAB, leftCD);
    left23 = _mm_unpackhi_epi64(leftAB, leftCD);
    right01 = _mm_unpacklo_epi64(rightAB, rightCD);
    right23 = _mm_unpackhi_epi64(rightAB, rightCD);
  }

  __m128i left01, left23, right01, right23;
};

__m128i mixFourPixels(const FourWindows& windows, __m128i wx, __m128i wy) {
  // A row value is 64 left + floor((right - left) wx / 256). As the high half of 128 (left - right) x -2 wx, both
  // factors fit 16 bits.
  const __m128i xFactors = _mm_mullo_epi16(wx | _mm_slli_epi32(wx, 16), _mm_set1_epi16(-2));
  const __m128i yFactors = _mm_sub_epi32(_mm_set1_epi32(kLinearOne), wy) | _mm_slli_epi32(wy, 16);
  const auto mix = [&](__m128i left, __m128i right) {
    const __m128i rise = _mm_mulhi_epi16(_mm_slli_epi16(_mm_sub_epi16(left, right), 7), xFactors);
    const __m128i topAndBottom = _mm_add_epi16(_mm_slli_epi16(left, 6), rise);
    return _mm_srli_epi32(_mm_add_epi32(_mm_madd_epi16(topAndBottom, yFactors), _mm_set1_epi32(kLinearBias)), 20);
  };
  const __m128i lowBytes = _mm_set1_epi16(0xFF);
  const __m128i channel0 = mix(windows.left01 & lowBytes, windows.right01 & lowBytes);
  const __m128i channel1 = mix(_mm_srli_epi16(windows.left01, 8), _mm_srli_epi16(windows.right01, 8));
  const __m128i channel2 = mix(windows.left23 & lowBytes, windows.right23 & lowBytes);
  return channel0 | _mm_slli_epi32(channel1, 8) | _mm_slli_epi32(channel2, 16);
}

__m128 between(__m128 coords, __m128 min, __m128 max) {
  return _mm_and_ps(_mm_cmpge_ps(coords, min), _mm_cmple_ps(coords, max));
}

// Does as many whole groups of four pixels as it can, and returns the number of pixels done.
int32_t sampleFourAtATime(const MapRow<uint8_t>& row) {
  // A window needs two columns and rows to itself, and floats must hold the bounds exactly.
  const MapBounds bounds = row.bounds;
  if (row.width < 4 || minOf(bounds.xMax, bounds.yMax) < 1 || maxOf(bounds.xMax, bounds.yMax) > 1 << 24) return 0;

  const __m128 xMin = _mm_set1_ps(float(bounds.xMin)), xMax = _mm_set1_ps(float(bounds.xMax));
  const __m128 yMin = _mm_set1_ps(float(bounds.yMin)), yMax = _mm_set1_ps(float(bounds.yMax));
  const uint8_t* const src = row.src.pixels.address(0);
  uint8_t* const dst = row.dst.address(0);
  const float *const xRow = row.xRow, *const yRow = row.yRow;
  const ptrdiff_t srcStep = row.src.pixels.step, count = row.width & -4;
  for (ptrdiff_t i = 0; i < count; i += 4) {
    const __m128 x = load<__m128>(xRow + i), y = load<__m128>(yRow + i);
    const __m128 inside = _mm_and_ps(between(x, xMin, xMax), between(y, yMin, yMax));
    if (_mm_movemask_ps(inside) == 0) continue;
    const FourPositions columns(_mm_and_ps(x, inside), xMax - 1), rows(_mm_and_ps(y, inside), yMax - 1);
    const __m128i colors = mixFourPixels({src, srcStep, columns.bases, rows.bases}, columns.weights, rows.weights);
    store16(dst + 4 * i, select(_mm_castps_si128(inside) & fourPixels(kColorBytes), colors, load16(dst + 4 * i)));
  }
  return int32_t(count);
}

// The samplers that differ by build. Their window ends at the image's edge, not at the bounds.

// SSE2: double precision; integers are truncated.
template <class Element, class Real = RemapCoordinate<Element>>
void sampleInDouble(const SampleSource<Element>& src, Real x, Real y, PixelView<Element> dst) {
  const TapPosition<double> column = nudgedLinearPosition(x, src.maxX), row = nudgedLinearPosition(y, src.maxY);
  mixCorners<double>(src, column.base, row.base, dst, [=](Corners<double> corners) {
    return towardZero<Element>(mixByDifferences(corners, column.fraction, row.fraction));
  });
}

// SSE2, bytes with edge smoothing: fractions in 65536ths, values in 64ths of a level; halves round up.
[[maybe_unused]] void sampleBytesRounded(const SampleSource<uint8_t>& src, float x, float y, PixelView<uint8_t> dst) {
  const TapPosition<float> column = linearPosition(x, src.maxX), row = linearPosition(y, src.maxY);
  const int64_t fx = truncateToInt(column.fraction * 65536), fy = truncateToInt(row.fraction * 65536);
  const auto mix = [](int64_t from, int64_t to, int64_t fraction) { return from + ((to - from) * fraction >> 16); };
  mixCorners<int64_t>(src, column.base, row.base, dst, [=](Corners<int64_t> p) {
    const int64_t top = mix(64 * p.topLeft, 64 * p.topRight, fx);
    const int64_t bottom = mix(64 * p.bottomLeft, 64 * p.bottomRight, fx);
    return uint8_t((mix(top, bottom, fy) + 32) >> 6);
  });
}

// The later builds: the precision of the map; ties round to even.
template <class Element, class Real = RemapCoordinate<Element>>
void sampleInMapPrecision(const SampleSource<Element>& src, Real x, Real y, PixelView<Element> dst) {
  const TapPosition<Real> column = linearPosition(x, src.maxX), row = linearPosition(y, src.maxY);
  mixCorners<Real>(src, column.base, row.base, dst, [=](Corners<Real> corners) {
    return nearestEven<Element>(mixByDifferences(corners, column.fraction, row.fraction));
  });
}

template <class Element>
void sampleByBuildsRule(const MapRow<Element>& row) {
  if constexpr (!kSse2Rules) {
    sampleInside<Element, sampleInMapPrecision<Element>>(row);
  } else if constexpr (std::is_same_v<Element, uint8_t>) {
    sampleInside<Element, sampleBytesRounded>(row);
  } else {
    sampleInside<Element, sampleInDouble<Element>>(row);
  }
}

template <class Element>
void plainRow(const MapRow<Element>& row) {
  if constexpr (std::is_same_v<Element, uint8_t>) {
    const int32_t done = row.dst.shape == kShapeOf<AC4> ? sampleFourAtATime(row) : 0;
    sampleInside<Element, sampleLinearBytes>(row.from(done).withinBounds());
  } else if constexpr (std::is_same_v<Element, uint16_t> || std::is_same_v<Element, float>) {
    sampleInside<Element, sampleLinearFloats<Element>>(row.withinBounds());
  } else {
    sampleByBuildsRule(row);
  }
}

template <class Element>
void smoothRow(const MapRow<Element>& row) {
  sampleByBuildsRule(row);
  blendBand(row);
}

}  // namespace

FOR_EACH_FORMAT(DEFINE_REMAP_ROW, RemapLinearRow, plainRow)
FOR_EACH_FORMAT(DEFINE_REMAP_ROW, RemapSmoothLinearRow, smoothRow)

}  // namespace vantrel
