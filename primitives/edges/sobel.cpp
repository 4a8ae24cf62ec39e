// The two Sobel filters and their engines, which keep a few rows filtered across in a ring and combine them down.
#include "primitives/edges/border.h"
#include "primitives/edges/edges.h"
#include "primitives/edges/sobel_passes.h"
#include "primitives/edges/sobel_taps.h"

namespace vantrel {
namespace {

// A row pass and a column pass, by index.
struct Passes {
  int32_t row, column;
};
constexpr Passes kDx3x3 = {2, 11}, kDx5x5 = {3, 12}, kDy3x3 = {6, 1}, kDy5x5 = {7, 4};
constexpr int32_t kSplitPass = 10;

// SSE2 has no fused passes between its row passes and its column passes.
constexpr int32_t kFirstColumnPass = kRules == Rules::Sse2 ? 11 : 19;
constexpr int32_t kInCache = 1;

// The arguments of an engine.
#define SOBEL_ENGINE_ARGS                                                                                  \
  src, srcStep, dst, dstStep, width, height, rowKernel, rowLength, columnKernel, columnLength, borderType, \
      borderValue, buffer
struct Job {
  const uint8_t* src;
  int32_t srcStep;
  int16_t* dst;
  int32_t dstStep, width, height;
  const int16_t* rowKernel;
  int32_t rowLength;
  const int16_t* columnKernel;
  int32_t columnLength, borderType;
  uint8_t borderValue;
  uint8_t* buffer;
};

// The steps that engines are made of. The ring's rows lie in the work buffer, behind the areas of the two passes.
class Sweep {
 public:
  Sweep(const Job& job, const SobelPassEntry* table, Passes passes)
      : job(job),
        rowPass(table[passes.row].row),
        columnPass(table[kFirstColumnPass + passes.column].column),
        ringStride(paddedWidth(job.width) * (passes.row == kSplitPass ? 2 : 1)) {
    int32_t kernelPart = 0, rowPart = 0;
    SobelKernelPartSize_Sse2(job.width, job.height, job.rowLength, &kernelPart);
    SobelRowPartSize_Sse2(job.width, job.height, job.columnLength, &rowPart);
    columnWork = job.buffer + kernelPart;
    ring = reinterpret_cast<int16_t*>(alignUp(columnWork + rowPart, 32));
  }

  int16_t* ringRow(int32_t index) const { return ring + index * ringStride; }

  // Filters row y, which may lie above or below the image.
  void across(ptrdiff_t y, int16_t* row) const {
    const ptrdiff_t srcY = borderIndex(y, job.height, borderDown(job.borderType));
    if (srcY == kUseBorderValue) return fillWithBorderValue(row);
    rowPass(rowAt(job.src, job.srcStep, srcY), &row, job.buffer, job.srcStep, job.rowLength / 2, job.width, 1,
            job.borderType, job.borderValue);
  }

  // Makes output row y.
  void down(const int16_t* const* window, ptrdiff_t y) const {
    columnPass(window, rowAt(job.dst, job.dstStep, y), job.dstStep / 2, job.width, 1, columnWork, kInCache);
  }

 private:
  // Such a row has the border value in every column, even beyond a side that is real memory.
  void fillWithBorderValue(int16_t* row) const {
    int32_t sum = 0;
    for (int32_t i = 0; i < job.rowLength; ++i) sum += job.rowKernel[i] * job.borderValue;
    for (int32_t x = 0; x < job.width; ++x) row[x] = saturate<int16_t>(sum);
  }

