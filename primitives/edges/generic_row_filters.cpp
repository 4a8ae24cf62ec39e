// Row filters with the caller's own taps. Some sum the leading blocks of a row in another order than the outputs left
// over; those orders are part of the result.
#include "primitives/edges/generic_row_filters.h"

#include "primitives/core/build.h"
#include "primitives/core/numbers.h"
#include "primitives/core/pixels.h"
#include "primitives/edges/border.h"

// Each build has names of its own. NAMED takes the middle parts of the three and makes this build's.
#if BUILD_IS(Ssse3)
#define NAMED(ssse3, sse41, avx) SobelRowFilterGeneric##ssse3##_Ssse3
#elif BUILD_IS(Sse41)
#define NAMED(ssse3, sse41, avx) SobelRowFilter##sse41##_Sse41
#else
#define NAMED(ssse3, sse41, avx) SobelRowFilterGeneric##avx##_Avx
#endif

namespace vantrel {
namespace {

int16_t wordOf(const GenericRowKernel* row) { return load<int16_t>(row); }
float floatOf(const GenericRowKernel* row) { return load<float>(row); }

// Integers

// Where a filter finds its taps, and which elements they meet.
struct IntegerTaps {
  const GenericRowKernel* rows;
  int32_t count;
  int32_t channels = 1;
  int32_t rowsPerTap = 1;
  bool symmetric = false;  // the rows hold the taps up to the centre

  int32_t operator[](int32_t j) const { return wordOf(rows + rowsPerTap * (symmetric ? minOf(j, count - 1 - j) : j)); }

