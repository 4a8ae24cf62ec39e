// Reducing colour bytes to a few evenly spaced levels, with or without dithering, and the uniform noise that it uses.
#pragma once

#include "primitives/core/memory.h"
#include "primitives/core/pixels.h"

namespace vantrel {

enum DitherType : int32_t { DitherNone, DitherFloydSteinberg, DitherJarvisJudiceNinke, DitherStucki, DitherOrdered };

// Takes the colour bytes of four-byte pixels to 2 to 256 levels; src may be dst. A noise of 1 to 100 makes the
// threshold random, the same in every call. An unknown type writes nothing. Steps are not checked.
PRIMITIVE(LevelsDither, Status(const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, ImageSize size,
                               int32_t noise, int32_t ditherType, int32_t levels));

// Its workers. They take the number n of intervals, levels - 1, and serve other layouts too.

enum ChannelCode : int32_t { ChannelsC1 = 1, ChannelsC3 = 3, ChannelsAC4 = 4, ChannelsC4 = 5 };

// clang-format off
#define DITHER_IMAGE_PARAMS \
  const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, int32_t width, int32_t height, int32_t n
// clang-format on

using DitherWorker = Status(DITHER_IMAGE_PARAMS, int32_t channelCode);
using DitherNoiseWorker = Status(DITHER_IMAGE_PARAMS, int32_t noise, int32_t channelCode);
using DitherWideWorker = Status(DITHER_IMAGE_PARAMS, int32_t channelCode, int32_t ditherType);
using DitherWideNoiseWorker = Status(DITHER_IMAGE_PARAMS, int32_t noise, int32_t channelCode, int32_t ditherType);
PER_BUILD(DitherWorker, DitherNone_8u);
PER_BUILD(DitherWorker, DitherOrdered_8u);
PER_BUILD(DitherNoiseWorker, DitherOrderedNoise_8u);
PER_BUILD(DitherWorker, DitherFloydSteinberg_8u);
PER_BUILD(DitherNoiseWorker, DitherFloydSteinbergNoise_8u);
PER_BUILD(DitherWideWorker, DitherJarvisStucki_8u);
PER_BUILD(DitherWideNoiseWorker, DitherJarvisStuckiNoise_8u);

// Generators of values spread evenly over [low, high). A fill continues where the one before stopped. They are released
// with NoiseUniformFree_16s and NoiseUniformFree_32f.

template <class Value>
using NoiseUniformInit = Status(NoiseGeneratorState** state, Value low, Value high, uint32_t seed);
template <class Value>
using NoiseUniformFill = Status(Value* dst, int32_t length, NoiseGeneratorState* state);
PER_BUILD(NoiseUniformInit<int16_t>, NoiseUniformInit_16s);
PER_BUILD(NoiseUniformInit<float>, NoiseUniformInit_32f);
PER_BUILD(NoiseUniformFill<int16_t>, NoiseUniform_16s);
PER_BUILD(NoiseUniformFill<float>, NoiseUniform_32f);

}  // namespace vantrel
