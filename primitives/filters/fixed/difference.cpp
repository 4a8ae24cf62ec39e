// The scaled difference of two images, of which the Roberts filters are made.
#include "primitives/filters/fixed/fixed.h"
#include "primitives/filters/taps.h"
#include "primitives/point/point.h"

namespace vantrel {
namespace {

// `scale` turns sixteen differences, limited to 0 from below, into results.
template <class Scale>
void differenceRow(const uint8_t* src1, const uint8_t* src2, uint8_t* dst, ptrdiff_t bytes, Scale scale) {
  // The mask is loaded once for the row and captured by value. Its 255s stand at the fourth byte
  // of each pixel, where select keeps the old destination.
  const auto result = [=, kept = load16(kFixedFilterDiffAlphaMask)](__m128i old, __m128i first, __m128i second) {
    // The subtraction saturates at 0: first 50 and second 200 give 150, while 200 and 50 give 0.
    return select(kept, old, scale(_mm_subs_epu8(second, first)));
  };
  mapPixels(dst, bytes / 4, result, src1, src2);
  // Bytes after the last whole pixel: for 10 bytes these are 8 and 9. At most three remain, so
  // none is a fourth byte. The worker below passes multiples of 4 and never gets here.
  for (ptrdiff_t i = bytes / 4 * 4; i < bytes; ++i) {
    // Only the lowest byte of the vector is used. The mask is 0 there, so the zero passed as the
    // old value isn't chosen.
    dst[i] = uint8_t(_mm_cvtsi128_si32(result(_mm_setzero_si128(), fourPixels(src1[i]), fourPixels(src2[i]))));
  }
}

// Applies a formula to sixteen bytes in 16 bits, and limits its results to 255.
template <class Formula>
auto inWords(Formula formula) {
  // The words leave room for products above 255, which toBytes then limits: 200 * 2 = 400 becomes
  // 255.
  return [=](__m128i bytes) { return toBytes(formula(toWords(bytes))); };
}

// The fill exists for SSE2 and SSSE3; the later builds use the SSE2 one.
constexpr auto kFillColorBytes = kRules == Rules::Ssse3 ? FillColorBytes_8u_AC4_Ssse3 : FillColorBytes_8u_AC4_Sse2;

}  // namespace

void IN_BUILD(FixedFilterDiffRow_8u_AC4)(const uint8_t* src1, const uint8_t* src2, uint8_t* dst, ptrdiff_t bytes) {
  differenceRow(src1, src2, dst, bytes, [](__m128i differences) { return differences; });
}

void IN_BUILD(FixedFilterDiffRowShiftRight_8u_AC4)(const uint8_t* src1, const uint8_t* src2, uint8_t* dst,
                                                   ptrdiff_t bytes, int32_t shift) {
  // Ties go to even: with a shift of 1, 5 becomes 2 and 7 becomes 4. With a shift of 8, 128
  // becomes 0 and 129 becomes 1.
  differenceRow(src1, src2, dst, bytes, inWords([=](SixteenWords words) { return shiftToNearestEven(words, shift); }));
}

void IN_BUILD(FixedFilterDiffRowShiftLeft_8u_AC4)(const uint8_t* src1, const uint8_t* src2, uint8_t* dst,
                                                  ptrdiff_t bytes, int32_t shift) {
  // A shift of 7 is the most that signed words can hold: 255 * 128 = 32640, but 255 * 256 = 65280
  // would not fit.
  differenceRow(src1, src2, dst, bytes, inWords([=](SixteenWords words) { return words * (1 << shift); }));
}

void IN_BUILD(FixedFilterDiffRowSaturate_8u_AC4)(const uint8_t* src1, const uint8_t* src2, uint8_t* dst,
                                                 ptrdiff_t bytes) {
  // From a factor of 256 on, even a difference of 1 exceeds 255, so the result is 0 for 0 and 255
  // for the rest. The comparison marks the zeros, and ~ turns that round.
  differenceRow(src1, src2, dst, bytes,
                [](__m128i differences) { return ~_mm_cmpeq_epi8(differences, _mm_setzero_si128()); });
}

Status IN_BUILD(FixedFilterDiffWorker)(const uint8_t* src1, int32_t src1Step, const uint8_t* src2, int32_t src2Step,
                                       uint8_t* dst, int32_t dstStep, int32_t width, int32_t height, int32_t scale) {
  if (!src1 || !src2 || !dst) return StatusNullPointer;
  if (width < 1 || height < 1) return StatusBadSize;
  // From 9 on, even 255 / 512 is below one half and rounds to 0, so the colours are filled with
  // black without reading the sources.
  if (scale > 8) {
    const uint8_t black[3] = {};
    return kFillColorBytes(black, dst, dstStep, width, height);
  }

  // The width is widened before the multiplication, since 4 * width can overflow 32 bits.
  const ptrdiff_t bytes = 4 * ptrdiff_t(width);
  for (int32_t y = 0; y < height; ++y) {
    const uint8_t *row1 = rowAt(src1, src1Step, y), *row2 = rowAt(src2, src2Step, y);
    uint8_t* dstRow = rowAt(dst, dstStep, y);
    if (scale > 0) {
      IN_BUILD(FixedFilterDiffRowShiftRight_8u_AC4)(row1, row2, dstRow, bytes, scale);
    } else if (scale == 0) {
      IN_BUILD(FixedFilterDiffRow_8u_AC4)(row1, row2, dstRow, bytes);
    } else if (scale > -8) {
      IN_BUILD(FixedFilterDiffRowShiftLeft_8u_AC4)(row1, row2, dstRow, bytes, -scale);
    } else {
      IN_BUILD(FixedFilterDiffRowSaturate_8u_AC4)(row1, row2, dstRow, bytes);
    }
  }
  return StatusOk;
}

// One copy serves all builds.
#if BUILD_IS(Sse2)
const uint8_t kFixedFilterDiffAlphaMask[] = {0, 0, 0, 255, 0, 0, 0, 255, 0, 0, 0, 255, 0, 0, 0, 255,
                                             0, 0, 0, 255, 0, 0, 0, 255, 0, 0, 0, 255, 0, 0, 0, 255,
                                             0, 0, 0, 255, 0, 0, 0, 255, 0, 0, 0, 255, 0, 0, 0, 255};
#endif

}  // namespace vantrel