  Job job;
  SobelRowPass* rowPass;
  SobelColumnPass* columnPass;
  ptrdiff_t ringStride;
  uint8_t* columnWork;
  int16_t* ring;
};

Status runSeparable(const Job& job, const SobelPassEntry* table, Passes passes) {
  const Sweep sweep(job, table, passes);
  const int32_t radius = job.columnLength / 2, last = job.columnLength - 1;
  int16_t* window[kMaxTaps] = {};
  for (int32_t i = 0; i <= last; ++i) window[i] = sweep.ringRow(i);
  for (ptrdiff_t y = -radius; y < ptrdiff_t(job.height) + radius; ++y) {
    int16_t* oldest = window[0];
    for (int32_t i = 0; i < last; ++i) window[i] = window[i + 1];
    window[last] = oldest;
    sweep.across(y, oldest);
    if (y >= radius) sweep.down(window, y - radius);
  }
  return StatusOk;
}

}  // namespace

Status IN_BUILD(SobelDxEngine)(SOBEL_ENGINE_PARAMS, int32_t rowPass, int32_t columnPass) {
  return runSeparable({SOBEL_ENGINE_ARGS}, IN_BUILD(gSobelDxPassTable), {rowPass, columnPass});
}

#if BUILD_IS(Sse2)  // Its two engines serve every call; the later builds have special ones.

Status SobelDyEngine_Sse2(SOBEL_ENGINE_PARAMS, int32_t rowPass, int32_t columnPass) {
  return runSeparable({SOBEL_ENGINE_ARGS}, gSobelDyPassTable_Sse2, {rowPass, columnPass});
}

namespace {

Status runDx(SOBEL_ENGINE_PARAMS) {
  const Passes passes = rowLength == 3 ? kDx3x3 : kDx5x5;
  return SobelDxEngine_Sse2(SOBEL_ENGINE_ARGS, passes.row, passes.column);
}

Status runDy(SOBEL_ENGINE_PARAMS) {
  const Passes passes = rowLength == 3 ? kDy3x3 : kDy5x5;
  return SobelDyEngine_Sse2(SOBEL_ENGINE_ARGS, passes.row, passes.column);
}

}  // namespace

#else

namespace {

constexpr int32_t kFusedDyPass = 11, kFusedDxPass = 15;
constexpr int64_t kFusedDxPixelLimit = 1 << 20;

// One fused pass makes all rows but the last, which needs the row below the image.
Status runFused(const Job& job, const SobelPassEntry* table, Passes passes, int32_t fusedPass) {
  const Sweep sweep(job, table, passes);
  int16_t* window[] = {sweep.ringRow(0), sweep.ringRow(1), sweep.ringRow(2)};
  sweep.across(-1, window[0]);
  table[fusedPass].fused(job.src, job.srcStep, job.dst, job.dstStep / 2, window, job.buffer, 1, job.width,
                         job.height - 1, job.borderType, job.borderValue, kInCache);
  window[2] = sweep.ringRow(3);
  sweep.across(job.height, window[2]);
  sweep.down(window, job.height - 1);
  return StatusOk;
}

Status runDx(SOBEL_ENGINE_PARAMS) {
  const Passes passes = rowLength == 3 ? kDx3x3 : kDx5x5;
  if (rowLength == 3 && int64_t(width) * height < kFusedDxPixelLimit) {
    return IN_BUILD(SobelDxEngine3x3)(SOBEL_ENGINE_ARGS, passes.row, passes.column, 0);
  }
  return IN_BUILD(SobelDxEngine)(SOBEL_ENGINE_ARGS, passes.row, passes.column);
}

Status runDy(SOBEL_ENGINE_PARAMS) {
  if (rowLength == 3) return IN_BUILD(SobelDyEngine3x3)(SOBEL_ENGINE_ARGS, kDy3x3.row, kDy3x3.column, 0);
  return IN_BUILD(SobelDyEngine5x5)(SOBEL_ENGINE_ARGS, kDy5x5.row, kDy5x5.column);
}

}  // namespace

Status IN_BUILD(SobelDyEngine5x5)(SOBEL_ENGINE_PARAMS, int32_t, int32_t) {
  return runSeparable({SOBEL_ENGINE_ARGS}, IN_BUILD(gSobelDyPassTable), kDy5x5);
}

Status IN_BUILD(SobelDxEngine3x3)(SOBEL_ENGINE_PARAMS, int32_t, int32_t, int32_t) {
  return runFused({SOBEL_ENGINE_ARGS}, IN_BUILD(gSobelDxPassTable), kDx3x3, kFusedDxPass);
}

Status IN_BUILD(SobelDyEngine3x3)(SOBEL_ENGINE_PARAMS, int32_t, int32_t, int32_t) {
  return runFused({SOBEL_ENGINE_ARGS}, IN_BUILD(gSobelDyPassTable), kDy3x3, kFusedDyPass);
}

#endif

namespace {

constexpr int32_t kAllSidesInMemory =
    BorderFlagTopInMemory | BorderFlagBottomInMemory | BorderFlagLeftInMemory | BorderFlagRightInMemory;

// Bits 8 to 15 mean nothing and are tolerated only beside a flag; higher ones aren't looked at.
bool isValidBorder(int32_t type) {
  const int32_t rule = type & kBorderRuleBits;
  return (rule <= BorderMirrorEdge || rule == BorderInMemory) && (!(type & 0xFF00) || (type & kAllSidesInMemory));
}

Status filterSobel(Status run(SOBEL_ENGINE_PARAMS), const int16_t* kernels, const uint8_t* src, int32_t srcStep,
                   int16_t* dst, int32_t dstStep, int32_t width, int32_t height, int32_t maskCode, int32_t borderType,
                   uint8_t borderValue, uint8_t* buffer) {
  if (!src || !dst || !buffer) return StatusNullPointer;
  if (width < 1 || height < 1) return StatusBadSize;
  if (srcStep < width || dstStep < 2 * int64_t(width)) return StatusBadStep;
  if (dstStep % 2) return StatusBadStepMultiple;
  if (!isValidBorder(borderType)) return StatusBadArgument;
  // The size query refuses an unknown mask, then a width for which no buffer can be asked.
  int32_t bufferSize;
  if (const Status status = GetSobelDxBufferSize_Sse2(width, height, maskCode, &bufferSize)) return status;

  if ((borderType & kBorderRuleBits) == BorderInMemory) borderType = kAllSidesInMemory;
  const int32_t length = maskCode == Mask3x3 ? 3 : 5;
  const int16_t *columnKernel = maskCode == Mask3x3 ? kernels + 2 * 5 : kernels, *rowKernel = columnKernel + length;
  return run(src, srcStep, dst, dstStep, width, height, rowKernel, length, columnKernel, length, borderType,
             borderValue, buffer);
}

}  // namespace

Status IN_BUILD(FilterSobelDxBorder)(const uint8_t* src, int32_t srcStep, int16_t* dst, int32_t dstStep, int32_t width,
                                     int32_t height, int32_t maskCode, int32_t borderType, uint8_t borderValue,
                                     uint8_t* buffer) {
  return filterSobel(runDx, gSobelDxKernels, src, srcStep, dst, dstStep, width, height, maskCode, borderType,
                     borderValue, buffer);
}

Status IN_BUILD(FilterSobelDyBorder)(const uint8_t* src, int32_t srcStep, int16_t* dst, int32_t dstStep, int32_t width,
                                     int32_t height, int32_t maskCode, int32_t borderType, uint8_t borderValue,
                                     uint8_t* buffer) {
  return filterSobel(runDy, gSobelDyKernels, src, srcStep, dst, dstStep, width, height, maskCode, borderType,
                     borderValue, buffer);
}

}  // namespace vantrel
