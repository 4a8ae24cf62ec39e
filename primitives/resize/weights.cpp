// The tap weights of the cubic family and of Lanczos-3, from the fractions of the source positions.
#include "primitives/resize/arithmetic.h"
#include "primitives/resize/direct.h"

namespace vantrel {
namespace {

// The curves of cubicWeight, power by power. The results differ by up to 4e-9.
constexpr double cubicWeightByPowers(int32_t mode, double t) {
  if (t >= 2) return 0;
  switch (mode) {
    case InterpolationCubic:
      return t < 1 ? 0.5 * t * t * t + 1 - t * t - 0.5 * t : -1.0 / 6 * t * t * t + 1 + t * t - 11.0 / 6 * t;
    case InterpolationBSpline:
      return t < 1 ? 0.5 * t * t * t + 2.0 / 3 - t * t : -1.0 / 6 * t * t * t + 4.0 / 3 + t * t - 2 * t;
    case InterpolationCatmullRom:
      return t < 1 ? 1.5 * t * t * t + 1 - 2.5 * t * t : -0.5 * t * t * t + 2 + 2.5 * t * t - 4 * t;
    default:
      return t < 1 ? 0.95 * t * t * t + 5.0 / 6 - 1.7 * t * t
                   : -23.0 / 60 * t * t * t + 28.0 / 15 + 2 * t * t - 3.4 * t;
  }
}

// The AVX build evaluates the polynomials in an order of its own.
constexpr double tapWeight(int32_t mode, double t) {
  if (__builtin_isnan(t)) return 1;
  return kRules == Rules::Avx ? cubicWeightByPowers(mode, t) : cubicWeight(mode, t);
}

void buildCubicWeights(int32_t mode, const float* fractions, int32_t count, float* weights) {
  for (int32_t i = 0; i < count; ++i) {
    const float firstDistance = -1 - fractions[i];
    for (int tap = 0; tap < 4; ++tap) *weights++ = float(tapWeight(mode, __builtin_fabsf(firstDistance + tap)));
  }
}

// The kernel at a distance, between the two nearest of the table's hundredths.
float lookUpLanczos3(const float* table, float distance) {
  const float hundredths = minOf(3.0f, __builtin_fabsf(distance)) * 100;
  const int32_t entry = int32_t(hundredths);
  return (hundredths - entry) * (table[entry + 1] - table[entry]) + table[entry];
}

}  // namespace

#define DEFINE_BUILDER(name)                                                                    \
  void IN_BUILD(Resize##name##Weights)(const float* fractions, int32_t count, float* weights) { \
    buildCubicWeights(Interpolation##name, fractions, count, weights);                          \
  }
DEFINE_BUILDER(Cubic)
DEFINE_BUILDER(BSpline)
DEFINE_BUILDER(CatmullRom)
DEFINE_BUILDER(CubicBC)

void IN_BUILD(ResizeLanczos3Weights)(const float* fractions, int32_t count, float* weights, const float* table) {
  for (int32_t i = 0; i < count; ++i) {
    const float firstDistance = -2 - fractions[i];
    float raw[6];
    for (int tap = 0; tap < 6; ++tap) raw[tap] = lookUpLanczos3(table, firstDistance + tap);
    const float sum = raw[0] + raw[1] + raw[3] + raw[2] + raw[4] + raw[5];  // tap 3 before tap 2
    for (const float weight : raw) *weights++ = weight / sum;
  }
}

}  // namespace vantrel
