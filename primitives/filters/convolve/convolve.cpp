// Convolution. The vector paths need small weights, work memory and some width; the scalar path needs nothing.
#include "primitives/filters/convolve/convolve.h"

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

void convolveVector(Images images, Mask mask, Division divide, const ConvolveWeightBlock* blocks, int32_t* sums) {
  constexpr auto accumulate = IN_BUILD(ConvolveRowAccumulate_8u_AC4);
  constexpr auto scale = IN_BUILD(ConvolveRowScale_8u_AC4);
  for (ptrdiff_t y = 0; y < images.height; ++y) {
    for (int32_t maskY = 0; maskY < mask.height; ++maskY) {
      const uint8_t* srcRow = rowAt(images.corner, images.srcStep, y + maskY);
      accumulate(srcRow, sums, images.width, blocks + maskY * mask.blocksPerRow(), int32_t(mask.width), maskY);
    }
    scale(sums, 4 * ptrdiff_t(images.width), rowAt(images.dst, images.dstStep, y), divide.scale, divide.shift);
  }
}

// The commonest kernels are 3 x 3 and their own mirror image both ways, and their sums fit 16 bits even when rounded.
bool isSmallAndSymmetric(Mask mask, Division divide) {
  if (mask.width != 3 || mask.height != 3 || divide.shift > 8) return false;
  int64_t magnitude = 0;
  for (int i = 0; i < 9; ++i) {
    const int x = i % 3, y = i / 3;
    if (mask.at(x, y) != mask.at(x % 2, y % 2)) return false;
    magnitude += __builtin_llabs(mask.at(x, y));
  }
  return magnitude <= 127;
}

// sums x scale in floats, rounded by the thread's mode. A word keeps its sign in the upper half of a 32-bit lane.
SixteenWords scaled(SixteenWords sums, float scale) {
  const auto four = [=](__m128i inUpperHalves) {
    return _mm_cvtps_epi32(_mm_cvtepi32_ps(inUpperHalves) * (scale / 65536));
  };
  const auto eight = [=](__m128i words) {
    const __m128i zero = _mm_setzero_si128();
    return _mm_packs_epi32(four(_mm_unpacklo_epi16(zero, words)), four(_mm_unpackhi_epi16(zero, words)));
  };
  return {eight(sums.low.lanes), eight(sums.high.lanes)};
}

// Each column of three pixels is weighed twice, as the side of a window and as its middle: four products in all. The
// two rows of words take 16 x (width + 2) bytes.
template <class Divide>
void convolveSymmetricBy(Images images, Mask mask, void* workBuffer, Divide divide) {
  const ptrdiff_t count = 4 * ptrdiff_t(images.width), step = images.srcStep;
  int16_t *const sides = static_cast<int16_t*>(workBuffer), *const middles = sides + count + 8;
  const SixteenWords corner = mask.at(0, 0), above = mask.at(1, 0), beside = mask.at(0, 1), centre = mask.at(1, 1);
  for (ptrdiff_t y = 0; y < images.height; ++y) {
    coverWithGroups<16>(count + 8, [=, top = rowAt(images.corner, step, y)](ptrdiff_t i) {
      const SixteenElements at = {i};
      const SixteenWords outer = at.read(top) + at.read(top + 2 * step), inner = at.read(top + step);
      at.write(C1(), sides, corner * outer + beside * inner);
      at.write(C1(), middles, above * outer + centre * inner);
    });
    coverWithGroups<16>(count, [=, dstRow = rowAt(images.dst, images.dstStep, y)](ptrdiff_t i) {
      const SixteenElements at = {i};
      at.write(AC4(), dstRow, divide(at.read(sides) + at.read(middles + 4) + at.read(sides + 8)));
    });
  }
}

void convolveSymmetric(Images images, Mask mask, Division divide, void* workBuffer) {
  if (divide.shift == 0) {
    convolveSymmetricBy(images, mask, workBuffer, [=](SixteenWords sums) { return scaled(sums, divide.scale); });
  } else {
    convolveSymmetricBy(images, mask, workBuffer,
                        [=](SixteenWords sums) { return shiftToNearestEven(sums, divide.shift); });
  }
}

}  // namespace

int32_t IN_BUILD(ConvolveWorker)(const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, int32_t width,
                                 int32_t height, const int32_t* kernel, int32_t kernelW, int32_t kernelH,
                                 int32_t anchorX, int32_t anchorY, int32_t divisor, void* workBuffer) {
  const Mask mask = {kernel, kernelW, kernelH};
  const uint8_t* corner = rowAt(src, srcStep, anchorY - (mask.height - 1)) + 4 * (anchorX - (mask.width - 1));
  const Images images = {corner, srcStep, dst, dstStep, width, height};
  const Division divide(divisor);
  const bool vectors = kernelW >= 3 && width >= 4 && workBuffer;
  auto* blocks = static_cast<ConvolveWeightBlock*>(workBuffer);
  if (vectors && isSmallAndSymmetric(mask, divide)) {
    convolveSymmetric(images, mask, divide, workBuffer);
  } else if (vectors && packWeights(mask, blocks)) {
    convolveVector(images, mask, divide, blocks, reinterpret_cast<int32_t*>(blocks + mask.width * mask.height));
  } else {
    convolveScalar(images, mask, divide);
  }
  return 0;
}

Status IN_BUILD(FilterConvolveWith)(WorkMemory& work, const uint8_t* src, int32_t srcStep, uint8_t* dst,
                                    int32_t dstStep, int32_t width, int32_t height, const int32_t* kernel,
                                    int32_t kernelW, int32_t kernelH, int32_t anchorX, int32_t anchorY,
                                    int32_t divisor) {
  if (!src || !dst || !kernel) return StatusNullPointer;
  if (width < 1 || height < 1 || kernelW < 1 || kernelH < 1) return StatusBadSize;
  if (divisor == 0) return StatusDivisorZero;
  if (srcStep < 4 * (int64_t(width) + kernelW - 1) || dstStep < 4 * int64_t(width)) return StatusBadStep;

  void* buffer = work.take<int32_t>(4 * (int64_t(kernelW) * kernelH + width));
  constexpr auto worker = IN_BUILD(ConvolveWorker);
  worker(src, srcStep, dst, dstStep, width, height, kernel, kernelW, kernelH, anchorX, anchorY, divisor, buffer);
  return StatusOk;
}

Status IN_BUILD(FilterConvolve)(const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, int32_t width,
                                int32_t height, const int32_t* kernel, int32_t kernelW, int32_t kernelH,
                                int32_t anchorX, int32_t anchorY, int32_t divisor) {
  WorkMemory work;
  constexpr auto twin = IN_BUILD(FilterConvolveWith);
  return twin(work, src, srcStep, dst, dstStep, width, height, kernel, kernelW, kernelH, anchorX, anchorY, divisor);
}

}  // namespace vantrel
