// What shows only when a row function of the fixed filters is called directly, and the functions that no worker calls.
#include "primitives/filters/fixed/unlisted.h"
#include "tests/filters/images.h"

namespace vantrel {
namespace {

// Calls row functions with sums and work rows made by hand, to reach values and rounding modes
// that whole images would rarely produce. Filters in two passes are run as a loader and a kernel
// of the same build, with a work row between them, and compared with a TestMask. For derivatives
// the mask is the product of the two passes' weights, so that combinations can be tested from
// short lists. The 16u functions take whole images and are checked last.
TEST(FixedFilterRows, RoundEveryPossibleGaussSum) {
  // Every sum, put together in three ways: the outer rows first, the inner ones first, the centre first.
  const int32_t limits[] = {30 * 255, 128 * 255, 255 * 255, 128 * 255, 30 * 255}, count = 571 * 255 + 1;
  for (const auto& order : {std::array{0, 4, 1, 3, 2}, {1, 3, 2, 0, 4}, {2, 0, 4, 1, 3}}) {
    const int32_t pitch = count + 10;
    const Guarded<uint16_t> taps(5 * pitch);
    for (int32_t sum = 0; sum < count; ++sum) {
      int32_t rest = sum;
      // Each row takes as much of the rest as it can hold. In the first order a sum of 10000
      // becomes 7650 in row 0 and 2350 in row 4, with nothing in the others.
      for (const int row : order) rest -= taps[row * pitch + sum] = uint16_t(std::min(rest, limits[row]));
    }
    for (const auto& build : FIVE_NAMED(TAP_SUM_ROW(Gauss, 8u))) {
      const Guarded means(size_t{count});
      build.call(&taps[0], &taps[pitch], &taps[2 * pitch], &taps[3 * pitch], &taps[4 * pitch], means.data(), count);
      // Adding 285 rounds to nearest: 285 gives 0 and 286 gives 1. There are no ties, since 571 is
      // odd.
      for (int32_t sum = 0; sum < count; ++sum) ASSERT_EQ(means[sum], (sum + 285) / 571) << build.name << ", " << sum;
    }
  }
}

TEST(FixedFilterRows, KeepTheirOffsets) {
  const std::vector<int16_t> words(5, -5);
  const int8_t bytes[] = {-128, -128, -128};
  // The last argument only tells the type of the sum; its value isn't used.
  const auto firstSum = [](auto* loader, const auto* src, auto sum) {
    alignas(16) decltype(sum) row[1];
    loader(src, row, 1, 0);
    return row[0];
  };
  for (const auto& build : FIVE_BUILDS(FixedFilterColSum111_16s)) {
    // Three words of -5, plus 3 * 32768. A kernel that reads these sums has to take the offset out
    // again.
    EXPECT_EQ(firstSum(build.call, words.data(), 0), -15 + 98304);
  }
  for (const auto& build : FIVE_BUILDS(FixedFilterColSum5Init_16s)) {
    // Here the offset is 5 * 32768, and the SSE2 build has none, so loaders and kernels of
    // different builds can't be mixed.
    EXPECT_EQ(firstSum(build.call, words.data(), 0), -25 + (build.rules == Rules::Sse2 ? 0 : 163840));
  }
  for (const auto& build : FIVE_NAMED(SCHARR_3_DOWN(8s))) {
    // The weights 3, 10 and 3 add up to 16, and 16 * -128 = -2048. The other builds first move
    // -128 to 0.
    EXPECT_EQ(firstSum(build.call, bytes, int16_t()), build.rules == Rules::Sse2 ? -2048 : 0);
  }
  for (const auto& build : FIVE_BUILDS(FixedFilterColSum121_8s)) {
    EXPECT_EQ(firstSum(build.call, bytes, int16_t()), build.rules == Rules::Sse2 ? -512 : 0);
  }
  for (const auto& build : FIVE_BUILDS(FixedFilterLaplace5x5Load_16s_C1)) {
    alignas(16) int32_t outer, inner, centre;
    build.call(words.data(), &outer, &inner, &centre, 1);
    // 32763 is -5 + 32768. The outer and centre sums arrive already multiplied by -12 and 24.
    const int32_t value = build.rules == Rules::Sse2 ? -5 : 32763;
    EXPECT_EQ((std::array{outer, inner, centre}), (std::array{-12 * value, 0, 24 * value}));
  }
}

TEST(FixedFilterRows, SomeFollowTheRoundingMode) {
  // Each mean is 0.6 or so: 1 to nearest, 0 toward zero.
  const HostRounding host(FE_TOWARDZERO);
  const auto mean16s = [](auto* kernel, int32_t offset, int32_t sum) {
    // Four values of a row 5 taps wide with 4 channels reach 4 + 4 * 4 = 20 column sums. All start
    // at the offset that the kernel expects, so only the one that is raised counts.
    alignas(16) int32_t sums[20];
    std::fill_n(sums, 20, offset);
    sums[0] += sum;
    int16_t means[4] = {};
    kernel(sums, means, 4);
    return means[0];
  };
  for (const auto& build : FIVE_NAMED(LOWPASS_ROW(3x3, 16s, AC4))) {
    // The bool stands for the mean: 5 / 9 gives 1 where the kernel rounds to nearest by itself,
    // and 0 in the SSE2 build, which follows the mode.
    EXPECT_EQ(mean16s(build.call, 98304, 5), build.rules != Rules::Sse2) << build.name;
  }
  for (const auto& build : FIVE_NAMED(LOWPASS_ROW(5x5, 16s, C1))) {
    EXPECT_EQ(mean16s(build.call, build.rules == Rules::Sse2 ? 0 : 163840, 13), build.rules != Rules::Sse2);
  }
  for (const auto& build : FIVE_NAMED(LOWPASS_ROW(5x5, 16s, AC4))) {
    // Every build follows the mode here, so 13 / 25 gives 0.
    EXPECT_EQ(mean16s(build.call, build.rules == Rules::Sse2 ? 0 : 163840, 13), 0) << build.name;
  }

  alignas(16) const uint16_t zeros[16] = {}, taps[16] = {350};
  for (const auto& build : FIVE_BUILDS(FixedFilterGauss5x5Row_8u_AC4)) {
    // Starts at 9 so that a kernel that writes nothing doesn't pass for one that gives 0. The mean
    // itself is 350 / 571, about 0.61.
    uint8_t means[16] = {9};
    build.call(zeros, zeros, taps, zeros, zeros, means, 16);
    EXPECT_EQ(means[0], 0) << build.name;
  }

  const auto mean16u = [](auto* filter, uint16_t sum) {
    // A border of 2 covers the largest mask, and four channels leave room for the filters of one
    // and of three. Only a single value isn't 0.
    const TestImage<uint16_t> src(1, 1, kC4, 2);
    src.fill(0);
    src.at(0, 0) = sum;
    uint16_t means[4];
    filter(src.data(), src.step(), means, 8, 1, 1);
    return means[0];
  };
  for (const auto& build : FIVE_BUILDS(FixedFilterLowpass3x3Image_16u_C1)) {
    // The other way round from the 16s rows: here the SSE2 build rounds to nearest and the others
    // follow the mode.
    EXPECT_EQ(mean16u(build.call, 5), build.rules == Rules::Sse2) << build.name;
  }
  for (const auto& build : FIVE_BUILDS(FixedFilterLowpass5x5Image_16u_C3)) {
    EXPECT_EQ(mean16u(build.call, 13), build.rules == Rules::Sse2) << build.name;
  }
  for (const auto& build : FIVE_BUILDS(FixedFilterLowpass5x5Image_16u_C1)) EXPECT_EQ(mean16u(build.call, 13), 0);
}

// Room for `count` work elements of an image of Ts.
template <class T>
size_t workBytes(int32_t count) {
  // Floats take whole groups of four, so 5 of them need 32 bytes. Integers take twice their own
  // size, since their sums are wider: 5 of int16_t need 20 bytes.
  return std::is_floating_point_v<T> ? 16 * ((count + 3) / 4) : 2 * sizeof(T) * count;
}

template <class T>
void expectSharpening(const auto& loaders, const auto& kernels, PixelFormat format) {
  // Eight weights of -1 and a centre of 16 add up to 8, which is also the divisor, so an even area
  // keeps its value.
  const TestMask mask = WithCentre(9, -1, 16, 8);
  for (size_t build = 0; build < kernels.size(); ++build) {
    for (const int32_t width : kTestWidths) {
      const TestImage<T> src(width, 1, format, 1), dst(width, 1, format);
      const Guarded work(workBytes<T>((width + 2) * format.stride));
      // The loader starts one pixel up and to the left and covers width + 2 pixels, which gives
      // the kernel the columns on both sides. Both lists must have their builds in the same order,
      // because the offset in the work row belongs to the build.
      loaders[build].call(&src.at(-1, -1), work.data(), (width + 2) * format.stride, src.step());
      ASSERT_TRUE(dst.becomes(mask.over<T>(src), [&] {
        kernels[build].call(src.data(), work.data(), dst.data(), width * format.stride);
      })) << kernels[build].name;
    }
  }
}

TEST(FixedFilterRows, Sharpen) {
// One loader serves all layouts of a type, as it adds down the columns without regard to channels.
#define EXPECT_SHARPENING(unused, type, layout)                              \
  expectSharpening<Element_##type>(FIVE_BUILDS(FixedFilterColSum111_##type), \
                                   FIVE_BUILDS(FixedFilterSharpen3x3Row_##type##_##layout), k##layout);
  FOR_EACH_FIXED_FORMAT(EXPECT_SHARPENING, )
}

// A derivative pass in all builds, with its weights.
template <class Function>
struct Pass {
  std::vector<Build<Function>> builds;
  // In the order in which the pass meets the pixels, from the top or from the left;
  // expectDerivatives relies on it.
  std::vector<int32_t> weights;
};

// Holds each pair of passes against the product of their weights, unless both smooth. run(first, second, src, dst).
template <class In, class Down, class Across>
void expectDerivatives(const std::vector<Pass<Down>>& downs, const std::vector<Pass<Across>>& acrosses, auto run) {
  using Out = std::conditional_t<std::is_floating_point_v<In>, float, int16_t>;
  for (const auto& down : downs) {
    for (const auto& across : acrosses) {
      TestMask mask;
      for (const int32_t a : down.weights) {
        // Fills the mask row by row: 1, 2, 1 down and -1, 0, 1 across give -1, 0, 1, -2, 0, 2, -1,
        // 0, 1.
        for (const int32_t b : across.weights) mask.weights.push_back(a * b);
      }
      // Two smoothing passes have only positive products and give no derivative, so that
      // combination is left out. A single 0 or negative weight keeps a mask in.
      if (std::ranges::min(mask.weights) > 0) continue;
      for (size_t build = 0; build < down.builds.size(); ++build) {
        const TestImage<In> src(RandomInt(1, 40), 1, kC1, mask.radius());
        const TestImage<Out> dst(src.width, 1, kC1);
        EXPECT_TRUE(dst.becomes(mask.over<Out>(src),
                                [&] { run(down.builds[build].call, across.builds[build].call, src, dst.data()); }))
            << down.builds[build].name << " with " << across.builds[build].name;
      }
    }
  }
}

template <class In>
void expectDerivatives3x3(const std::vector<Pass<FixedFilterRowLoader>>& downs,
                          const std::vector<Pass<FixedFilterRowKernel>>& acrosses) {
  expectDerivatives<In>(downs, acrosses, [](auto* down, auto* across, const TestImage<In>& src, void* dst) {
    // The pass down comes first for 3 x 3: it fills a work row that is two columns wider than the
    // result, and the pass across reads that.
    const Guarded work(workBytes<In>(src.width + 2));
    down(&src.at(-1, -1), work.data(), src.width + 2, src.step());
    across(work.data(), dst, src.width);
  });
}

template <class In>
void expectDerivatives5x5(const std::vector<Pass<FixedFilter5x5Kernel>>& downs,
                          const std::vector<Pass<FixedFilter5x5RowPass>>& acrosses) {
  expectDerivatives<In>(downs, acrosses, [](auto* down, auto* across, const TestImage<In>& src, void* dst) {
    // For 5 x 5 the pass across comes first, once for each of five rows. A row must hold the 40
    // pixels that expectDerivatives draws at most; as floats they are wide enough for 16-bit
    // results too, and 160 bytes keep each row aligned to 16.
    alignas(16) float rows[5][40];
    for (int32_t y = 0; y < 5; ++y) across(&src.at(-2, y - 2), rows[y], src.width);
    down(rows[0], rows[1], rows[2], rows[3], rows[4], dst, src.width);
  });
}

// The weights are variadic because their commas would otherwise split them into separate
// arguments.
#define PASS(names, ...)               \
  {                                    \
    FIVE_NAMED(names), { __VA_ARGS__ } \
  }

TEST(FixedFilterDerivatives, Of3x3) {
#define DOWN(type)                                                                              \
  {                                                                                             \
    PASS(SCHARR_3_DOWN(type), 3, 10, 3), PASS(SECOND_3_DOWN(type), 1, -2, 1),                   \
        PASS(FIXED_NAME(ColSum121_##type), 1, 2, 1), PASS(FIXED_NAME(ColDiff_##type), -1, 0, 1) \
  }
#define ACROSS(type) \
  PASS(FORWARD_3_ACROSS(type), -1, 0, 1), PASS(SCHARR_3_ACROSS(type), 3, 10, 3), PASS(SECOND_3_ACROSS(type), 1, -2, 1)
  // Bytes become 16-bit values on the way down, so 8u and 8s share these passes across. Two of
  // them are listed for 16s only.
  const std::vector<Pass<FixedFilterRowKernel>> across = {ACROSS(16s), PASS(BACKWARD_3_ACROSS(16s), 1, 0, -1),
                                                          PASS(SMOOTH_3_ACROSS_16S, 1, 2, 1)};
  expectDerivatives3x3<uint8_t>(DOWN(8u), across);
  expectDerivatives3x3<int8_t>(DOWN(8s), across);
  expectDerivatives3x3<float>(DOWN(32f), {ACROSS(32f)});
#undef DOWN
#undef ACROSS
}

TEST(FixedFilterDerivatives, Of5x5) {
#define DOWN(type)                                                                        \
  {PASS(FORWARD_5_DOWN(type), -1, -2, 0, 2, 1), PASS(SMOOTH_5_DOWN(type), 1, 4, 6, 4, 1), \
   PASS(SECOND_5_DOWN(type), 1, 0, -2, 0, 1)}
#define ACROSS(type)                                                                            \
  {                                                                                             \
    PASS(BACKWARD_5_ACROSS(type), 1, 2, 0, -2, -1), PASS(SMOOTH_5_ACROSS(type), 1, 4, 6, 4, 1), \
        PASS(SECOND_5_ACROSS(type), 1, 0, -2, 0, 1)                                             \
  }
  // With the pass across first, it's that one which reads bytes, and the pass down takes 16-bit
  // values.
  expectDerivatives5x5<uint8_t>(DOWN(16s), ACROSS(8u));
  expectDerivatives5x5<int8_t>(DOWN(16s), ACROSS(8s));
  expectDerivatives5x5<float>(DOWN(32f), ACROSS(32f));
#undef DOWN
#undef ACROSS
}

TEST(FixedFilterDerivatives, DifferencesSaturateAndSumsWrap) {
  alignas(16) const int16_t extremes[] = {-32768, 0, 32767}, bright[] = {4080, 4080, 4080};
  int16_t result;
  // 32767 - -32768 = 65535 is held at 32767. The Sobel row below subtracts the other way round and
  // stops at -32768.
  FixedFilterScharrVertRow_16s_C1_Sse2(extremes, &result, 1);
  EXPECT_EQ(result, 32767);
  FixedFilterSobelVertRow_16s_C1_Sse2(extremes, &result, 1);
  EXPECT_EQ(result, -32768);
  // The weights add up to 16, and 16 * 4080 = 65280 wraps to -256. The 5 x 5 smoothing has the
  // same total.
  FixedFilterScharrHorizRow_16s_C1_Sse2(bright, &result, 1);
  EXPECT_EQ(result, -256);
  FixedFilterSobel5x5SmoothRow_16s_C1_Sse2(bright, bright, bright, bright, bright, &result, 1);
  EXPECT_EQ(result, -256);
  // The second and fourth rows have weight 0 and may be null. The sum is -32768 - 2 * 4080 + 4080
  // = -36848, which wraps to 28688.
  FixedFilterSobel5x5SecondRow_16s_C1_Sse2(extremes, nullptr, bright, nullptr, bright, &result, 1);
  EXPECT_EQ(result, 32768 - 4080);
}

void expectImageFilter(const std::vector<Build<FixedFilterImageFunction>>& builds, const TestMask& mask,
                       PixelFormat format) {
  for (const auto& build : builds) {
    for (const bool white : {false, true}) {  // a random image shows the weights, a white one the largest sum
      // The border is as wide as the mask reaches, so a filter may read outside the image without
      // padding of its own.
      const TestImage<uint16_t> src(RandomInt(1, 20), 3, format, mask.radius()), dst(src.width, 3, format);
      if (white) src.fill(65535);
      EXPECT_TRUE(dst.becomes(mask.over<uint16_t>(src), [&] {
        build.call(src.data(), src.step(), dst.data(), dst.step(), src.width, 3);
      })) << build.name;
    }
  }
}

TEST(FixedFilterImages, ApplyTheirMasksTo16u) {
#define EXPECT_IMAGE_FILTER(name, mask, layout) \
  expectImageFilter(FIVE_BUILDS(FixedFilter##name##Image_16u_##layout), mask, k##layout);
  FOR_EACH_INTERLEAVED_LAYOUT(EXPECT_IMAGE_FILTER, Gauss3x3, kGauss3)
  FOR_EACH_INTERLEAVED_LAYOUT(EXPECT_IMAGE_FILTER, Gauss5x5, kGauss5)
  FOR_EACH_LOWPASS_IMAGE_LAYOUT(EXPECT_IMAGE_FILTER, Lowpass3x3, kLowpass3)
  FOR_EACH_LOWPASS_IMAGE_LAYOUT(EXPECT_IMAGE_FILTER, Lowpass5x5, kLowpass5)
}

TEST(FixedFilterImages, StayWhiteWhenTheHostRoundsUp) {
  const TestImage<uint16_t> src(1, 1, kC1, 1);
  src.fill(65535);
  for (const auto& build : FIVE_BUILDS(FixedFilterLowpass3x3Image_16u_C1)) {
    uint16_t mean = 0;
    // White sums to 9 * 65535 = 589815. Rounded up, a mean could come out as 65536, which would be
    // 0 in 16 bits, so the result has to be limited.
    const HostRounding host(FE_UPWARD);
    build.call(src.data(), src.step(), &mean, 2, 1, 1);
    EXPECT_EQ(mean, 65535) << build.name;
  }
}

}  // namespace
}  // namespace vantrel
