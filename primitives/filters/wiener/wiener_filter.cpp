// The Wiener filter's entry: its checks, its work buffer, and its two passes, to estimate the noise and to filter.
#include "primitives/core/checks.h"
#include "primitives/core/numbers.h"
#include "primitives/filters/wiener/wiener.h"

namespace vantrel {
namespace {

constexpr auto kLocalMeanVar = IN_BUILD(WienerLocalMeanVar_8u_AC4);
constexpr auto kOutputRow = IN_BUILD(WienerOutputRow_8u_AC4);

constexpr float kFullVariance = 255 * 255;  // what a noise level of 1 stands for
constexpr float kSmallestLevel = 0x1p-23f;  // lower levels ask for an estimate

// The work buffer is two pairs of rows, from its first multiple of 16 on.
constexpr int kWorkAlignment = 16;

constexpr int64_t workRowBytes(int64_t elements) { return roundUp(elements + 3, 4) * int64_t(sizeof(float)); }

// The noise of each byte of a pixel, in the kernels' unit: a variance times the window's area.
struct NoiseFloor {
  float lanes[4];
};

// The means and variances of the windows, row by row.
struct LocalStatistics {
  // Calls use(y, means, variances) from the top row down.
  template <class Use>
  void forEachRow(const NoiseFloor& floor, Use use) const {
    const ptrdiff_t rowBytes = workRowBytes(4 * int64_t(width));
    float* workRows = reinterpret_cast<float*>(alignUp(buffer, kWorkAlignment));
    for (int32_t y = 0; y < height; ++y) {
      float *means = rowAt(workRows, rowBytes, y % 2), *variances = rowAt(means, rowBytes, 2);
      const ptrdiff_t otherPair = y % 2 ? -rowBytes : rowBytes;
      kLocalMeanVar(rowAt(origin, srcStep, y), srcStep, maskW, maskH, means, variances, otherPair, width, height, y,
                    perArea(), floor.lanes);
      use(y, means, variances);
    }
  }

  float perArea() const { return float(1 / (double(maskW) * maskH)); }

  const uint8_t* origin;  // the top-left pixel of the first window
  int32_t srcStep, width, height, maskW, maskH;
  uint8_t* buffer;
};

// The noise is taken to be the mean of all local variances.
NoiseFloor estimateFloor(const LocalStatistics& statistics) {
  double totals[3] = {};
  statistics.forEachRow(NoiseFloor{}, [&](int32_t /*y*/, const float* /*means*/, const float* variances) {
    double rowMeans[3];
    IN_BUILD(WienerNoiseAccumulate)(variances, 0, statistics.width, 1, rowMeans, WienerSumFast);
    for (int c = 0; c < 3; ++c) totals[c] += rowMeans[c];
  });
  NoiseFloor floor = {};
  for (int c = 0; c < 3; ++c) floor.lanes[c] = float(totals[c] / statistics.height);
  return floor;
}

// In both directions the first channel multiplies in another order than the others. The last bit depends on it.

NoiseFloor floorOfLevels(const WienerNoiseLevels noise, float maskW, float maskH) {
  NoiseFloor floor = {kFullVariance * maskW * maskH * noise[0]};
  for (int c = 1; c < 3; ++c) floor.lanes[c] = noise[c] * kFullVariance * maskW * maskH;
  return floor;
}

void storeLevels(const NoiseFloor& floor, float perArea, WienerNoiseLevels noise) {
  constexpr float kPerFullVariance = 1 / kFullVariance;
  noise[0] = perArea * kPerFullVariance * floor.lanes[0];
  for (int c = 1; c < 3; ++c) noise[c] = kPerFullVariance * floor.lanes[c] * perArea;
}

bool isLevel(float level) { return level >= 0 && level < 1; }

}  // namespace

#if IS_BASE_BUILD
Status IN_BUILD(GetWienerBufferSize)(int32_t width, int32_t height, int32_t maskW, int32_t maskH, int32_t channels,
                                     int32_t* size) {
  if (!size) return StatusNullPointer;
  if (width < 1 || height < 1) return StatusBadSize;
  if (channels != 1 && channels != 3 && channels != 4) return StatusBadChannels;
  if (maskW < 2 || maskH < 2) return StatusBadMaskSize;

  constexpr int kWorkRows = 4;
  const int64_t elements = channels == 1 ? int64_t(width) + maskW : int64_t(width) * channels;
  return reportSize(kWorkRows * workRowBytes(elements) + kWorkAlignment - 1, size);
}
#endif

Status IN_BUILD(FilterWiener)(const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, int32_t width,
                              int32_t height, int32_t maskW, int32_t maskH, int32_t anchorX, int32_t anchorY,
                              WienerNoiseLevels noise, uint8_t* buffer) {
  if (!src || !dst || !noise || !buffer) return StatusNullPointer;
  if (width < 1 || height < 1) return StatusBadSize;
  if (maskW < 2 || maskH < 2) return StatusBadMaskSize;
  if (!isInside(anchorX, maskW) || !isInside(anchorY, maskH)) return StatusBadAnchor;
  if (srcStep < 1 || dstStep < 1) return StatusBadStep;
  if (!isLevel(noise[0]) || !isLevel(noise[1]) || !isLevel(noise[2])) return StatusBadNoiseLevel;

  const uint8_t* origin = rowAt(src, srcStep, anchorY + 1 - maskH) + 4 * ptrdiff_t(anchorX + 1 - maskW);
  const LocalStatistics statistics = {origin, srcStep, width, height, maskW, maskH, buffer};

  const bool estimate = minOf(minOf(noise[0], noise[1]), noise[2]) < kSmallestLevel;
  const NoiseFloor floor = estimate ? estimateFloor(statistics) : floorOfLevels(noise, float(maskW), float(maskH));
  if (estimate) storeLevels(floor, statistics.perArea(), noise);

  statistics.forEachRow(floor, [&](int32_t y, const float* means, const float* variances) {
    kOutputRow(rowAt(src, srcStep, y), means, variances, rowAt(dst, dstStep, y), floor.lanes, width);
  });
  return StatusOk;
}

}  // namespace vantrel
