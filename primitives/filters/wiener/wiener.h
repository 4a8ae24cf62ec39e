// The adaptive Wiener filter. It pulls each colour byte towards the mean of its window, by the share of the window's
// variance that noise explains: flat areas are smoothed, edges stay. Fourth bytes are never changed. It knows no
// borders: the caller supplies readable pixels around the region, and a destination apart from the source.
//
// Start at wiener_filter.cpp. The row kernels are in wiener_rows.cpp, the noise estimate's sums in wiener_sums.cpp.
#pragma once

#include "primitives/core/build.h"
#include "primitives/core/pixels.h"
#include "primitives/core/status.h"

namespace vantrel {

// The noise variance of the three colours, as fractions of 255 x 255 in [0, 1).
using WienerNoiseLevels = float[3];

// Sides are 2 or more, and the window of pixel (x, y) ENDS at (x + anchorX, y + anchorY). Sums of squares have 32 bits,
// which is exact for windows of up to 66,051 pixels.
// If any noise level is below 2^-23, all three are estimated from the source and written back. `buffer`, at any
// address, has the size for 4 channels.
PRIMITIVE(FilterWiener, Status(const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, int32_t width,
                               int32_t height, int32_t maskW, int32_t maskH, int32_t anchorX, int32_t anchorY,
                               WienerNoiseLevels noise, uint8_t* buffer));

// For 1, 3 or 4 channels. A size beyond int32_t is refused.
TWO_BODY_PRIMITIVE(GetWienerBufferSize, Status(int32_t width, int32_t height, int32_t maskW, int32_t maskH,
                                               int32_t channels, int32_t* size));

// The kernels behind it. They check nothing and need no alignment. Work rows hold four bytes per source element. Their
// "variance", and the noise floor, are not yet divided by the window's area. The floor has one value per element of a
// pixel; C1 kernels take theirs by value.

// Call it for y = 0, 1, 2, ... It finds row y's window sums in `sums` and `squares` (or makes them, for y = 0), derives
// those of row y + 1 in the rows `otherPair` bytes away, and leaves means and variances, the latter at least the floor.
template <class Floor>
using WienerLocalMeanVar = void(const void* origin, int32_t srcStep, int32_t maskW, int32_t maskH, float* sums,
                                float* squares, ptrdiff_t otherPair, int32_t width, int32_t height, int32_t y,
                                float perArea, Floor floor);

// dst = mean + (variance - floor) / variance x (src - mean), and the mean where the variance is 0.
template <class Floor>
using WienerOutputRow = void(const void* src, const float* means, const float* variances, void* dst, Floor floor,
                             int32_t width);

// The total of each channel over an image. Exact for integers; floats are added in single precision within a row.
// The AVX build has only 32f C4 and 32f AC4.
using WienerRowSums = void(const void* src, int32_t step, int32_t width, int32_t height, double* sums);

using WienerFloor_C1 = float;
using WienerFloor_C3 = const float*;
using WienerFloor_AC4 = const float*;
using WienerFloor_C4 = const float*;

#define FOR_EACH_WIENER_FORMAT(X)     \
  FOR_EACH_INTERLEAVED_LAYOUT(X, 8u)  \
  FOR_EACH_INTERLEAVED_LAYOUT(X, 16s) \
  FOR_EACH_INTERLEAVED_LAYOUT(X, 32f)

#define DECLARE_KERNELS(type, layout)                                                        \
  PER_BUILD(WienerLocalMeanVar<WienerFloor_##layout>, WienerLocalMeanVar_##type##_##layout); \
  PER_BUILD(WienerOutputRow<WienerFloor_##layout>, WienerOutputRow_##type##_##layout);       \
  PER_BUILD(WienerRowSums, WienerRowSums_##type##_##layout);
FOR_EACH_WIENER_FORMAT(DECLARE_KERNELS)
#undef DECLARE_KERNELS

// The totals, and the means, of the first three of four float channels. They check pointers, then sizes.
enum WienerSumHint : int32_t {
  WienerSumFast = 1,     // as WienerRowSums; any unknown hint means this too
  WienerSumInDouble = 2  // every addition in double precision, in an order that differs between builds
};
using WienerChannelStatistic = Status(const float* src, int32_t step, int32_t width, int32_t height, double* results,
                                      int32_t hint);
PER_BUILD(WienerChannelStatistic, WienerChannelSums_32f_AC4);
PER_BUILD(WienerChannelStatistic, WienerNoiseAccumulate);

}  // namespace vantrel
