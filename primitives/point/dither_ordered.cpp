// The methods that decide each byte on its own: plain rounding and ordered dither.
#include "primitives/point/dither_parts.h"

namespace vantrel {
namespace {

// The order in which the pixels of a tile round up; thresholds are these in fifteenths of a level's distance.
constexpr float BayerMatrix4x4[4][4] = {{0, 8, 2, 10}, {12, 4, 14, 6}, {3, 11, 1, 9}, {15, 7, 13, 5}};

// Each processed byte becomes rule(byte, x, y).
template <class Rule>
void mapBytes(const DitherImages& images, Rule rule) {
  for (int32_t y = 0; y < images.height; ++y) {
    const uint8_t* src = rowAt(images.src, images.srcStep, y);
    uint8_t* dst = rowAt(images.dst, images.dstStep, y);
    for (int32_t x = 0; x < images.width; ++x, src += images.pixelBytes(), dst += images.pixelBytes()) {
      for (int32_t c = 0; c < images.channels(); ++c) dst[c] = rule(src[c], x, y);
    }
  }
}

void ditherOrdered(DitherImages images, int32_t n, const DitherNoiseTables* noise) {
  // There is no ordered dither of four channels: any code but C1 and AC4 means C3.
  if (images.channelCode != ChannelsC1 && images.channelCode != ChannelsAC4) images.channelCode = ChannelsC3;
  const Levels levels(n);
  mapBytes(images, [&](uint8_t byte, int32_t x, int32_t y) {
    const float threshold = (noise ? noise->at(x, y) : 0) + BayerMatrix4x4[y % 4][x % 4] / 15;
    return towardZero<uint8_t>(levels.choose(byte, threshold * levels.distance));
  });
}

}  // namespace

Status IN_BUILD(DitherNone_8u)(DITHER_IMAGE_PARAMS, int32_t channelCode) {
  if (channelCode != ChannelsC1 && (channelCode < ChannelsC3 || channelCode > ChannelsC4)) return StatusOk;
  // This method works on the scale from 0 to 1.
  const float intervals = float(n), distance = 1 / intervals, half = 0.5f / intervals;
  uint8_t nearestLevel[256];
  for (int byte = 0; byte < 256; ++byte) {
    const float value = float(byte) * (1 / 255.f), below = float(int32_t(intervals * value)) * distance;
    nearestLevel[byte] = towardZero<uint8_t>((half < value - below ? below + distance : below) * 255);
  }
  mapBytes({src, srcStep, dst, dstStep, width, height, channelCode},
           [&](uint8_t byte, int32_t, int32_t) { return nearestLevel[byte]; });
  return StatusOk;
}

Status IN_BUILD(DitherOrdered_8u)(DITHER_IMAGE_PARAMS, int32_t channelCode) {
  ditherOrdered({src, srcStep, dst, dstStep, width, height, channelCode}, n, nullptr);
  return StatusOk;
}

Status IN_BUILD(DitherOrderedNoise_8u)(DITHER_IMAGE_PARAMS, int32_t noise, int32_t channelCode) {
  DitherNoiseTables tables;
  if (!tables.fill(float(-noise) / 100, float(noise) / 100)) return StatusNoMemory;
  ditherOrdered({src, srcStep, dst, dstStep, width, height, channelCode}, n, &tables);
  return StatusOk;
}

}  // namespace vantrel
