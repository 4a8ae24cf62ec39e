// The Canny edge detector. Row kernels do whole groups of pixels. The columns left over and the last two rows are done
// here, by rules that differ in the last bit; which pixel gets which rule is part of the result.
#include "primitives/core/numbers.h"
#include "primitives/core/vectors.h"
#include "primitives/edges/canny_peaks.h"
#include "primitives/edges/edges.h"

namespace vantrel {
namespace {

// The kernels for one width of the stack's coordinates.
template <class Coordinate>
struct Kernels {
  CannyNonMaxRow<int16_t, int32_t, Coordinate>* inRing;
  CannyNonMaxRowWrapped<int16_t, int32_t, Coordinate>* aboveWraps;
  CannyNonMaxRowWrapped<int16_t, int32_t, Coordinate>* belowWraps;
  CannyHysteresis<Coordinate>* hysteresis;
};
constexpr Kernels<uint16_t> kKernels16 = {IN_BUILD(CannyNonMaxRow16A), IN_BUILD(CannyNonMaxRow16B),
                                          IN_BUILD(CannyNonMaxRow16C), CannyHysteresis16_Sse2};
constexpr Kernels<uint32_t> kKernels32 = {IN_BUILD(CannyNonMaxRow32A), IN_BUILD(CannyNonMaxRow32B),
                                          IN_BUILD(CannyNonMaxRow32C), CannyHysteresis32_Sse2};

// A threshold of 0 or more as the kernels take it. An integer is above it exactly if it is above its whole part.
struct alignas(16) Threshold {
  explicit Threshold(float threshold) {
    for (int32_t& lane : lanes) lane = threshold < float(INT32_MAX) ? int32_t(threshold) : INT32_MAX;
  }
  int32_t lanes[4];
};

struct Job {
  const int16_t* dx;
  int32_t dxStep;
  const int16_t* dy;
  int32_t dyStep;
  uint8_t* dst;
  int32_t dstStep, width, height;
  Threshold low, high;
};

// One run. Its work buffer holds the candidate map, a ring of four rows of magnitudes, and the stack of edges. Map and
// ring have a border of zeros, which stands for the pixels outside the image.
template <class Coordinate>
class Detector {
 public:
  Detector(const Job& job, const Kernels<Coordinate>& kernels, uint8_t* buffer)
      : job(job),
        kernels(kernels),
        stride(job.width + 2),
        mapBytes(stride * (job.height + 2)),
        map(alignUp(buffer, 32)),
        ring(reinterpret_cast<int32_t*>(alignUp(map + mapBytes, 32)) + 3),  // which aligns its first pixel
        stack(reinterpret_cast<Coordinate*>(ring + kRingRows * stride)) {}

  void run() {
    IN_BUILD(FillImage_8u_C1)(0, job.dst, job.dstStep, job.width, job.height);
    IN_BUILD(ZeroVector_8u)(map, mapBytes);
    IN_BUILD(ZeroVector_16s)(ring, 2 * kRingRows * stride);
    measureRow(0);
    for (int32_t y = 0; y < job.height; ++y) {
      measureRow(y + 1);
      suppressRow(y);
    }
    kernels.hysteresis(map, stack, count, job.width, job.dst, job.dstStep);
  }

 private:
  static constexpr int32_t kRingRows = 4;

  // Pixel 0 of row y, for y from -1 on.
  int32_t* magnitudes(int32_t y) const { return ring + (y + 1) % kRingRows * stride + 1; }

  void measureRow(int32_t y) {
    int32_t* row = magnitudes(y);
    if (y == job.height) {
      IN_BUILD(ZeroVector_16s)(row, 2 * job.width);
      return;
    }
    const int16_t *dx = rowAt(job.dx, job.dxStep, y), *dy = rowAt(job.dy, job.dyStep, y);
    if (job.width >= 8) IN_BUILD(CannyMagnitudeRow_16s)(dx, dy, row, job.low.lanes, job.width - 8);
    for (int32_t x = job.width / 8 * 8; x < job.width; ++x) {
      const int32_t sum = __builtin_abs(dx[x]) + __builtin_abs(dy[x]);
      row[x] = sum > job.low.lanes[0] ? sum : 0;
    }
  }

  using Row = SuppressedRow<int16_t, int32_t, Coordinate>;

  void suppressRow(int32_t y) {
    const Row row = {.dx = rowAt(job.dx, job.dxStep, y),
                     .dy = rowAt(job.dy, job.dyStep, y),
                     .above = magnitudes(y - 1),
                     .centre = magnitudes(y),
                     .below = magnitudes(y + 1),
                     .map = rowAt(map, stride, y + 1) + 1,
                     .stack = stack,
                     .count = &count,
                     .high = job.high.lanes[0],
                     .dst = rowAt(job.dst, job.dstStep, y),
                     .y = y};
    const int32_t groupsEnd = y < job.height - 2 ? job.width / 4 * 4 : 0;
    if (groupsEnd > 0) suppressGroups(row);
    for (int32_t x = groupsEnd; x < job.width; ++x) row.template suppressPixel<double>(x);
  }

  // The kernel depends on where the ring wraps.
  void suppressGroups(const Row& row) {
    const auto call = [&](auto* kernel, auto... wrapped) {
      kernel(row.dx, row.dy, row.centre, wrapped..., row.map, stack, &count, job.high.lanes, row.dst, job.width - 4,
             row.y);
    };
    if (row.above > row.centre) {
      call(kernels.aboveWraps, row.above);
    } else if (row.below < row.centre) {
      call(kernels.belowWraps, row.below);
    } else {
      call(kernels.inRing);
    }
  }

  const Job& job;
  const Kernels<Coordinate>& kernels;
  int32_t stride, mapBytes;
  uint8_t* map;
  int32_t* ring;
  Coordinate* stack;
  int32_t count = 0;
};

}  // namespace

Status IN_BUILD(CannyEdges)(const int16_t* dx, int32_t dxStep, const int16_t* dy, int32_t dyStep, uint8_t* dst,
                            int32_t dstStep, int32_t width, int32_t height, float low, float high, uint8_t* buffer) {
  if (!dx || !dy || !dst || !buffer) return StatusNullPointer;
  if (width < 1 || height < 1) return StatusBadSize;
  if (minOf(dxStep, dyStep) < 2 * int64_t(width) || dstStep < width) return StatusBadStep;
  if (dxStep % 2 || dyStep % 2) return StatusBadStepMultiple;
  if (!(low >= 0 && low <= high)) return StatusBadArgument;
  // If the buffer's size fits int32_t, so does every size and count from here on.
  int32_t bufferSize;
  if (const Status status = GetCannyBufferSize_Sse2(width, height, &bufferSize)) return status;

  const Job job = {dx, dxStep, dy, dyStep, dst, dstStep, width, height, Threshold(low), Threshold(high)};
  if (needsWideCoordinates(width, height)) {
    Detector(job, kKernels32, buffer).run();
  } else {
    Detector(job, kKernels16, buffer).run();
  }
  return StatusOk;
}

}  // namespace vantrel
