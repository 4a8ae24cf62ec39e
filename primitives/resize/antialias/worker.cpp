// The worker of the filter path: sizes the filter, lays out the work buffer, has the taps built and calls a kernel.
#include "primitives/resize/antialias/antialias.h"
#include "primitives/resize/antialias/kernels.h"
#include "primitives/resize/arithmetic.h"
#include "primitives/resize/workers.h"

namespace vantrel {
namespace {

// Turns a call into a plan of two axes and a buffer layout, then into a job with built tap tables,
// and runs one kernel per plane. Both the size query and the worker get the layout from planOf, so
// a buffer is big enough only if both are given the same sizes, factors, mode, stride and data
// type. The tables and row areas are set up once and serve the planes in turn.
constexpr int32_t kAreaAlignment = 16;

// Shrinking widens the filter by the factor and lowers its weights to match; enlarging leaves it
// at its own width. Lanczos-3 with an invFactor of 2 gets support 6, 13 taps and scale 0.5; with
// 0.5 it keeps support 3, 7 taps and scale 1.
AntialiasAxis axisOf(int32_t mode, double invFactor, double offset, int32_t dstFirst, int32_t dstCount,
                     int32_t srcCount, int32_t stride) {
  // Keeps the tap count an int32_t. The taps of one such position alone need more memory than is ever granted.
  constexpr double kHopelessSupport = 1 << 28;
  const double widening = maxOf(invFactor, 1.0);
  const double support = minOf(filterRadius(mode) * widening, kHopelessSupport);
  const int32_t taps = 2 * int32_t(__builtin_ceil(support)) + 1;
  return {invFactor, offset, dstFirst, dstCount, srcCount, stride, taps, support, 1 / widening};
}

// The two filters of a call and, as byte offsets, the areas of its work buffer.
struct Plan {
  AntialiasAxis x, y;
  int32_t ringRows;
  // Offsets count from the aligned start, not from the caller's pointer. `firstRow` equals `ring`
  // when the ring holds the whole image.
  int64_t xTapIndex, yTapIndex, xTapWeights, yTapWeights, accumRow, ring, firstRow, end;
};

Plan planOf(ImageSize srcSize, const ResizeContext& context, int32_t stride, int32_t dataType) {
  Plan plan{};
  plan.x =
      axisOf(context.mode, context.xInvFactor, context.xOffset, context.dstX, context.dstWidth, srcSize.width, stride);
  plan.y =
      axisOf(context.mode, context.yInvFactor, context.yOffset, context.dstY, context.dstHeight, srcSize.height, 1);
  plan.ringRows = minOf(plan.y.taps, srcSize.height);

  // A count beyond int32_t is refused whatever it is, and limiting it keeps the sum from overflowing.
  const auto take = [&](int64_t count, int64_t itemSize, int64_t alignment = kAreaAlignment) {
    // Only the start of an area is rounded up: after an end of 20, the next one begins at 32.
    const int64_t offset = roundUp(plan.end, alignment);
    plan.end = offset + minOf<int64_t>(count, INT32_MAX) * itemSize;
    return offset;
  };
  const int64_t realSize = dataType == Resize_64f ? sizeof(double) : sizeof(float);
  // Widened before multiplying, since taps times positions can exceed an int32_t.
  const int64_t xSlots = int64_t(plan.x.taps) * context.dstWidth, ySlots = int64_t(plan.y.taps) * context.dstHeight;
  const int64_t rowLength = int64_t(context.dstWidth) * stride;
  plan.xTapIndex = take(xSlots, sizeof(int32_t));
  plan.yTapIndex = take(ySlots, sizeof(int32_t));
  plan.xTapWeights = take(xSlots, realSize);
  plan.yTapWeights = take(ySlots, realSize);
  plan.accumRow = take(rowLength, realSize);
  // Together these never take more room than one filtered row for each row of the image.
  plan.ring = take(rowLength * plan.ringRows, realSize);
  // Filtered row `ringRows` overwrites row 0 in the ring, so a taller image needs a lasting copy
  // of row 0. With 7 taps and 100 rows, row 7 takes its place. The copy is aligned to one value
  // only, so no padding separates it from the ring.
  plan.firstRow = plan.ringRows < srcSize.height ? take(rowLength, realSize, realSize) : plan.ring;
  return plan;
}

// The kernels must stay in the order C1, C3, C4, in which the layout macro lists them for the
// initializers below.
template <class Real>
struct TypeKernels {
  AntialiasTapSwitch<Real>* buildTaps;
  AntialiasKernel<Real>* c1;
  AntialiasKernel<Real>* c3;
  AntialiasKernel<Real>* c4;
};

#define KERNEL(type, layout) IN_BUILD(ResizeAntialias_##type##_##layout),

// By ResizeDataType. SSE4.1 takes its 32f C4 kernel from SSSE3.
constexpr TypeKernels<float> kFloatKernels[] = {
    {IN_BUILD(ResizeAntialiasTaps), FOR_EACH_ANTIALIAS_LAYOUT(KERNEL, 8u)},
    {IN_BUILD(ResizeAntialiasTaps), FOR_EACH_ANTIALIAS_LAYOUT(KERNEL, 16u)},
    {IN_BUILD(ResizeAntialiasTaps), IN_BUILD(ResizeAntialias_32f_C1), IN_BUILD(ResizeAntialias_32f_C3),
     kRules == Rules::Sse41 ? ResizeAntialias_32f_C4_Ssse3 : IN_BUILD(ResizeAntialias_32f_C4)},
    {IN_BUILD(ResizeAntialiasTaps), FOR_EACH_ANTIALIAS_LAYOUT(KERNEL, 16s)},
};
constexpr TypeKernels<double> kDoubleKernels = {IN_BUILD(ResizeAntialiasTaps_64f),
                                                FOR_EACH_ANTIALIAS_LAYOUT(KERNEL, 64f)};

// A job with its tables built and its accumulator row cleared, but without images.
template <class Real>
AntialiasJob<Real> prepare(const Plan& plan, int32_t mode, AntialiasTapSwitch<Real>* buildTaps, void* buffer) {
  // Moves up by at most 15 bytes, which the buffer need includes. Area offsets that are multiples
  // of 16 then give aligned addresses.
  uint8_t* const start = alignUp(static_cast<uint8_t*>(buffer), kAreaAlignment);
  AntialiasJob<Real> job{};
  job.dstWidth = plan.x.dstCount;
  job.dstHeight = plan.y.dstCount;
  job.stride = plan.x.stride;
  job.x.index = reinterpret_cast<int32_t*>(start + plan.xTapIndex);
  job.y.index = reinterpret_cast<int32_t*>(start + plan.yTapIndex);
  job.x.weights = reinterpret_cast<Real*>(start + plan.xTapWeights);
  job.y.weights = reinterpret_cast<Real*>(start + plan.yTapWeights);
  // Divides without remainder, because the offset is a multiple of 16.
  job.xWeightsPlace = plan.xTapWeights / sizeof(Real);
  job.accumRow = reinterpret_cast<Real*>(start + plan.accumRow);
  job.firstRow = reinterpret_cast<Real*>(start + plan.firstRow);
  job.ring = reinterpret_cast<Real*>(start + plan.ring);
  job.ringRows = plan.ringRows;
  // The index and weight pointers must be set by now; the builder fills in the tap and band counts
  // itself.
  buildTaps(mode, plan.x, job.x);
  buildTaps(mode, plan.y, job.y);
  // Runs up to the ring, which follows directly in the plan, so the padding between them is
  // cleared too. Once is enough for several planes, since each flush leaves zeros behind.
  memset(job.accumRow, 0, plan.ring - plan.accumRow);
  return job;
}

template <class Real>
void filterPlanes(const TypeKernels<Real>& kernels, const Planes& planes, int32_t srcStep, int32_t dstStep,
                  const Plan& plan, int32_t mode, void* buffer) {
  AntialiasJob<Real> job = prepare(plan, mode, kernels.buildTaps, buffer);
  job.srcStep = srcStep;
  job.dstStep = dstStep;
  AntialiasKernel<Real>* const kernel = planes.channels == 1   ? kernels.c1
                                        : planes.channels == 3 ? kernels.c3
                                                               : kernels.c4;
  for (int32_t i = 0; i < planes.count; ++i) {
    // The source stays at its origin because tap indices count from the image's edge. The
    // destination moves to the rectangle's corner, as its offset is already part of the mapped
    // positions in the tables.
    job.src = planes.srcPixel(i, srcStep, 0, 0);
    job.dst = planes.dstPixel(i, dstStep, plan.x.dstFirst, plan.y.dstFirst);
    kernel(job);
  }
}

}  // namespace

int64_t IN_BUILD(ResizeAntialiasBufferNeed)(ImageSize srcSize, const ResizeContext& context, int32_t stride,
                                            int32_t dataType) {
  return kAreaAlignment - 1 + planOf(srcSize, context, stride, dataType).end;
}

Status IN_BUILD(ResizeAntialiasWorker)(const void* src, int32_t srcWidth, int32_t srcHeight, int32_t srcStep, void* dst,
                                       int32_t dstStep, int32_t dstX, int32_t dstY, int32_t dstWidth, int32_t dstHeight,
                                       double xInvFactor, double yInvFactor, double xOffset, double yOffset,
                                       int32_t mode, void* buffer, int32_t stride, int32_t channels, int32_t dataType,
                                       int32_t planar) {
  if (!buffer) return StatusNullPointer;
  if (dstWidth < 1 || dstHeight < 1 || stride < 1) return StatusBadSize;
  // Must come before the tables are built: the tap switch does nothing for a mode without a filter
  // and would leave them unfilled.
  if (filterRadius(mode) == 0) return StatusBadInterpolation;

  const ResizeContext context =
      contextOf({dstX, dstY, dstWidth, dstHeight}, xInvFactor, yInvFactor, xOffset, yOffset, mode);
  const Planes planes(src, dst, stride, channels, dataType, planar);
  const Plan plan = planOf({srcWidth, srcHeight}, context, planes.stride, dataType);
  if (dataType == Resize_64f) {
    filterPlanes(kDoubleKernels, planes, srcStep, dstStep, plan, mode, buffer);
  } else if (dataType >= Resize_8u && dataType <= Resize_16s) {
    // The type is the table's index, so the range test must match its four entries.
    filterPlanes(kFloatKernels[dataType], planes, srcStep, dstStep, plan, mode, buffer);
  }
  return StatusOk;
}

}  // namespace vantrel
