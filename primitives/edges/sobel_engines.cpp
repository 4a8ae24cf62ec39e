// The Sobel engines, which keep a few rows filtered across in a ring and combine them down.
#include "primitives/edges/border.h"
#include "primitives/edges/sobel_passes.h"
#include "primitives/edges/sobel_taps.h"

namespace vantrel {
namespace {

// SSE2 has no fused passes between its row passes and its column passes.
constexpr int32_t kFirstColumnPass = kRules == Rules::Sse2 ? 11 : 19;
constexpr int32_t kInCache = 1;  // the hint that the passes get

// The arguments of an engine.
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
  Sweep(const Job& job, const SobelPassEntry* table, SobelPassPair passes)
      : job(job),
        rowPass(table[passes.row].row),
        columnPass(table[kFirstColumnPass + passes.column].column),
        ringStride(paddedWidth(job.width) * (passes.row == kSobelSplitPass ? 2 : 1)) {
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

Status runSeparable(const Job& job, const SobelPassEntry* table, SobelPassPair passes) {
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

#if !BUILD_IS(Sse2)
// One fused pass makes all rows but the last, which needs the row below the image.
Status runFused(const Job& job, const SobelPassEntry* table, SobelPassPair passes, int32_t fusedPass) {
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
#endif

}  // namespace

Status IN_BUILD(SobelDxEngine)(SOBEL_ENGINE_PARAMS, int32_t rowPass, int32_t columnPass) {
  return runSeparable({SOBEL_ENGINE_ARGS}, IN_BUILD(gSobelDxPassTable), {rowPass, columnPass});
}

#if BUILD_IS(Sse2)

Status SobelDyEngine_Sse2(SOBEL_ENGINE_PARAMS, int32_t rowPass, int32_t columnPass) {
  return runSeparable({SOBEL_ENGINE_ARGS}, gSobelDyPassTable_Sse2, {rowPass, columnPass});
}

#else

Status IN_BUILD(SobelDyEngine5x5)(SOBEL_ENGINE_PARAMS, int32_t, int32_t) {
  return runSeparable({SOBEL_ENGINE_ARGS}, IN_BUILD(gSobelDyPassTable), kSobelDy5x5);
}

Status IN_BUILD(SobelDxEngine3x3)(SOBEL_ENGINE_PARAMS, int32_t, int32_t, int32_t) {
  return runFused({SOBEL_ENGINE_ARGS}, IN_BUILD(gSobelDxPassTable), kSobelDx3x3, kSobelFusedDxPass);
}

Status IN_BUILD(SobelDyEngine3x3)(SOBEL_ENGINE_PARAMS, int32_t, int32_t, int32_t) {
  return runFused({SOBEL_ENGINE_ARGS}, IN_BUILD(gSobelDyPassTable), kSobelDy3x3, kSobelFusedDyPass);
}

#endif

}  // namespace vantrel
