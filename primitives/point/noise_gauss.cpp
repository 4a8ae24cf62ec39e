// Gaussian noise by the polar method: a random point (u, v) inside the unit circle, with s = u^2 + v^2, gives the two
// normal values u f and v f, where f = sqrt(-2 ln s / s).
//
// The result is defined in double precision, but only its whole part is used. So points are estimated in single
// precision, in groups of four; the few groups with an estimate that is too close to call are done again exactly.
#include <cmath>

#include "primitives/core/float_modes.h"
#include "primitives/core/numbers.h"
#include "primitives/core/simd.h"
#include "primitives/point/point.h"
#include "primitives/point/random_words.h"

namespace vantrel {
namespace {

constexpr int kBlockPixels = 512, kBlockPoints = 3 * kBlockPixels / 2;

// A point is two random words; this takes them into (-1, 1). It is a little less than 2^-31.
constexpr double kWordToUnit = 4.656612873077e-10;

// A quick test that lets through every point inside the circle, and by mistake its centre and a thin ring around it.
bool seemsInside(int32_t x, int32_t y) {
  constexpr uint64_t kOne = uint64_t(1) << 62;
  return uint64_t(int64_t(x) * x) + uint64_t(int64_t(y) * y) < kOne + (kOne >> 20);
}

// -2 ln x within 4e-7, relative or absolute: x = m 2^e with m near 1, and ln m = 2 atanh((m - 1) / (m + 1)).
__m128 minusTwoLog(__m128 x) {
  const __m128i bits = _mm_castps_si128(x), rootHalfBits = _mm_set1_epi32(0x3F3504F3);
  const __m128i e = _mm_srai_epi32(_mm_sub_epi32(bits, rootHalfBits), 23);
  const __m128 m = _mm_castsi128_ps(_mm_sub_epi32(bits, _mm_slli_epi32(e, 23))), t = (1 - m) / (1 + m), tt = t * t;
  return t * (4 + tt * (4 / 3.f + tt * (4 / 5.f + tt * (4 / 7.f)))) - _mm_cvtepi32_ps(e) * (2 * 0.69314718f);
}

// The stream of noise values of one call.
class GaussianNoise {
 public:
  GaussianNoise(uint32_t seed, uint8_t mean, uint8_t stdDev) : words(seed), mean(mean), stdDev(stdDev) {}

  uint32_t seed() const { return words.seed(); }

  // The next values for up to kBlockPixels pixels, and one more that may be read but means nothing.
  const int16_t* take(int count) {
    values[0] = values[spare];
    const int carried = spare != 0, points = (count - carried + 1) / 2;
    if (!makeValuesQuickly(points)) makeValuesExactly(points);
    spare = carried + 2 * points > count ? 2 * points : 0;
    return values + 1 - carried;
  }

 private:
  // The definition. False, and no values, for a point that isn't inside the circle.
  bool storeExactValues(ptrdiff_t point, int32_t x, int32_t y) {
    const double u = x * kWordToUnit, v = y * kWordToUnit, s = v * v + u * u;
    if (s >= 1 || s == 0) return false;
    const double f = sqrt(log(s) * -2.0 / s);
    values[1 + 2 * point] = int16_t(u * stdDev * f + mean);
    values[2 + 2 * point] = int16_t(v * stdDev * f + mean);
    return true;
  }

  [[gnu::noinline]] bool storeExactGroup(ptrdiff_t group, ptrdiff_t points) {
    for (ptrdiff_t i = 4 * group; i < minOf(4 * group + 4, points); ++i) {
      if (!storeExactValues(i, xs[i], ys[i])) return false;
    }
    return true;
  }

  void makeValuesExactly(ptrdiff_t points) {
    for (ptrdiff_t point = 0; point < points;) {
      const int32_t x = words.next(), y = words.next();
      point += storeExactValues(point, x, y);
    }
  }

  // A group passes three stages. Each runs this many groups behind the one before, so that it never has to wait for it.
  static constexpr int kLag = 2;
  // The points drawn before the first stage starts: enough that it seldom catches up with the drawing.
  static constexpr int kHeadStart = 56;

  // Drawing is a chain of integer steps that leaves the vector unit idle, so the stages run alongside it; five draws
  // give four points on average. False, with the generator where it was, if a point was let through by mistake: that
  // happens to one block in a thousand.
  [[gnu::flatten]] bool makeValuesQuickly(ptrdiff_t points) {
    RandomWords local = words;
    ptrdiff_t drawn = 0, group = 0;
    bool allInside = true;
    const auto draw = [&] {
      const int32_t x = xs[drawn] = local.next(), y = ys[drawn] = local.next();
      drawn += seemsInside(x, y);
    };
    const auto storeValues = [&](ptrdiff_t group) {
      if (!storeEstimates(group)) [[unlikely]] {
        allInside &= storeExactGroup(group, points);
      }
    };
    // While the stages fill and drain, not all of them have a group.
    const auto runSomeStages = [&] {
      if (4 * group < points) estimateRadii(group);
      if (group >= kLag && 4 * (group - kLag) < points) estimateFactors(group - kLag);
      if (group >= 2 * kLag) storeValues(group - 2 * kLag);
      ++group;
    };

    while (drawn < minOf<ptrdiff_t>(points, kHeadStart)) draw();
    while (group < 2 * kLag) runSomeStages();
    while (drawn + 5 <= points) {
      draw();
      if (4 * (group + kLag) > drawn) continue;
      estimateRadii(group);
      draw();
      draw();
      estimateFactors(group - kLag);
      draw();
      storeValues(group - 2 * kLag);
      draw();
      ++group;
    }
    while (drawn < points) draw();
    while (4 * (group - 2 * kLag) < points) runSomeStages();
    if (allInside) words = local;
    return allInside;
  }

