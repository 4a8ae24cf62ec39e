// The set-up of supersampling: where the destination rectangle lies on the source, and which kernel serves it.
#include "primitives/resize/super/super.h"

#include "primitives/core/numbers.h"
#include "primitives/resize/super/kernels.h"
#include "primitives/resize/workers.h"

namespace vantrel {
namespace {

constexpr int32_t kBufferAlignment = 16;

// The source positions, first to end - 1, that the rectangle's footprints cover along one axis. They reach past the
// image by up to half a footprint, which a tiny factor makes larger than any integer.
struct Cover {
  double first, end;
  double startCover;  // the share of the first position; 0 for all of it
};

Cover coverOf(int32_t dstFirst, int32_t dstCount, double invFactor, double offset) {
  const double start = dstFirst * invFactor + offset;
  const double first = __builtin_floor(start), share = (1 - start) + first;
  const double end = __builtin_ceil((dstCount * invFactor - 1e-10) + start);
  if (share <= kSuperTolerance) return {first + 1, end, 0};
  return {first, end, share < 1 ? share : 0};
}

Cover columnsOf(const ResizeContext& context) {
  return coverOf(context.dstX, context.dstWidth, context.xInvFactor, context.xOffset);
}

Cover rowsOf(const ResizeContext& context) {
  return coverOf(context.dstY, context.dstHeight, context.yInvFactor, context.yOffset);
}

// A walk over the footprints looks one of them ahead, so it needs room for twice the positions.
bool countable(const Cover& cover) { return cover.end - cover.first < INT32_MAX / 2; }

int32_t firstInside(const Cover& cover) { return int32_t(maxOf(cover.first, 0.0)); }
int32_t countBefore(const Cover& cover) { return int32_t(maxOf(-cover.first, 0.0)); }
int32_t countAfter(const Cover& cover, int32_t size) { return int32_t(maxOf(cover.end - size, 0.0)); }
int32_t endInside(const Cover& cover, int32_t size) { return int32_t(minOf<double>(cover.end, size)); }

// A job without its memory.
ResizeSuperJob layOut(ImageSize srcSize, const ResizeContext& context) {
  const Cover columns = columnsOf(context), rows = rowsOf(context);
  ResizeSuperJob job{};
  job.leftCount = countBefore(columns);
  job.rightCount = countAfter(columns, srcSize.width);
  job.topCount = countBefore(rows);
  job.bottomCount = countAfter(rows, srcSize.height);
  // Up to leftCount columns more than are covered. They carry no weight, but shift where 32f rows are added in double.
  job.srcCount = minOf(endInside(columns, srcSize.width) - int32_t(columns.first), srcSize.width);
  job.srcRows = endInside(rows, srcSize.height) - firstInside(rows);
  job.dstWidth = context.dstWidth;
  job.dstHeight = context.dstHeight;
  job.xStartCover = columns.startCover;
  job.yStartCover = rows.startCover;
  job.xInvFactor = context.xInvFactor;
  job.yInvFactor = context.yInvFactor;
  job.pixelArea = context.pixelArea;
  return job;
}

struct KernelPair {
  ResizeSuperKernel *general, *integer;
};

struct TypeKernels {
  int32_t mostRows;  // that the integer kernels can add up in 32 bits
  KernelPair c1, c3, c4;
};

#define KERNEL_PAIR(type, layout) \
  {IN_BUILD(ResizeSuperGeneral_##type##_##layout), IN_BUILD(ResizeSuperInteger_##type##_##layout)},

// By ResizeDataType.
constexpr TypeKernels kKernels[] = {
    {UINT32_MAX / UINT8_MAX, FOR_EACH_SUPER_LAYOUT(KERNEL_PAIR, 8u)},
    {UINT32_MAX / UINT16_MAX, FOR_EACH_SUPER_LAYOUT(KERNEL_PAIR, 16u)},
    {INT32_MAX, FOR_EACH_SUPER_LAYOUT(KERNEL_PAIR, 32f)},
    {INT32_MIN / INT16_MIN, FOR_EACH_SUPER_LAYOUT(KERNEL_PAIR, 16s)},
};

bool isWhole(double ratio, double startCover) {
  return ratio - __builtin_floor(ratio) <= kSuperTolerance && startCover == 0;
}

ResizeSuperKernel* kernelFor(const ResizeSuperJob& job, const TypeKernels& kernels, int32_t channels) {
  const KernelPair& pair = channels == 1 ? kernels.c1 : channels == 4 ? kernels.c4 : kernels.c3;
  const bool whole = isWhole(job.xInvFactor, job.xStartCover) && isWhole(job.yInvFactor, job.yStartCover);
  return whole && truncateToInt(job.yInvFactor) <= kernels.mostRows ? pair.integer : pair.general;
}

}  // namespace

int64_t IN_BUILD(ResizeSuperBufferNeed)(ImageSize srcSize, const ResizeContext& context, int32_t stride) {
  if (!countable(columnsOf(context)) || !countable(rowsOf(context))) return INT64_MAX;
  const ResizeSuperJob job = layOut(srcSize, context);
  return kBufferAlignment - 1 + (int64_t(job.leftCount) + job.srcCount + job.rightCount) * stride * sizeof(float);
}

void IN_BUILD(ResizeSuper)(const void* src, ImageSize srcSize, int32_t srcStep, void* dst, int32_t dstStep,
                           const ResizeContext& context, void* buffer, int32_t stride, int32_t channels,
                           int32_t dataType, int32_t planar) {
  if (dataType < Resize_8u || dataType > Resize_16s) return;
  const Planes planes(src, dst, stride, channels, dataType, planar);

  ResizeSuperJob job = layOut(srcSize, context);
  job.srcStep = srcStep;
  job.dstStep = dstStep;
  job.pixelStride = planes.stride;
  job.buffer = alignUp(buffer, kBufferAlignment);
  const int32_t firstColumn = firstInside(columnsOf(context)), firstRow = firstInside(rowsOf(context));
  ResizeSuperKernel* const kernel = kernelFor(job, kKernels[dataType], planes.channels);
  for (int32_t i = 0; i < planes.count; ++i) {
    job.src = planes.srcPixel(i, srcStep, firstColumn, firstRow);
    job.dst = planes.dstPixel(i, dstStep, context.dstX, context.dstY);
    kernel(job);
  }
}

}  // namespace vantrel
