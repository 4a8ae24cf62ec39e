// Colour to gray. A row has two rules, and both are part of the result: whole groups of pixels truncate each product
// before they round the sum, the pixels left over round the exact sum.
#include "primitives/core/numbers.h"
#include "primitives/core/simd.h"
#include "primitives/point/point.h"

namespace vantrel {
namespace {

// The group rule for four pixels: (sum of (byte x weight >> 8) + 8) >> 4, in saturating 16-bit arithmetic.
class GroupRule {
 public:
  explicit GroupRule(const uint16_t* weights)
      : evenWeights(fourPixels(weights[0] | uint32_t(weights[2]) << 16)), oddWeights(fourPixels(weights[1])) {}

  // One signed 32-bit lane per pixel.
  __m128i operator()(__m128i pixels) const {
    const __m128i even = _mm_mulhi_epu16(_mm_slli_epi16(pixels, 8), evenWeights);
    const __m128i odd = _mm_mulhi_epu16(pixels & fourPixels(0xFF00), oddWeights) | fourPixels(8 << 16);
    const __m128i halves = _mm_adds_epu16(even, odd);
    return _mm_srai_epi32(_mm_adds_epu16(halves, _mm_slli_epi32(halves, 16)), 16 + 4);
  }

 private:
  __m128i evenWeights, oddWeights;
};

uint8_t tailRule(const uint8_t* pixel, const uint16_t* weights) {
  return uint8_t((pixel[0] * weights[0] + pixel[1] * weights[1] + pixel[2] * weights[2] + 2048) >> 12);
}

// Three-byte pixels form groups of four.
void grayRowC3(const uint8_t* src, uint8_t* dst, int32_t width, const uint16_t* weights) {
  const GroupRule groupRule(weights);
  ptrdiff_t x = 0;
  for (; x + 4 <= width; x += 4) {
    uint8_t pixels[16] = {};
    for (int i = 0; i < 4; ++i) memcpy(pixels + 4 * i, src + 3 * (x + i), 3);
    const __m128i grays = groupRule(load16(pixels));
    store4(dst + x, narrowToBytes(grays, grays));
  }
  for (; x < width; ++x) dst[x] = tailRule(src + 3 * x, weights);
}

}  // namespace

void IN_BUILD(ColorToGrayRow_8u_AC4)(const uint8_t* src, uint8_t* dst, int32_t width, const uint16_t* weights) {
  const GroupRule groupRule(weights);
  ptrdiff_t x = 0;
  for (; x + 8 <= width; x += 8) {
    store8(dst + x, narrowToBytes(groupRule(load16(src + 4 * x)), groupRule(load16(src + 4 * x + 16))));
  }
  for (; x < width; ++x) dst[x] = tailRule(src + 4 * x, weights);
}

void IN_BUILD(ColorToGrayRow)(const uint8_t* src, uint8_t* dst, int32_t width, int32_t pixelBytes,
                              const uint16_t* weights) {
  const auto kernel = pixelBytes == 4 ? IN_BUILD(ColorToGrayRow_8u_AC4) : grayRowC3;
  kernel(src, dst, width, weights);
}

void IN_BUILD(ColorToGrayRows)(const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, int32_t width,
                               int32_t height, const float* weights, int32_t pixelBytes) {
  uint16_t fixed[3] = {kGrayWeights[0], kGrayWeights[1], kGrayWeights[2]};
  if (weights) {
    for (int i = 0; i < 3; ++i) fixed[i] = uint16_t(truncateToInt(weights[i] * 4096.0 + 0.5));
  }
  for (int32_t y = 0; y < height; ++y) {
    IN_BUILD(ColorToGrayRow)(rowAt(src, srcStep, y), rowAt(dst, dstStep, y), width, pixelBytes, fixed);
  }
}

Status IN_BUILD(ColorToGray)(const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, int32_t width,
                             int32_t height) {
  if (!src || !dst) return StatusNullPointer;
  if (width < 1 || height < 1) return StatusBadSize;
  IN_BUILD(ColorToGrayRows)(src, srcStep, dst, dstStep, width, height, nullptr, 4);
  return StatusOk;
}

}  // namespace vantrel
