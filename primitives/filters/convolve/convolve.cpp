// Convolution. The vector path needs 16-bit weights, work memory and some width; the scalar path needs nothing.
#include "primitives/filters/convolve/convolve.h"

#include "primitives/core/memory.h"
#include "primitives/filters/filters.h"
#include "primitives/filters/taps.h"

namespace vantrel {
namespace {

// The kernel as it lies over a window, that is mirrored in both directions.
struct Mask {
  const int32_t* kernel;
  ptrdiff_t width, height;

  int32_t at(ptrdiff_t x, ptrdiff_t y) const { return kernel[(height - y) * width - 1 - x]; }
  ptrdiff_t blocksPerRow() const { return (width + 1) / 2; }
};

// A positive power of two is a shift; any other divisor is a factor.
struct Division {
  explicit Division(int32_t divisor) {
    if (divisor > 0 && (divisor & (divisor - 1)) == 0) {
      shift = __builtin_ctz(divisor);
    } else {
      scale = 1 / float(divisor);
    }
  }

  // Rounds half to even whatever the thread's mode.
  uint8_t operator()(int32_t sum) const {
    const double quotient = shift ? double(sum) / (1 << shift) : float(sum) * scale;
    const double limited = limitTo<uint8_t>(quotient);
    const int32_t halfUp = int32_t(limited + 0.5);
    return uint8_t(halfUp - limited == 0.5 ? halfUp & ~1 : halfUp);
  }

  float scale = 1;
  int32_t shift = 0;
};

// The images of one call. `corner` is the first pixel of the first window.
struct Images {
  const uint8_t* corner;
  int32_t srcStep;
  uint8_t* dst;
  int32_t dstStep, width, height;
};

int32_t windowSum(const uint8_t* first, int32_t srcStep, Mask mask) {
  uint32_t sum = 0;
  for (ptrdiff_t y = 0; y < mask.height; ++y) {
    for (ptrdiff_t x = 0; x < mask.width; ++x) sum += rowAt(first, srcStep, y)[4 * x] * uint32_t(mask.at(x, y));
  }
  return int32_t(sum);
}

void convolveScalar(Images images, Mask mask, Division divide) {
  for (ptrdiff_t y = 0; y < images.height; ++y) {
    const uint8_t* srcRow = rowAt(images.corner, images.srcStep, y);
    uint8_t* dstRow = rowAt(images.dst, images.dstStep, y);
    for (ptrdiff_t i = 0; i < 4 * ptrdiff_t(images.width); ++i) {
      if (i % 4 != 3) dstRow[i] = divide(windowSum(srcRow + i, images.srcStep, mask));
    }
  }
}

// Lays the weights out row by row. False if one of them is too large for the vector path.
bool packWeights(Mask mask, ConvolveWeightBlock* blocks) {
  for (ptrdiff_t y = 0; y < mask.height; ++y) {
    for (ptrdiff_t x = 0; x < 2 * mask.blocksPerRow(); ++x) {
      const int32_t weight = x < mask.width ? mask.at(x, y) : 0;
      if (weight < -32767 || weight > 32766) return false;
      int16_t* words = blocks[y * mask.blocksPerRow() + x / 2].words;
      for (int i = x % 2; i < 8; i += 2) words[i] = int16_t(weight);
    }
  }
  return true;
}

// The sums of one row of windows, kernel row by kernel row.
void sumAnyWindows(const uint8_t* top, Images images, Mask mask, const ConvolveWeightBlock* blocks, int32_t* sums) {
  constexpr auto accumulate = IN_BUILD(ConvolveRowAccumulate_8u_AC4);
  for (int32_t y = 0; y < mask.height; ++y) {
    const uint8_t* srcRow = rowAt(top, images.srcStep, y);
    accumulate(srcRow, sums, images.width, blocks + y * mask.blocksPerRow(), int32_t(mask.width), y);
  }
}

// The commonest kernels are 3 x 3 with sums that fit 16 bits. They take one pass, and half the multiplications.
bool isSmall(Mask mask) {
  if (mask.width != 3 || mask.height != 3) return false;
  int32_t magnitude = 0;
  for (int i = 0; i < 9; ++i) magnitude += __builtin_abs(mask.kernel[i]);
  return 255 * magnitude <= INT16_MAX;
}

void sumSmallWindows(const uint8_t* top, Images images, Mask mask, int32_t* sums) {
  int16_t weights[3][3];
  for (int i = 0; i < 9; ++i) weights[i / 3][i % 3] = int16_t(mask.at(i % 3, i / 3));
  alongRow<uint8_t>(4 * ptrdiff_t(images.width), [=](auto at) {
    const auto across = [&](int y) {
      const uint8_t* row = rowAt(top, images.srcStep, y);
      return weights[y][0] * at.read(row) + weights[y][1] * at.read(row + 4) + weights[y][2] * at.read(row + 8);
    };
    at.write(C1(), sums, across(0) + across(1) + across(2));
  });
}

void convolveVector(Images images, Mask mask, Division divide, const ConvolveWeightBlock* blocks, int32_t* sums) {
  constexpr auto scale = IN_BUILD(ConvolveRowScale_8u_AC4);
  const bool small = isSmall(mask);
  for (ptrdiff_t y = 0; y < images.height; ++y) {
    const uint8_t* top = rowAt(images.corner, images.srcStep, y);
    if (small) {
      sumSmallWindows(top, images, mask, sums);
    } else {
      sumAnyWindows(top, images, mask, blocks, sums);
    }
    scale(sums, 4 * ptrdiff_t(images.width), rowAt(images.dst, images.dstStep, y), divide.scale, divide.shift);
  }
}

}  // namespace

int32_t IN_BUILD(ConvolveWorker)(const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, int32_t width,
                                 int32_t height, const int32_t* kernel, int32_t kernelW, int32_t kernelH,
                                 int32_t anchorX, int32_t anchorY, int32_t divisor, void* workBuffer) {
  const Mask mask = {kernel, kernelW, kernelH};
  const uint8_t* corner = rowAt(src, srcStep, anchorY - (mask.height - 1)) + 4 * (anchorX - (mask.width - 1));
  const Images images = {corner, srcStep, dst, dstStep, width, height};
  auto* blocks = static_cast<ConvolveWeightBlock*>(workBuffer);
  if (kernelW >= 3 && width >= 4 && blocks && packWeights(mask, blocks)) {
    auto* sums = reinterpret_cast<int32_t*>(blocks + mask.width * mask.height);
    convolveVector(images, mask, Division(divisor), blocks, sums);
  } else {
    convolveScalar(images, mask, Division(divisor));
  }
  return 0;
}

Status IN_BUILD(FilterConvolve)(const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, int32_t width,
                                int32_t height, const int32_t* kernel, int32_t kernelW, int32_t kernelH,
                                int32_t anchorX, int32_t anchorY, int32_t divisor) {
  if (!src || !dst || !kernel) return StatusNullPointer;
  if (width < 1 || height < 1 || kernelW < 1 || kernelH < 1) return StatusBadSize;
  if (divisor == 0) return StatusDivisorZero;
  if (srcStep < 4 * (int64_t(width) + kernelW - 1) || dstStep < 4 * int64_t(width)) return StatusBadStep;

  const WorkBuffer<int32_t> work(4 * (int64_t(kernelW) * kernelH + width));
  constexpr auto worker = IN_BUILD(ConvolveWorker);
  worker(src, srcStep, dst, dstStep, width, height, kernel, kernelW, kernelH, anchorX, anchorY, divisor, work.data());
  return StatusOk;
}

}  // namespace vantrel
