// What the workers of the fixed filters share. For per-build sources.
#pragma once

#include "primitives/core/float_modes.h"
#include "primitives/core/numbers.h"
#include "primitives/filters/fixed/fixed.h"

// Runs of table entries: one for each type, one for each channel code, and both.
#define BY_TYPE(stem, ...)                                                                       \
  IN_BUILD(FixedFilter##stem##_8u##__VA_ARGS__), IN_BUILD(FixedFilter##stem##_16s##__VA_ARGS__), \
      IN_BUILD(FixedFilter##stem##_32f##__VA_ARGS__)
#define BY_CHANNEL_CODE(stem)                                                                           \
  IN_BUILD(FixedFilter##stem##_C1), IN_BUILD(FixedFilter##stem##_C4), IN_BUILD(FixedFilter##stem##_C3), \
      IN_BUILD(FixedFilter##stem##_AC4)
#define BY_FORMAT(stem) BY_CHANNEL_CODE(stem##_8u), BY_CHANNEL_CODE(stem##_16s), BY_CHANNEL_CODE(stem##_32f)

// The low-pass tables hold the C1 kernel in the place of C4 too. It would mix the channels, so the workers keep the C4
// kernels apart.
#define LOWPASS_BY_CHANNEL_CODE(size, type)                                                                            \
  OWN_NAME(LOWPASS_ROW(size, type, C1)), OWN_NAME(LOWPASS_ROW(size, type, C1)), OWN_NAME(LOWPASS_ROW(size, type, C3)), \
      OWN_NAME(LOWPASS_ROW(size, type, AC4))
#define LOWPASS_BY_FORMAT(size) \
  LOWPASS_BY_CHANNEL_CODE(size, 8u), LOWPASS_BY_CHANNEL_CODE(size, 16s), LOWPASS_BY_CHANNEL_CODE(size, 32f)

namespace vantrel {
namespace {

// The arguments of a worker, and what follows from them.
struct FixedFilterJob {
  WorkMemory& work;
  const void* src;
  int32_t srcStep;
  void* dst;
  int32_t dstStep, width, height, type, channelCode;

  // The format of the primitives.
  bool isColorBytes() const { return type == FixedType8u && channelCode == FixedChannelsAC4; }

  int64_t pixelElements() const { return channelCode == FixedChannelsC4 ? 4 : channelCode; }
  int64_t elementBytes() const { return type == FixedType16s ? 2 : type == FixedType32f ? 4 : 1; }
  int64_t workElementBytes() const { return elementBytes() == 1 ? 2 : 4; }

  // Rows with `margin` more pixels on both sides.
  int64_t rowElements(int margin = 0) const { return (int64_t(width) + 2 * margin) * pixelElements(); }
  const void* srcRow(ptrdiff_t y, int margin = 0) const {
    return rowAt(static_cast<const uint8_t*>(src), srcStep, y) - margin * pixelElements() * elementBytes();
  }
  void* dstRow(ptrdiff_t y) const { return rowAt(dst, dstStep, y); }

  // The room for such a work row, in a multiple of `pixels` pixels.
  int64_t workRowBytes(int margin, int pixels = 16) const {
    const int64_t columns = roundUp(roundUp(int64_t(width), 16) + 2 * margin * pixelElements(), pixels);
    return columns * pixelElements() * workElementBytes();
  }
};

// Runs filter(buffer) between what every worker does first and last.
template <class Filter>
Status withWorkBuffer(const FixedFilterJob& job, int64_t bytes, Filter filter) {
  void* buffer = job.work.take(bytes);
  if (!buffer) return StatusNoMemory;
  filter(buffer);
  IN_BUILD(FixedFilterFence)();
  return StatusOk;
}

// Integer results that pass through floats must not depend on the host's rounding mode; float results follow it.
template <class Work>
Status roundingToNearestIf(bool needed, Work work) {
  if (!needed) return work();
  const RoundToNearestScope nearest;
  return work();
}

// Kernels with and without the source row of their result, called alike.
inline void runKernel(FixedFilterRowKernel* kernel, const FixedFilterJob& job, const void* workRow, ptrdiff_t y) {
  kernel(workRow, job.dstRow(y), job.rowElements());
}
inline void runKernel(FixedFilterLaplaceRowKernel* kernel, const FixedFilterJob& job, const void* workRow,
                      ptrdiff_t y) {
  kernel(job.srcRow(y), workRow, job.dstRow(y), job.rowElements());
}

}  // namespace
}  // namespace vantrel
