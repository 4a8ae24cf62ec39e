// The row filters with the caller's own taps.
#include "primitives/edges/generic_row_filters.h"

#include "tests/edges/reference.h"

// The three builds of a filter, from the middle parts of their names.
#define BUILDS(ssse3, sse41, avx)                                                                                    \
  RunnableBuilds<decltype(SobelRowFilterGeneric##avx##_Avx)>({BUILD_OF(Ssse3, SobelRowFilterGeneric##ssse3##_Ssse3), \
                                                              BUILD_OF(Sse41, SobelRowFilter##sse41##_Sse41),        \
                                                              BUILD_OF(Avx, SobelRowFilterGeneric##avx##_Avx)})

namespace vantrel {
namespace {

using Row = std::vector<int16_t>;
using Floats = std::vector<float>;

// Junk, except for the rows that are set. Row 0 has two rows before it.
class Kernel {
 public:
  // Tap j fills row j * rowsPerTap. Rows that no one sets keep the 0x55 pattern, so a filter that
  // reads a wrong row gets a wrong sum.
  explicit Kernel(const Weights& taps = {}, int rowsPerTap = 1) {
    memset(block, 0x55, sizeof block);
    for (size_t j = 0; j < taps.size(); ++j) setWords(j * rowsPerTap, taps[j]);
  }
  void setWords(int row, int16_t value) { fill(row, value); }
  void setFloats(int row, float value) { fill(row, value); }
  // Filters get a pointer to row 0 and may look up to two rows back, where some expect their
  // scale.
  const GenericRowKernel* rows() const { return block + 2; }

 private:
  template <class T>
  void fill(int row, T value) {
    // A row is 16 bytes, so it holds eight copies of a word or four of a float.
    memcpy(&block[2 + row], std::vector<T>(16 / sizeof(T), value).data(), 16);
  }
  GenericRowKernel block[16];
};

Kernel floatKernel(const Floats& taps) {
  Kernel kernel;
  for (size_t j = 0; j < taps.size(); ++j) kernel.setFloats(j, taps[j]);
  return kernel;
}

// What happens to a sum before it is stored; finished() spells out each way.
enum class Finish { Saturate, Scale, Wrap, Factor };

// finishRow is the kernel row with the scale or factor, negative if it comes before the taps.
// symmetric marks filters that take their third tap from the first.
struct Shape {
  int taps;
  Finish finish;
  int finishRow = 0, channels = 1, rowsPerTap = 1;
  bool symmetric = false;
};

// Scale halves and rounds ties to even, so 5 becomes 2. Factor wraps the sum to 16 bits first,
// multiplies by 20000 / 2^14 and rounds down: 40000 wraps to -25536 and ends as -31172. The
// results are then clamped to 16 bits.
int16_t finished(int sum, Finish finish) {
  const double value = finish == Finish::Saturate ? sum
                       : finish == Finish::Scale  ? std::nearbyint(sum * 0.5)
                       : finish == Finish::Wrap   ? int16_t(sum)
                                                  : std::floor(int16_t(sum) * 20000.0 / 16384);
  return std::clamp<double>(value, INT16_MIN, INT16_MAX);
}

// Sums often leave 16 bits here, but stay exact in float.
template <class Source, class... TapCount>
void expectSums(
    const std::vector<Build<void(const Source*, int16_t*, const GenericRowKernel*, int32_t, TapCount...)>>& builds,
    Shape shape) {
  for (const auto& build : builds) {
    // A count of 0 must write nothing; the others mix full groups with left-over pixels.
    for (const int count : {0, 1, 7, 16, 43}) {
      Weights taps(shape.taps);
      for (int& tap : taps) tap = RandomInt(-200, 200);
      Kernel kernel(taps, shape.rowsPerTap);
      // The kernel already holds the random third tap, and only the expectation changes here. A
      // symmetric filter that reads row 2 therefore fails. The SSSE3 build of the wrapping one has
      // just two taps, so its third counts as 0.
      if (shape.symmetric) taps[2] = build.rules == Rules::Ssse3 && shape.finish == Finish::Wrap ? 0 : taps[0];
      if (shape.finish == Finish::Scale) kernel.setFloats(shape.finishRow, 0.5f);
      if (shape.finish == Finish::Factor) kernel.setWords(shape.finishRow, 20000);

      // The source ends with the last tap of the last pixel: 43 pixels under 5 taps need 47. Bytes
      // wrap on the conversion below, words keep their sign.
      const Guarded<Source> src((count + shape.taps - 1) * shape.channels);
      for (size_t i = 0; i < src.size(); ++i) src[i] = Source(RandomInt(-255, 255));
      Row expected(count * shape.channels);
      for (size_t i = 0; i < expected.size(); ++i) {
        int sum = 0;
        // src points at the first tap's pixel, not at the centre, and taps are a whole pixel
        // apart.
        for (int j = 0; j < shape.taps; ++j) sum += taps[j] * src[i + j * shape.channels];
        expected[i] = finished(sum, shape.finish);
      }
      const Guarded<int16_t> dst(expected.size());
      build.call(src.data(), dst.data(), kernel.rows(), count, TapCount(shape.taps)...);
      EXPECT_EQ(dst.contents(), expected) << build.name;
    }
  }
}

// The numbers after the finish are finishRow, channels and rowsPerTap. {5, Scale, 10, 3, 2} has
// its taps in rows 0, 2, 4, 6 and 8 and its scale in row 10, for three channels.
TEST(GenericRowFilters, IntegerOnesReadTheirKernels) {
  using enum Finish;
  expectSums(BUILDS(8uC1Tap3, Kernel3_8u16s_Sat, 3_8u16s_C1), {3, Saturate});
  expectSums(BUILDS(8uC1Tap3Scaled, Kernel3_8u16s_Scale, 3Scaled_8u16s_C1), {3, Scale, 5});
  expectSums(BUILDS(8uC1Tap5Scaled, Kernel5_8u16s_Scale, 5Scaled_8u16s_C1), {5, Scale, 5});
  expectSums(BUILDS(8uC1TapNScaled, KernelN_8u16s_Scale, NScaled_8u16s_C1), {7, Scale, -1});
  expectSums(BUILDS(16sC1Tap3Scaled, Kernel3_16s_Scale, 3Scaled_16s_C1), {3, Scale, 5});
  expectSums(BUILDS(16sC1Tap5Scaled, Kernel5_16s_Scale, 5Scaled_16s_C1), {5, Scale, 5});
  expectSums(BUILDS(16sC1TapNScaled, KernelN_16s_Scale, NScaled_16s_C1), {10, Scale, -1});
  expectSums(BUILDS(8uC3Tap3Scaled, Kernel3_8u16s_C3_Scale, 3Scaled_8u16s_C3), {3, Scale, 7, 3, 2});
  expectSums(BUILDS(8uC3Tap5Scaled, Kernel5_8u16s_C3_Scale, 5Scaled_8u16s_C3), {5, Scale, 10, 3, 2});
  expectSums(BUILDS(16sC1Tap3, Kernel3_16s, 3Unscaled_16s_C1), {3, Wrap});
  expectSums(BUILDS(16sC1Tap2, SymKernel3_16s, Sym3Unscaled_16s_C1), {3, Wrap, 0, 1, 1, true});
  expectSums(BUILDS(16sC1Tap3SymQ14, SymKernel3_16s_Q14, Sym3Q14_16s_C1), {3, Factor, 3, 1, 1, true});
  expectSums(BUILDS(16sC1Tap3Q14, Kernel3_16s_Q14, 3Q14_16s_C1), {3, Factor, 3});
  expectSums(BUILDS(16sC1Tap5Q14, Kernel5_16s_Q14, 5Q14_16s_C1), {5, Factor, 5});
  expectSums(BUILDS(16sC1TapNQ14, KernelN_16s_Q14, NQ14_16s_C1), {6, Factor, -2});
  expectSums(BUILDS(16sC3Tap3Q14, Kernel3_16s_C3_Q14, 3Q14_16s_C3), {3, Factor, 3, 3});
  expectSums(BUILDS(16sC3Tap5Q14, Kernel5_16s_C3_Q14, 5Q14_16s_C3), {5, Factor, 5, 3});
  expectSums(BUILDS(16sC3TapNQ14, KernelN_16s_C3_Q14, NQ14_16s_C3), {4, Factor, 4, 3});
}

TEST(GenericRowFilters, OnlySse41LosesTheSignOfHugeValues) {
  Kernel kernel({1, 1, 1});
  // The scaled sum is 3e10. The processor's conversion turns floats beyond int32_t into INT32_MIN,
  // which saturates to INT16_MIN; the other builds end at the top of the range.
  kernel.setFloats(5, 1e10f);
  const uint8_t src[] = {1, 1, 1};
  for (const auto& build : BUILDS(8uC1Tap3Scaled, Kernel3_8u16s_Scale, 3Scaled_8u16s_C1)) {
    int16_t dst = 0;
    build.call(src, &dst, kernel.rows(), 1);
    EXPECT_EQ(dst, build.rules == Rules::Sse41 ? INT16_MIN : INT16_MAX);
  }
}

TEST(GenericRowFilters, BlocksOfWordsSumFourTapsExactly) {
  Kernel kernel({30000, 1, -30000, 0});  // the first product leaves float no room for the last bit of the second
  kernel.setFloats(-1, 1);
  const Row src(26, 16385);
  for (const auto& build : BUILDS(16sC1TapNScaled, KernelN_16s_Scale, NScaled_16s_C1)) {
    Row dst(23);
    build.call(src.data(), dst.data(), kernel.rows(), 23, 4);
    // In float, 30000 x 16385 rounds to 491550016. Adding 16385 gives 491566400, and taking the
    // first product away leaves 16384. Only the first eight words are summed without that loss,
    // although 15 more follow.
    for (int i = 0; i < 23; ++i) EXPECT_EQ(dst[i], i < 8 ? 16385 : 16384) << build.name;
  }
}

TEST(GenericRowFilters, SmoothingReplicatesEndsAndStopsAtANullRow) {
  const Kernel kernel({0, 1, 4, 6});
  for (const auto& build : BUILDS(Rows16sTap5Replicate, Smooth5Replicate_16s, Sym5Replicate_16s_C1)) {
    // The first value is (10 + 4 x 10 + 6 x 10 + 4 x 20 + 40) / 16 = 14, rounded from 14.375. The
    // source ends after two rows, so going on past the null row would read beyond it.
    const Guarded<int16_t> src(Row{10, 20, 40, /*gap*/ 0, -160, 0, 0});
    const GuardedRows<int16_t> dst(3, 3);
    int16_t* const rows[] = {dst.row(0), dst.row(1), nullptr, dst.row(2)};
    EXPECT_EQ(build.call(src.data(), rows, 1, 4, 2, kernel.rows(), 0), 1);
    EXPECT_EQ(dst.contents(), (Row{14, 23, 33, -110, -50, -10, dst.kMark, dst.kMark, dst.kMark}));

    // 16 x 3000 wraps in the block of eight.
    Row wide(11);
    int16_t* const wideRow = wide.data();
    EXPECT_EQ(build.call(Row(11, 3000).data(), &wideRow, 9, 1, 0, kernel.rows(), 1), 0);
    // 48000 wraps to -17536, and a sixteenth of that is -1096. The three words after the block
    // keep the true 3000.
    for (int x = 0; x < 11; ++x) EXPECT_EQ(wide[x], x < 8 ? -1096 : 3000);
  }
}

TEST(GenericRowFilters, FloatRowsFollowTheirBorderRules) {
  const auto expectEnds = [](const std::vector<Build<GenericRowsFilter32f>>& builds, float first, float last) {
    // With taps 100, 10 and 1 each result spells out the three pixels it saw: 412 means that 4
    // stood in to the left of 1 and 2, as wrapping demands. Row 0 is all zeros, so the gap has to
    // be skipped to get row 1 right.
    const Guarded<float> src(Floats{0, 0, 0, 0, /*gap*/ 0, 1, 2, 3, 4});
    const float taps[] = {100, 10, 1};
    for (const auto& build : builds) {
      const GuardedRows<float> dst(4, 2);
      float* const rows[] = {dst.row(0), dst.row(1)};
      build.call(src.data(), rows, 3, 2, 4, 9, taps, 1);
      EXPECT_EQ(dst.contents(1), (Floats{first, 123, 234, last})) << build.name;
    }
  };
  expectEnds(BUILDS(Rows32fTap3Const, Kernel3Const_32f, 3Const_32f_C1), 912, 349);
  expectEnds(BUILDS(Rows32fTap3Replicate, Kernel3Replicate_32f, 3Replicate_32f_C1), 112, 344);
  expectEnds(BUILDS(Rows32fTap3Wrap, Kernel3Wrap_32f, 3Wrap_32f_C1), 412, 341);
  expectEnds(BUILDS(Rows32fTap3Mirror, Kernel3Mirror_32f, 3Mirror_32f_C1), 212, 343);
}

TEST(GenericRowFilters, FloatOnesReadTheirKernels) {
  const Floats taps = {100, 10, 1}, src = {1, 2, 3, 4, 5, 6, 7, 8, 9};
  const Guarded<float> dst(3);
  // This filter takes three bare floats; the two below take kernel rows with each tap repeated.
  for (const auto& build : BUILDS(32fC1Tap3, Kernel3_32f, 3_32f_C1)) {
    build.call(src.data(), dst.data(), 3, taps.data(), 0);
    EXPECT_EQ(dst.contents(), (Floats{123, 234, 345}));
  }
  for (const auto& build : BUILDS(32fC3Tap3, Kernel3_32f_C3, 3_32f_C3)) {
    build.call(src.data(), dst.data(), 1, floatKernel(taps).rows(), 0);
    EXPECT_EQ(dst.contents(), (Floats{147, 258, 369}));
  }
  for (const auto& build : BUILDS(32fC1TapN, KernelN_32f, N_32f_C1)) {
    build.call(src.data(), dst.data(), 3, floatKernel({1e6, 1e5, 1e4, 1e3, 100, 10, 1}).rows(), 7);
    EXPECT_EQ(dst.contents(), (Floats{1234567, 2345678, 3456789}));
  }
}

// What is added to 2^30 before that cancels out is lost.
TEST(GenericRowFilters, FloatSumsKeepTheirOrders) {
  constexpr float kHuge = 1 << 30;
  const Floats ones(40, 1);
  for (const auto& build : BUILDS(32fC3Tap3, Kernel3_32f_C3, 3_32f_C3)) {
    for (const auto& [count, inBlocks] : {std::pair{3, 0}, {4, 4}, {8, build.rules == Rules::Ssse3 ? 8 : 4}, {9, 8}}) {
      Floats dst(3 * count);
      build.call(ones.data(), dst.data(), count, floatKernel({kHuge, -kHuge, 1}).rows(), 1);
      // Floats near 2^30 are 128 apart. Cancelling the huge taps first leaves 1, while adding the
      // 1 to -2^30 first loses it and leaves 0. So the ones show which pixels went through the
      // blocks.
      for (int i = 0; i < 3 * count; ++i) EXPECT_EQ(dst[i], i < 3 * inBlocks) << build.name << ", " << count;
    }
  }
  for (const auto& build : BUILDS(32fC1TapN, KernelN_32f, N_32f_C1)) {
    Floats dst(9);
    build.call(ones.data(), dst.data(), 9, floatKernel({1, 2, kHuge, 4, -kHuge, 8, 16}).rows(), 7);
    // 24 is 8 + 16, with all taps before the cancellation lost; in the last five pixels the 8 is
    // lost too.
    EXPECT_EQ(dst, (Floats{24, 24, 24, 24, 16, 16, 16, 16, 16})) << build.name;
    build.call(ones.data(), dst.data(), 9, floatKernel({1, kHuge, -kHuge, 2, 4, 8}).rows(), 6);
    // 12 is 4 + 8, while the last pixel keeps all of 1 + 2 + 4 + 8.
    EXPECT_EQ(dst, (Floats{12, 12, 12, 12, 12, 12, 12, 12, 15})) << build.name;
  }
}

}  // namespace
}  // namespace vantrel