  static __m128 fourWords(const int32_t* all, ptrdiff_t group) { return _mm_cvtepi32_ps(load16(all + 4 * group)); }

  void estimateRadii(ptrdiff_t group) {
    const __m128 x = fourWords(xs, group), y = fourWords(ys, group);
    squares[group] = (x * x + y * y) * 0x1p-62f;
    radiiSquared[group] = minusTwoLog(squares[group]);
  }

  // The estimate of s is off by 4e-7 of itself at most. From a radius sqrt(-2 ln s) of 1/32 on, that moves a value by
  // less than 2e-5 stdDev; adding the mean rounds by 3e-5 more. Smaller radii get the factor NaN.
  void estimateFactors(ptrdiff_t group) {
    const __m128 tooSmall = _mm_cmplt_ps(radiiSquared[group], _mm_set1_ps(1 / 1024.f));
    factors[group] = _mm_or_ps(wordDeviation * _mm_sqrt_ps(radiiSquared[group] / squares[group]), tooSmall);
  }

  // False if one is too close to call. So it is for the centre and the ring, whose u is NaN.
  bool storeEstimates(ptrdiff_t group) {
    const __m128 u = fourWords(xs, group) * factors[group], v = fourWords(ys, group) * factors[group];
    const auto wholeParts = [&](__m128 centre) {
      return _mm_packs_epi32(_mm_cvttps_epi32(u + centre), _mm_cvttps_epi32(v + centre));
    };
    const __m128i low = wholeParts(belowMean), high = wholeParts(aboveMean);
    store16(values + 1 + 8 * group, _mm_unpacklo_epi16(low, _mm_unpackhi_epi64(low, low)));
    return _mm_movemask_epi8(_mm_cmpeq_epi16(low, high) & _mm_castps_si128(_mm_cmpord_ps(u, u))) == 0xFFFF;
  }

  RandomWords words;
  const uint8_t mean, stdDev;
  const float tolerance = 6e-5f * stdDev;
  const __m128 belowMean = _mm_set1_ps(mean - tolerance), aboveMean = _mm_set1_ps(mean + tolerance);
  const __m128 wordDeviation = _mm_set1_ps(stdDev * 0x1p-31f);

  int32_t xs[kBlockPoints] = {}, ys[kBlockPoints] = {};
  __m128 squares[kBlockPoints / 4], radiiSquared[kBlockPoints / 4], factors[kBlockPoints / 4];
  int16_t values[1 + 2 * kBlockPoints + 1] = {};  // [0] is carried over from the block before; then two per point
  int spare = 0;                                  // the index of a value that was not taken, or 0
};

// Three values a pixel.
void addToColors(const int16_t* noise, uint8_t* pixels, ptrdiff_t count) {
  const auto noisy = [&](__m128i words, ptrdiff_t first, ptrdiff_t second) {
    return _mm_add_epi16(words, _mm_unpacklo_epi64(load8(noise + 3 * first), load8(noise + 3 * second)));
  };
  ptrdiff_t x = 0;
  for (; x + 4 <= count; x += 4) {
    const __m128i old = load16(pixels + 4 * x);
    const __m128i sums = _mm_packus_epi16(noisy(widenLow(old), x, x + 1), noisy(widenHigh(old), x + 2, x + 3));
    store16(pixels + 4 * x, keepFourth(sums, old));
  }
  for (; x < count; ++x) {
    for (int c = 0; c < 3; ++c) pixels[4 * x + c] = saturate<uint8_t>(pixels[4 * x + c] + noise[3 * x + c]);
  }
}

}  // namespace

Status IN_BUILD(AddNoiseGauss)(uint8_t* image, int32_t step, int32_t width, int32_t height, uint8_t mean,
                               uint8_t stdDev, uint32_t* seed) {
  if (!image || !seed) return StatusNullPointer;
  if (width < 1 || height < 1) return StatusBadSize;
  if (step < 1) return StatusBadStep;

  const RoundToNearestScope rounding;
  GaussianNoise noise(*seed, mean, stdDev);
  for (int32_t y = 0; y < height; ++y) {
    for (ptrdiff_t x = 0; x < width; x += kBlockPixels) {
      const int pixels = int(minOf<ptrdiff_t>(kBlockPixels, width - x));
      addToColors(noise.take(3 * pixels), rowAt(image, step, y) + 4 * x, pixels);
    }
  }
  *seed = noise.seed();
  return StatusOk;
}

}  // namespace vantrel
