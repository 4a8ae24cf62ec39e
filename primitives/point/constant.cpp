// Adding, subtracting and filling in a constant colour.
#include "primitives/core/simd.h"
#include "primitives/point/point.h"

namespace vantrel {
namespace {

// An operation, on saturating bytes and on 16-bit lanes. Beyond kLastScale every result rounds to 0.
struct Add {
  // The largest sum of two bytes is 510. Divided by 2^9 it still rounds to 1; divided by 2^10 it
  // is 0.498 and rounds to 0.
  static constexpr int32_t kLastScale = 9;
  static __m128i bytes(__m128i a, __m128i b) { return _mm_adds_epu8(a, b); }
  // Two widened bytes add up to 510 at most, so this never saturates, and the part above 255
  // survives until the shift brings it down.
  static __m128i words(__m128i a, __m128i b) { return _mm_adds_epu16(a, b); }
};

struct Subtract {
  // A difference is at most 255, so the limit is one lower than for a sum: 255 / 256 rounds to 1,
  // 255 / 512 to 0.
  static constexpr int32_t kLastScale = 8;
  static __m128i bytes(__m128i a, __m128i b) { return _mm_subs_epu8(a, b); }
  // Negative differences stop at 0 here, which the unsigned shifts in shiftRightRow rely on.
  static __m128i words(__m128i a, __m128i b) { return _mm_subs_epu16(a, b); }
};

// A shift by this much takes every value but 0 to 255.
constexpr int32_t kSaturatingShift = 8;

// Reads three bytes and leaves the fourth byte of the pixel 0, so a pattern needs no fourth byte.
__m128i constantPixels(const uint8_t* pattern) { return fourPixels(pattern[0] | pattern[1] << 8 | pattern[2] << 16); }

template <class Op>
void unscaledRow(const uint8_t* pattern, uint8_t* row, ptrdiff_t length) {
  // length counts bytes, four to a pixel. The constant's fourth byte is 0, so adding or
  // subtracting it leaves that byte of the row alone and keepFourth isn't needed.
  mapPixels(row, length / 4,
            [constant = constantPixels(pattern)](__m128i pixels) { return Op::bytes(pixels, constant); });
}

template <class Op>
void shiftRightRow(const uint8_t* src, const uint8_t* pattern, uint8_t* dst, ptrdiff_t length, int32_t shift) {
  // Rounds to nearest, ties to even: adding one less than half lets a tie fall, and isOdd, the
  // lowest bit of the truncated quotient, tips it up when that quotient is odd. With a shift of 1,
  // 3 gives (3 + 0 + 1) >> 1 = 2, and 5 gives (5 + 0 + 0) >> 1 = 2. The shift must be at least 1,
  // or the count in shift - 1 is negative.
  const __m128i constant = widenLow(constantPixels(pattern)), belowHalf = _mm_set1_epi16((1 << (shift - 1)) - 1);
  const auto apply = [=](__m128i words) {
    const __m128i values = Op::words(words, constant), isOdd = _mm_srli_epi16(values, shift) & _mm_set1_epi16(1);
    return _mm_srli_epi16(_mm_add_epi16(_mm_add_epi16(values, belowHalf), isOdd), shift);
  };
  const auto applyToPixels = [=](__m128i old, __m128i pixels) {
    return keepFourth(_mm_packus_epi16(apply(widenLow(pixels)), apply(widenHigh(pixels))), old);
  };
  mapPixels(dst, length / 4, applyToPixels, src);
}

template <class Op>
void shiftLeftRow(const uint8_t* src, const uint8_t* pattern, uint8_t* dst, ptrdiff_t length, int32_t shift) {
  const auto applyToPixels = [=, constant = constantPixels(pattern)](__m128i old, __m128i pixels) {
    __m128i values = Op::bytes(pixels, constant);
    // Doubling with saturation stands in for a shift, which would lose the high bits: 40 shifted
    // by 3 goes 80, 160, 255. The constant is applied before this, so its own clamping is scaled
    // too.
    for (int32_t i = 0; i < shift; ++i) values = _mm_adds_epu8(values, values);
    return keepFourth(values, old);
  };
  mapPixels(dst, length / 4, applyToPixels, src);
}

template <class Op>
Status applyConstant(const uint8_t* value, uint8_t* image, int32_t step, int32_t width, int32_t height, int32_t scale) {
  if (!value || !image) return StatusNullPointer;
  if (width < 1 || height < 1) return StatusBadSize;
  constexpr uint8_t kBlack[3] = {};
  // Filling with black gives the same zeros as the kernels would and also keeps the fourth bytes.
  // Returning here bounds the shift that shiftRightRow gets to kLastScale.
  if (scale > Op::kLastScale) return IN_BUILD(FillColorBytes_8u_AC4)(kBlack, image, step, width, height);

  const ptrdiff_t length = 4 * ptrdiff_t(width);
  for (int32_t y = 0; y < height; ++y) {
    uint8_t* row = rowAt(image, step, y);
    if (scale == 0) {
      unscaledRow<Op>(value, row, length);
    } else if (scale > 0) {
      shiftRightRow<Op>(row, value, row, length, scale);
    } else {
      // The comparison comes before the negation, so the lowest int32_t is never negated, which
      // would overflow. It also caps the doublings at 8, after which even 1 has reached 255.
      shiftLeftRow<Op>(row, value, row, length, scale < -kSaturatingShift ? kSaturatingShift : -scale);
    }
  }
  return StatusOk;
}

}  // namespace

// The primitive of an operation, and its four row kernels.
#define DEFINE_OPERATION(Op)                                                                                           \
  Status IN_BUILD(Op##Constant)(const uint8_t value[3], uint8_t* image, int32_t step, int32_t width, int32_t height,   \
                                int32_t scale) {                                                                       \
    return applyConstant<Op>(value, image, step, width, height, scale);                                                \
  }                                                                                                                    \
  void IN_BUILD(Op##ConstantSat_8u_AC4)(const uint8_t* pattern, uint8_t* row, ptrdiff_t length) {                      \
    unscaledRow<Op>(pattern, row, length);                                                                             \
  }                                                                                                                    \
  void IN_BUILD(Op##ConstantScaled_8u_AC4)(const uint8_t* src, const uint8_t* pattern, uint8_t* dst, ptrdiff_t length, \
                                           int32_t shift) {                                                            \
    shiftRightRow<Op>(src, pattern, dst, length, shift);                                                               \
  }                                                                                                                    \
  void IN_BUILD(Op##ConstantShiftLeft_8u_AC4)(const uint8_t* src, const uint8_t* pattern, uint8_t* dst,                \
                                              ptrdiff_t length, int32_t shift) {                                       \
    shiftLeftRow<Op>(src, pattern, dst, length, shift);                                                                \
  }                                                                                                                    \
  void IN_BUILD(Op##ConstantSaturate_8u_AC4)(const uint8_t* src, const uint8_t* pattern, uint8_t* dst,                 \
                                             ptrdiff_t length) {                                                       \
    shiftLeftRow<Op>(src, pattern, dst, length, kSaturatingShift);                                                     \
  }
// The row kernels made here check nothing. Their lengths are in bytes, and the Scaled one needs a
// shift of at least 1, which applyConstant ensures by sending scale 0 to unscaledRow.
DEFINE_OPERATION(Add)
DEFINE_OPERATION(Subtract)

Status IN_BUILD(FillColorBytes_8u_AC4)(const uint8_t* pattern, uint8_t* image, int32_t step, int32_t width,
                                       int32_t height) {
  if (!image || !pattern) return StatusNullPointer;
  if (width < 1 || height < 1) return StatusBadSize;
  // Only the colour comes from the pattern; the fourth byte is taken from the pixel already in the
  // image.
  const auto fill = [color = constantPixels(pattern)](__m128i pixels) { return keepFourth(color, pixels); };
  for (int32_t y = 0; y < height; ++y) mapPixels(rowAt(image, step, y), width, fill);
  return StatusOk;
}

}  // namespace vantrel
