// What the dither workers share: the images of a call, the levels, and the noise tables. For per-build sources.
#pragma once

#include "primitives/core/numbers.h"
#include "primitives/point/dither.h"

namespace vantrel {
namespace {

struct DitherImages {
  const uint8_t* src;
  int32_t srcStep;
  uint8_t* dst;
  int32_t dstStep, width, height;
  int32_t channelCode;

  int32_t pixelBytes() const { return minOf(channelCode, 4); }
  int32_t channels() const { return channelCode < ChannelsAC4 ? channelCode : channelCode - 1; }
};

// The n + 1 levels from 0 to 255.
class Levels {
 public:
  explicit Levels(int32_t n) : distance(65280.0f / float(n) * 0x1p-8f), perByte(float(n) / 255) {}

  // The level below the value, or the next one if the value is more than `threshold` above it.
  float choose(float value, float threshold) const {
    const float below = float(int32_t(value * perByte)) * distance;
    return threshold < value - below ? below + distance : below;
  }

  const float distance;

 private:
  const float perByte;
};

// A random value for every pixel, the same in every call.
class DitherNoiseTables {
 public:
  // False when memory is short.
  bool fill(float low, float high) {
    NoiseGeneratorState *indexGenerator = nullptr, *valueGenerator = nullptr;
    const bool made = IN_BUILD(NoiseUniformInit_16s)(&indexGenerator, 0, kLength, 0) == StatusOk &&
                      IN_BUILD(NoiseUniformInit_32f)(&valueGenerator, low, high, 0) == StatusOk;
    if (made) {
      IN_BUILD(NoiseUniform_16s)(indices, kLength, indexGenerator);
      IN_BUILD(NoiseUniform_32f)(values, kLength, valueGenerator);
    }
    NoiseUniformFree_16s_Sse2(indexGenerator);
    NoiseUniformFree_32f_Sse2(valueGenerator);
    return made;
  }

  float at(ptrdiff_t x, ptrdiff_t y) const { return values[(indices[x % kLength] + 2 * y + x) % kLength]; }

 private:
  static constexpr int16_t kLength = 1024;
  float values[kLength];
  int16_t indices[kLength];
};

}  // namespace
}  // namespace vantrel