  // Modulo 2^32.
  template <class Source>
  int32_t sum(const Source* src) const {
    uint32_t total = 0;
    for (int32_t j = 0; j < count; ++j) total += (*this)[j] * src[ptrdiff_t(j) * channels];
    return int32_t(total);
  }
};

IntegerTaps symmetricTaps(const GenericRowKernel* rows, int32_t count) {
  return {.rows = rows, .count = count, .symmetric = true};
}

IntegerTaps byteTapsC3(const GenericRowKernel* rows, int32_t count) {
  return {.rows = rows, .count = count, .channels = 3, .rowsPerTap = 2};
}

// The ways in which a sum becomes an output.

int16_t saturated(int32_t sum) { return saturate<int16_t>(sum); }
int16_t wrapped(int32_t sum) { return int16_t(sum); }

auto timesFactor(const GenericRowKernel* row) {
  return [factor = wordOf(row)](int32_t sum) { return saturated(wrapped(sum) * factor >> 14); };
}

auto timesScale(const GenericRowKernel* row) {
  // In SSE4.1 a value beyond int32_t becomes the lowest output, whatever its sign.
  return [scale = floatOf(row)](float sum) {
    return kRules == Rules::Sse41 ? saturated(nearestInt(sum * scale)) : nearestEven<int16_t>(sum * scale);
  };
}

template <class Source, class Finish>
void filterIntegers(const Source* src, int16_t* __restrict dst, int32_t count, IntegerTaps taps, Finish finish) {
  for (ptrdiff_t i = 0; i < ptrdiff_t(count) * taps.channels; ++i) dst[i] = finish(taps.sum(src + i));
}

// A float sum of integer sums: one for each whole group of taps, then one for each tap left over.
float sumInGroups(const int16_t* src, const GenericRowKernel* kernel, int32_t tapCount, int32_t groupSize) {
  float sum = 0;
  for (int32_t j = 0; j < tapCount;) {
    const IntegerTaps group = {kernel + j, tapCount - j >= groupSize ? groupSize : 1};
    sum += float(group.sum(src + j));
    j += group.count;
  }
  return sum;
}

// Floats

// The orders in which any number of float taps are summed.
enum class Order { BlockFront, BlockBack, Single };

float sumInOrder(Order order, const float* src, const GenericRowKernel* kernel, int32_t tapCount) {
  const int32_t groupSize = order == Order::Single ? 3 : 6;
  float sum = 0;
  int32_t j = 0;
  const auto p = [&](int32_t i) { return floatOf(kernel + j + i) * src[j + i]; };
  for (; tapCount - j >= groupSize; j += groupSize) {
    switch (order) {
      case Order::BlockFront: sum = (((sum + (p(0) + p(1))) + (p(2) + p(3))) + p(4)) + p(5); break;
      case Order::BlockBack: sum = (sum + (p(4) + p(5))) + ((p(2) + p(3)) + (p(0) + p(1))); break;
      case Order::Single: sum = (sum + p(0)) + (p(1) + p(2)); break;
    }
  }
  for (; j < tapCount; ++j) sum += p(0);
  return sum;
}

template <class Row>
float sumOfThree(const float* taps, const Row& row, ptrdiff_t first) {
  return (taps[0] * row[first] + taps[1] * row[first + 1]) + taps[2] * row[first + 2];
}

[[gnu::noinline]] void filterFloatRows(int32_t rule, const float* src, float* const* dstRows, int32_t count,
                                       int32_t rowCount, int32_t srcGap, float borderValue, const float* taps) {
  const ptrdiff_t width = ptrdiff_t(count) + 1;
  for (int32_t y = 0; y < rowCount; ++y) {
    const BorderedRow<float> row = {rowAt(src, 4 * width + srcGap, y), width, {rule}, borderValue};
    float* dst = dstRows[y];
    dst[0] = sumOfThree(taps, row, -1);
    for (ptrdiff_t x = 1; x < count; ++x) dst[x] = sumOfThree(taps, row.pixels, x - 1);
    dst[count] = sumOfThree(taps, row, count - 1);
  }
}

}  // namespace

// DEFINE(name, Source, taps, finish) is an integer filter: `taps` makes its IntegerTaps, as {kernel, count, channels}
// does, and `finish` turns their sum into an output. DEFINE_N is the same for one that is told its tapCount.
#define DEFINE(name, Source, ...)                                                             \
  void name(const Source* src, int16_t* dst, const GenericRowKernel* kernel, int32_t count) { \
    filterIntegers(src, dst, count, __VA_ARGS__);                                             \
  }
#define DEFINE_N(name, Source, ...)                                                                             \
  void name(const Source* src, int16_t* dst, const GenericRowKernel* kernel, int32_t count, int32_t tapCount) { \
    filterIntegers(src, dst, count, __VA_ARGS__);                                                               \
  }

DEFINE(NAMED(8uC1Tap3, Kernel3_8u16s_Sat, 3_8u16s_C1), uint8_t, {kernel, 3}, saturated)

DEFINE(NAMED(8uC1Tap3Scaled, Kernel3_8u16s_Scale, 3Scaled_8u16s_C1), uint8_t, {kernel, 3}, timesScale(kernel + 5))
DEFINE(NAMED(8uC1Tap5Scaled, Kernel5_8u16s_Scale, 5Scaled_8u16s_C1), uint8_t, {kernel, 5}, timesScale(kernel + 5))
DEFINE(NAMED(16sC1Tap3Scaled, Kernel3_16s_Scale, 3Scaled_16s_C1), int16_t, {kernel, 3}, timesScale(kernel + 5))
DEFINE(NAMED(16sC1Tap5Scaled, Kernel5_16s_Scale, 5Scaled_16s_C1), int16_t, {kernel, 5}, timesScale(kernel + 5))
DEFINE_N(NAMED(8uC1TapNScaled, KernelN_8u16s_Scale, NScaled_8u16s_C1), uint8_t, {kernel, tapCount},
         timesScale(kernel - 1))
DEFINE(NAMED(8uC3Tap3Scaled, Kernel3_8u16s_C3_Scale, 3Scaled_8u16s_C3), uint8_t, byteTapsC3(kernel, 3),
       timesScale(kernel + 7))
DEFINE(NAMED(8uC3Tap5Scaled, Kernel5_8u16s_C3_Scale, 5Scaled_8u16s_C3), uint8_t, byteTapsC3(kernel, 5),
       timesScale(kernel + 10))

DEFINE(NAMED(16sC1Tap3, Kernel3_16s, 3Unscaled_16s_C1), int16_t, {kernel, 3}, wrapped)
// SSSE3 doesn't use the outer tap a second time.
DEFINE(NAMED(16sC1Tap2, SymKernel3_16s, Sym3Unscaled_16s_C1), int16_t,
       kRules == Rules::Ssse3 ? IntegerTaps{kernel, 2} : symmetricTaps(kernel, 3), wrapped)

DEFINE(NAMED(16sC1Tap3Q14, Kernel3_16s_Q14, 3Q14_16s_C1), int16_t, {kernel, 3}, timesFactor(kernel + 3))
DEFINE(NAMED(16sC1Tap5Q14, Kernel5_16s_Q14, 5Q14_16s_C1), int16_t, {kernel, 5}, timesFactor(kernel + 5))
DEFINE(NAMED(16sC3Tap3Q14, Kernel3_16s_C3_Q14, 3Q14_16s_C3), int16_t, {kernel, 3, 3}, timesFactor(kernel + 3))
DEFINE(NAMED(16sC3Tap5Q14, Kernel5_16s_C3_Q14, 5Q14_16s_C3), int16_t, {kernel, 5, 3}, timesFactor(kernel + 5))
DEFINE_N(NAMED(16sC3TapNQ14, KernelN_16s_C3_Q14, NQ14_16s_C3), int16_t, {kernel, tapCount, 3},
         timesFactor(kernel + tapCount))
DEFINE(NAMED(16sC1Tap3SymQ14, SymKernel3_16s_Q14, Sym3Q14_16s_C1), int16_t, symmetricTaps(kernel, 3),
       timesFactor(kernel + 3))
DEFINE_N(NAMED(16sC1TapNQ14, KernelN_16s_Q14, NQ14_16s_C1), int16_t, {kernel, tapCount}, timesFactor(kernel - 2))

// Blocks of eight outputs, made while 16 or more remain, take their taps in groups of four.
void NAMED(16sC1TapNScaled, KernelN_16s_Scale, NScaled_16s_C1)(const int16_t* src, int16_t* dst,
                                                               const GenericRowKernel* kernel, int32_t count,
                                                               int32_t tapCount) {
  const auto finish = timesScale(kernel - 1);
  const int32_t blocksEnd = (count / 8 - 1) * 8;
  for (int32_t i = 0; i < count; ++i) dst[i] = finish(sumInGroups(src + i, kernel, tapCount, i < blocksEnd ? 4 : 1));
}

void NAMED(32fC1Tap3, Kernel3_32f, 3_32f_C1)(const float* src, float* dst, int32_t count, const float* taps,
                                             int32_t /*inCache*/) {
  for (int32_t i = 0; i < count; ++i) dst[i] = sumOfThree(taps, src, i);
}

// Blocks of four pixels are summed from the left, the pixels left over from the right.
void NAMED(32fC3Tap3, Kernel3_32f_C3, 3_32f_C3)(const float* src, float* dst, int32_t count,
                                                const GenericRowKernel* kernel, int32_t /*inCache*/) {
  // Only in SSSE3 may a block other than the first end the row.
  const ptrdiff_t blocks = (kRules == Rules::Ssse3 || count <= 4 ? count : count - 1) / 4;
  for (ptrdiff_t i = 0; i < 3 * ptrdiff_t(count); ++i) {
    const auto p = [&](int32_t j) { return floatOf(kernel + j) * src[i + 3 * j]; };
    dst[i] = i < 3 * 4 * blocks ? (p(0) + p(1)) + p(2) : (p(2) + p(1)) + p(0);
  }
}

void NAMED(32fC1TapN, KernelN_32f, N_32f_C1)(const float* src, float* dst, int32_t count,
                                             const GenericRowKernel* kernel, int32_t tapCount) {
  for (int32_t i = 0; i < count; ++i) {
    const Order order = i >= count / 8 * 8 ? Order::Single : i % 8 < 4 ? Order::BlockFront : Order::BlockBack;
    dst[i] = sumInOrder(order, src + i, kernel, tapCount);
  }
}

// In blocks of eight outputs the sum wraps before it is divided, elsewhere after.
int32_t NAMED(Rows16sTap5Replicate, Smooth5Replicate_16s,
              Sym5Replicate_16s_C1)(const int16_t* src, int16_t* const* dstRows, int32_t count, int32_t rowCount,
                                    int32_t srcGap, const GenericRowKernel* kernel, int32_t /*streamStores*/) {
  const IntegerTaps taps = symmetricTaps(kernel + 1, 5);
  const ptrdiff_t width = ptrdiff_t(count) + 2, blocksEnd = count / 8 * 8;
  for (int32_t y = 0; y < rowCount; ++y) {
    if (!dstRows[y]) return 1;
    const BorderedRow<int16_t> row = {rowAt(src, 2 * width + srcGap, y), width, {BorderReplicate}, 0};
    for (ptrdiff_t x = 0; x < width; ++x) {
      const int16_t window[] = {row[x - 2], row[x - 1], row[x], row[x + 1], row[x + 2]};
      const int32_t sum = taps.sum(window);
      dstRows[y][x] = wrapped((x < blocksEnd ? wrapped(sum) : sum) >> 4);
    }
  }
  return 0;
}

#define DEFINE_FLOAT_ROWS(rule)                                                                                    \
  void NAMED(Rows32fTap3##rule, Kernel3##rule##_32f, 3##rule##_32f_C1)(                                            \
      const float* src, float* const* dstRows, int32_t count, int32_t rowCount, int32_t srcGap, float borderValue, \
      const float* taps, int32_t /*inCache*/) {                                                                    \
    filterFloatRows(Border##rule, src, dstRows, count, rowCount, srcGap, borderValue, taps);                       \
  }
DEFINE_FLOAT_ROWS(Const)
DEFINE_FLOAT_ROWS(Replicate)
DEFINE_FLOAT_ROWS(Wrap)
DEFINE_FLOAT_ROWS(Mirror)

}  // namespace vantrel
