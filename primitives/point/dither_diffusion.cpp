// Error diffusion. Each byte gathers shares of the errors made to its left and in the rows above; the order of each sum
// is part of the result.
#include "primitives/point/dither_parts.h"

namespace vantrel {
namespace {

// A method looks at kRows rows of errors; errors[0] is the current row, errors[1] the one above.
struct FloydSteinberg {
  static constexpr int kRows = 2;

  float gather(float* const* errors, ptrdiff_t x) const {
    const float *here = errors[0] + x, *above = errors[1] + x;
    return (3 * above[1] + above[-1] + 5 * above[0] + 7 * here[-1]) * 0.0625f;
  }
};

struct JarvisOrStucki {
  static constexpr int kRows = 3;

  float gather(float* const* errors, ptrdiff_t x) const {
    const auto share = [&](int row, int dx) { return weights[row][dx + 2] * errors[row][x + dx]; };
    const auto column = [&](int dx) { return share(1, dx) + share(2, dx) + share(0, dx); };
    return ((column(-2) + column(0)) + (column(-1) + column(1)) + share(2, 2) + share(1, 2)) * factor;
  }

  float weights[kRows][5];
  float factor;
};

constexpr JarvisOrStucki kJarvis = {{{5, 7, 0, 0, 0}, {3, 5, 7, 5, 3}, {1, 3, 5, 3, 1}}, 1 / 48.f};
constexpr JarvisOrStucki kStucki = {{{4, 8, 0, 0, 0}, {2, 4, 8, 4, 2}, {1, 2, 4, 2, 1}}, 1 / 42.f};

// One channel of one row.
template <class Method>
void diffuseRow(const Method& method, const DitherImages& images, int32_t channel, int32_t y, const Levels& levels,
                const DitherNoiseTables* noise, float* const* errors) {
  const uint8_t* src = rowAt(images.src, images.srcStep, y) + channel;
  uint8_t* dst = rowAt(images.dst, images.dstStep, y) + channel;
  for (ptrdiff_t x = 0; x < images.width; ++x) {
    const float value = src[x * images.pixelBytes()] + method.gather(errors, x);
    const bool inRange = value >= 0 && value < 255;  // what is clamped away is not carried on
    const float level = inRange ? levels.choose(value, noise ? noise->at(x, y) : 0.5f * levels.distance) : value;
    dst[x * images.pixelBytes()] = towardZero<uint8_t>(level);
    errors[0][x] = value - level;
  }
}

template <class Method>
Status diffuse(const Method& method, const DitherImages& images, const Levels& levels, const DitherNoiseTables* noise) {
  constexpr int kGuard = 2;  // zeros on both sides of a row of errors
  const int64_t rowLength = int64_t(images.width) + 2 * kGuard;
  WorkMemory work;
  float* const memory = work.take<float>(Method::kRows * rowLength);
  if (!memory) return StatusNoMemory;
  memset(memory, 0, Method::kRows * rowLength * sizeof(float));
  float* errors[Method::kRows];
  for (int row = 0; row < Method::kRows; ++row) errors[row] = memory + row * rowLength + kGuard;

  // The rows are not cleared between channels: the top of one channel gathers from the bottom of the one before.
  for (int32_t channel = 0; channel < images.channels(); ++channel) {
    for (int32_t y = 0; y < images.height; ++y) {
      diffuseRow(method, images, channel, y, levels, noise, errors);
      float* oldest = errors[Method::kRows - 1];
      for (int row = Method::kRows - 1; row > 0; --row) errors[row] = errors[row - 1];
      errors[0] = oldest;
    }
  }
  return StatusOk;
}

// The random threshold is centred on half a level's distance.
template <class Method>
Status diffuseWithNoise(const Method& method, const DitherImages& images, const Levels& levels, int32_t noise) {
  DitherNoiseTables tables;
  if (!tables.fill(float(50 - noise) * levels.distance / 100, float(50 + noise) * levels.distance / 100)) {
    return StatusNoMemory;
  }
  return diffuse(method, images, levels, &tables);
}

const JarvisOrStucki& wideMethod(int32_t ditherType) { return ditherType == DitherStucki ? kStucki : kJarvis; }

}  // namespace

Status IN_BUILD(DitherFloydSteinberg_8u)(DITHER_IMAGE_PARAMS, int32_t channelCode) {
  return diffuse(FloydSteinberg(), {src, srcStep, dst, dstStep, width, height, channelCode}, Levels(n), nullptr);
}

Status IN_BUILD(DitherFloydSteinbergNoise_8u)(DITHER_IMAGE_PARAMS, int32_t noise, int32_t channelCode) {
  return diffuseWithNoise(FloydSteinberg(), {src, srcStep, dst, dstStep, width, height, channelCode}, Levels(n), noise);
}

Status IN_BUILD(DitherJarvisStucki_8u)(DITHER_IMAGE_PARAMS, int32_t channelCode, int32_t ditherType) {
  return diffuse(wideMethod(ditherType), {src, srcStep, dst, dstStep, width, height, channelCode}, Levels(n), nullptr);
}

Status IN_BUILD(DitherJarvisStuckiNoise_8u)(DITHER_IMAGE_PARAMS, int32_t noise, int32_t channelCode,
                                            int32_t ditherType) {
  return diffuseWithNoise(wideMethod(ditherType), {src, srcStep, dst, dstStep, width, height, channelCode}, Levels(n),
                          noise);
}

}  // namespace vantrel
