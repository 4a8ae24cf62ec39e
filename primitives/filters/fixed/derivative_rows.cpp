// The passes of the signed derivative filters. A set of weights is one formula, whether it runs down or across.
#include "primitives/filters/fixed/passes.h"
#include "primitives/filters/fixed/unlisted.h"

namespace vantrel {
namespace {

// The low 16 bits of an integer, so that it doesn't saturate when it is stored.
int32_t wrapped(int32_t sum) { return int16_t(sum); }
// An int32_t takes the overload above, because a non-template wins over a template at an equal
// match. Floats and the other types that a formula yields come here and pass unchanged.
auto wrapped(auto sum) { return sum; }

// This formula and the next have no wrapped(): a single 16s difference such as 30000 - (-30000) =
// 60000 goes to the store unreduced, while the sums below keep their low 16 bits.
constexpr auto kForward3 = [](auto w) { return w[2] - w[0]; };
constexpr auto kBackward3 = [](auto w) { return w[0] - w[2]; };
// The weights add up to 4, so bytes give at most 1020, but 16s can leave the range: three times
// 32767 sums to 131068, which wraps to -4.
constexpr auto kSmooth3 = [](auto w) { return wrapped(w[0] + 2 * w[1] + w[2]); };
// The weights 3 10 3 add up to 16, so three bytes of 255 give 4080.
constexpr auto kScharr3 = [](auto w) { return wrapped(3 * (w[0] + w[2]) + 10 * w[1]); };
// The outer pair is added first, which matters to the rounding of floats. The weights add up to 0,
// so a flat window gives 0, and 10 20 10 gives 20 - 40 = -20.
constexpr auto kSecond3 = [](auto w) { return wrapped((w[0] + w[2]) - 2 * w[1]); };

// On the ramp 0 1 2 3 4 this gives 4 + 2 * 2 = 8, and kBackward5 gives -8. The middle element has
// no weight.
constexpr auto kForward5 = [](auto w) { return wrapped((w[4] - w[0]) + 2 * (w[3] - w[1])); };
constexpr auto kBackward5 = [](auto w) { return wrapped((w[0] - w[4]) + 2 * (w[1] - w[3])); };
// The weights are 1 0 -2 0 1, so the direct neighbours of the middle don't count: 0 1 4 9 16 gives
// 16 - 8 = 8.
constexpr auto kSecond5 = [](auto w) { return wrapped((w[0] + w[4]) - 2 * w[2]); };

// 1 4 6 4 1 has three terms, and floats care which of them is added last.
enum class Term { Far, Near, Middle };

// The order changes only float results. With far = 16777216, near = -16777216 and middle = 1.5,
// adding the middle last gives 1.5, but adding far last gives 2, because near + middle has already
// been rounded to -16777214.
auto smooth5(auto w, Term last) {
  const auto far = w[0] + w[4], near = 4 * (w[1] + w[3]), middle = 6 * w[2];
  if (last == Term::Far) return wrapped((near + middle) + far);
  return wrapped(last == Term::Near ? (far + middle) + near : (far + near) + middle);
}
// For integers the order has no effect on the low 16 bits, so one fixed choice serves them.
constexpr auto kSmooth5 = [](auto w) { return smooth5(w, Term::Far); };

// Which it is follows the place in the row and the alignment: of the source across, of the destination down.

void smoothFloatsAcross(const void* srcRow, void* dstRow, ptrdiff_t count) {
  const uintptr_t phase = uintptr_t(srcRow) % 16;
  const auto lastTerm = [=](Place place) {
    // Single elements end with the far term at every phase; only elements done in groups depend on
    // the alignment.
    if ((phase == 0 || phase == 12) && place != Place::Single) return Term::Near;
    return phase == 8 && place == Place::SecondHalf ? Term::Middle : Term::Far;
  };
  applyTaps<float, C1>(static_cast<const float*>(srcRow), sizeof(float), static_cast<float*>(dstRow), count,
                       [=](auto w) { return smooth5(w, lastTerm(w.at.place())); });
}

void smoothFloatsDown(const void* const (&rows)[5], void* dstRow, ptrdiff_t count) {
  // Here a group takes the far term last if the destination is aligned. Single elements, and whole
  // rows with an unaligned destination, take the near term last, unlike in smoothFloatsAcross.
  const bool aligned = uintptr_t(dstRow) % 16 == 0;
  passOverRows<float, C1, float, float>(rows, dstRow, count, [=](auto w) {
    return smooth5(w, aligned && w.at.place() != Place::Single ? Term::Far : Term::Near);
  });
}

// What each signed byte adds to a smoothing column besides itself: the SSE2 build keeps plain sums.
constexpr int32_t kSignedByteOffset = kRules == Rules::Sse2 ? 0 : 128;

// The formula is a template argument, so each instance is a plain function that fits a loader
// table. Offset must be the sum of the weights times kSignedByteOffset.
template <class T, const auto& kFormula, int32_t Offset = 0>
void down3(const void* srcTop, void* workRow, ptrdiff_t count, int32_t srcStep) {
  passDown<T>(srcTop, workRow, count, srcStep, [](auto w) { return withOffset<Offset>(kFormula(w)); });
}

// From a row of Ins to one of 16s or of floats.
template <class In, const auto& kFormula>
void across(const void* from, void* dstRow, ptrdiff_t count) {
  using Out = std::conditional_t<kIsFloat<In>, float, int16_t>;
  // Bytes and 16s both go to 16s. The largest sum of bytes here, 16 * 255 = 4080, fits.
  applyTaps<In, C1>(static_cast<const In*>(from), sizeof(In), static_cast<Out*>(dstRow), count, kFormula);
}

template <class T, const auto& kFormula>
void down5(const void* const (&rows)[5], void* dstRow, ptrdiff_t count) {
  passOverRows<T, C1, T, T>(rows, dstRow, count, kFormula);
}

}  // namespace

// Of the signed loaders only the smoothing ones pass an offset: outside SSE2 it is 16 * 128 = 2048
// for 3 10 3 and 4 * 128 = 512 for 1 2 1. The weights of the differences add up to 0, so there it
// would cancel out.
DEFINE_LOADER(OWN_NAME(SCHARR_3_DOWN(8u)), down3<uint8_t, kScharr3>)
DEFINE_LOADER(OWN_NAME(SCHARR_3_DOWN(8s)), down3<int8_t, kScharr3, 16 * kSignedByteOffset>)
DEFINE_LOADER(OWN_NAME(SCHARR_3_DOWN(32f)), down3<float, kScharr3>)
DEFINE_LOADER(OWN_NAME(SECOND_3_DOWN(8u)), down3<uint8_t, kSecond3>)
DEFINE_LOADER(OWN_NAME(SECOND_3_DOWN(8s)), down3<int8_t, kSecond3>)
DEFINE_LOADER(OWN_NAME(SECOND_3_DOWN(32f)), down3<float, kSecond3>)
DEFINE_LOADER(IN_BUILD(FixedFilterColSum121_8s), down3<int8_t, kSmooth3, 4 * kSignedByteOffset>)
DEFINE_LOADER(IN_BUILD(FixedFilterColDiff_8s), down3<int8_t, kForward3>)
#if BUILD_IS(Sse2)
DEFINE_LOADER(FixedFilterColSum3_10_3_8u_Sse2, down3<uint8_t, kScharr3>)
#endif

DEFINE_KERNEL(OWN_NAME(FORWARD_3_ACROSS(16s)), across<int16_t, kForward3>)
DEFINE_KERNEL(OWN_NAME(FORWARD_3_ACROSS(32f)), across<float, kForward3>)
DEFINE_KERNEL(OWN_NAME(BACKWARD_3_ACROSS(16s)), across<int16_t, kBackward3>)
DEFINE_KERNEL(OWN_NAME(SCHARR_3_ACROSS(16s)), across<int16_t, kScharr3>)
DEFINE_KERNEL(OWN_NAME(SCHARR_3_ACROSS(32f)), across<float, kScharr3>)
DEFINE_KERNEL(OWN_NAME(SECOND_3_ACROSS(16s)), across<int16_t, kSecond3>)
DEFINE_KERNEL(OWN_NAME(SECOND_3_ACROSS(32f)), across<float, kSecond3>)
DEFINE_KERNEL(OWN_NAME(SMOOTH_3_ACROSS_16S), across<int16_t, kSmooth3>)

DEFINE_KERNEL(OWN_NAME(BACKWARD_5_ACROSS(8u)), across<uint8_t, kBackward5>)
DEFINE_KERNEL(OWN_NAME(BACKWARD_5_ACROSS(8s)), across<int8_t, kBackward5>)
DEFINE_KERNEL(OWN_NAME(BACKWARD_5_ACROSS(32f)), across<float, kBackward5>)
DEFINE_KERNEL(OWN_NAME(SMOOTH_5_ACROSS(8u)), across<uint8_t, kSmooth5>)
DEFINE_KERNEL(OWN_NAME(SMOOTH_5_ACROSS(8s)), across<int8_t, kSmooth5>)
DEFINE_KERNEL(OWN_NAME(SMOOTH_5_ACROSS(32f)), smoothFloatsAcross)
DEFINE_KERNEL(OWN_NAME(SECOND_5_ACROSS(8u)), across<uint8_t, kSecond5>)
DEFINE_KERNEL(OWN_NAME(SECOND_5_ACROSS(8s)), across<int8_t, kSecond5>)
DEFINE_KERNEL(OWN_NAME(SECOND_5_ACROSS(32f)), across<float, kSecond5>)

DEFINE_FIVE_ROW_KERNEL(OWN_NAME(FORWARD_5_DOWN(16s)), down5<int16_t, kForward5>)
DEFINE_FIVE_ROW_KERNEL(OWN_NAME(FORWARD_5_DOWN(32f)), down5<float, kForward5>)
DEFINE_FIVE_ROW_KERNEL(OWN_NAME(SMOOTH_5_DOWN(16s)), down5<int16_t, kSmooth5>)
DEFINE_FIVE_ROW_KERNEL(OWN_NAME(SMOOTH_5_DOWN(32f)), smoothFloatsDown)
DEFINE_FIVE_ROW_KERNEL(OWN_NAME(SECOND_5_DOWN(16s)), down5<int16_t, kSecond5>)
DEFINE_FIVE_ROW_KERNEL(OWN_NAME(SECOND_5_DOWN(32f)), down5<float, kSecond5>)

}  // namespace vantrel
