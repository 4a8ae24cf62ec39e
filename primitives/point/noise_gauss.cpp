// Gaussian noise by the polar method: a random point (u, v) inside the unit circle, with s = u^2 + v^2, gives the two
// normal values u f and v f, where f = sqrt(-2 ln s / s).
//
// The result is defined in double precision, but only its whole part is used. So a block of points is drawn first and
// estimated in single precision, four at a time; the few whose estimate is too close to call are done again exactly.
#include <cmath>

#include "primitives/core/float_modes.h"
#include "primitives/core/numbers.h"
#include "primitives/core/simd.h"
#include "primitives/point/point.h"
#include "primitives/point/random_words.h"

namespace vantrel {
namespace {

constexpr int kBlockPixels = 256, kBlockPoints = 3 * kBlockPixels / 2;

// A point is two random words; this takes them into (-1, 1). It is a little less than 2^-31.
constexpr double kWordToUnit = 4.656612873077e-10;

double exactSquare(int32_t x, int32_t y) {
  const double u = x * kWordToUnit, v = y * kWordToUnit;
  return v * v + u * u;
}

// 0 < s < 1. Whole numbers decide it, except on the thin ring that kWordToUnit pulls into the circle.
bool isInsideCircle(int32_t x, int32_t y) {
  constexpr uint64_t kOne = uint64_t(1) << 62, kRingWidth = 1 << 21;
  const uint64_t square = uint64_t(int64_t(x) * x) + uint64_t(int64_t(y) * y);
  if (square - kOne < kRingWidth) [[unlikely]]
    return exactSquare(x, y) < 1;
  return square - 1 < kOne;
}

// ln x within 2e-7, relative or absolute: x = m 2^e with m near 1, and ln m = 2 atanh((m - 1) / (m + 1)).
float estimateLog(float x) {
  constexpr int32_t kRootHalfBits = 0x3F3504F3;
  const int32_t bits = __builtin_bit_cast(int32_t, x), e = (bits - kRootHalfBits) >> 23;
  const float m = __builtin_bit_cast(float, bits - (e << 23)), t = (m - 1) / (m + 1), tt = t * t;
  return float(e) * 0.69314718f + t * (2 + tt * (2 / 3.f + tt * (2 / 5.f + tt * (2 / 7.f))));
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
    draw(points);
    estimate(points);
    for (int i = 0; const void* found = memchr(doubtful + i, true, points - i); ++i) {
      i = int(static_cast<const uint8_t*>(found) - doubtful);
      computeExactly(i);
    }
    spare = carried + 2 * points > count ? 2 * points : 0;
    return values + 1 - carried;
  }

 private:
  void draw(int points) {
    RandomWords local = words;  // stays in registers
    for (ptrdiff_t i = 0; i < points;) {
      const int32_t x = xs[i] = local.next(), y = ys[i] = local.next();
      i += isInsideCircle(x, y);
    }
    words = local;
  }

  // The estimate of s is off by 4e-7 of itself at most. From a radius sqrt(-2 ln s) of 1/32 on, that moves a value by
  // less than 2e-5 stdDev; adding the mean and the tolerance rounds by 3e-5 more.
  void estimate(int points) {
    const float deviation = stdDev, centre = mean, tolerance = 6e-5f * deviation, kSmallestSquare = 1 / 1024.f;
    for (ptrdiff_t i = 0; i < points; ++i) {
      const float u = float(xs[i]) * 0x1p-31f, v = float(ys[i]) * 0x1p-31f, s = u * u + v * v;
      const float radiusSquared = -2 * estimateLog(s);
      const float factor = deviation * __builtin_sqrtf(maxOf(radiusSquared, 0.f) / s);
      const float first = u * factor + centre, second = v * factor + centre;
      const int32_t firstLow = int32_t(first - tolerance), secondLow = int32_t(second - tolerance);
      store(values + 1 + 2 * i, (uint32_t(firstLow) & 0xFFFF) | uint32_t(secondLow) << 16);
      doubtful[i] = (firstLow != int32_t(first + tolerance)) | (secondLow != int32_t(second + tolerance)) |
                    (radiusSquared < kSmallestSquare);
    }
  }

  void computeExactly(int i) {
    const double s = exactSquare(xs[i], ys[i]), f = sqrt(log(s) * -2.0 / s);
    values[1 + 2 * i] = int16_t(xs[i] * kWordToUnit * stdDev * f + mean);
    values[2 + 2 * i] = int16_t(ys[i] * kWordToUnit * stdDev * f + mean);
  }

  RandomWords words;
  uint8_t mean, stdDev;
  int32_t xs[kBlockPoints], ys[kBlockPoints];
  uint8_t doubtful[kBlockPoints];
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
