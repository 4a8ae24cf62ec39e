// The Wiener row kernels and the channel sums, in every format and build.
#include <algorithm>
#include <cmath>

#include "primitives/filters/wiener/wiener.h"
#include "tests/support/support.h"

namespace vantrel {
namespace {

// Whole numbers over the range of an integer element, and over that of 16s for floats.
template <class Element>
std::vector<Element> randomElements(size_t count) {
  std::vector<Element> elements(count);
  // Floats also get whole numbers, so that the sums of short rows are exact.
  for (Element& element : elements) element = sizeof(Element) == 1 ? RandomInt(0, 255) : RandomInt(-32768, 32767);
  return elements;
}

template <class Floor>
Floor asFloor(const float* values) {
  // One-channel kernels take their floor by value, the others a pointer to one floor for each
  // channel, so values must hold a full stride of them.
  if constexpr (std::is_pointer_v<Floor>) {
    return values;
  } else {
    return *values;
  }
}

// Runs both kernels down a small image at an odd address, against the formulas in double precision.
template <class Element, class Floor>
void expectFilteredRows(WienerLocalMeanVar<Floor>* meanVar, WienerOutputRow<Floor>* outputRow, int stride,
                        int channels) {
  const int width = RandomInt(1, 9), height = RandomInt(1, 4), maskW = RandomInt(2, 5), maskH = RandomInt(2, 4);
  const int count = width * stride, srcCount = (width + maskW - 1) * stride, area = maskW * maskH;
  // Evenly spread values have a variance of range² / 12. The kernels keep it multiplied by the
  // window's area, hence the factor.
  const double range = sizeof(Element) == 1 ? 256 : 65536, usualVariance = area * range * range / 12;
  const std::vector<Element> values = randomElements<Element>(srcCount * (height + maskH - 1));
  const Guarded src(values, 1);
  // Two rows of means, then two rows of variances.
  const Guarded<float> work(4 * count), floor(stride);
  // Floors from a quarter of the usual variance upward, so that windows can fall on either side of
  // them.
  for (int c = 0; c < stride; ++c) floor[c] = usualVariance * (c + 1) / 4;

  for (int y = 0; y < height; ++y) {
    // Rows take turns in the two slots. A call to meanVar also leaves sums for the next row in the
    // other slot, which the step reaches: forward from an even row, back from an odd one. Rows
    // must therefore be run in order from 0.
    float *means = &work[y % 2 * count], *variances = means + 2 * count;
    const std::vector<Element> before = randomElements<Element>(count);
    // Filled beforehand so that a write to a channel outside the layout shows up.
    const Guarded dst(before, 1);
    meanVar(src.data() + y * srcCount, srcCount * sizeof(Element), maskW, maskH, means, variances,
            y % 2 ? -4 * count : 4 * count, width, height, y, 1.f / area, asFloor<Floor>(floor.data()));
    outputRow(src.data() + y * srcCount, means, variances, dst.data(), asFloor<Floor>(floor.data()), width);

    const std::vector<Element> after = dst.contents();
    for (int i = 0; i < count; ++i) {
      double sum = 0, squares = 0;
      for (int cell = 0; cell < area; ++cell) {
        // The cell number runs through the window row by row: with maskW 3, cell 4 is row 1,
        // column 1. Neighbours in one channel lie a stride apart.
        const double value = values[(y + cell / maskW) * srcCount + i + cell % maskW * stride];
        sum += value;
        squares += value * value;
      }
      const double noise = floor[i % stride], mean = sum / area, variance = std::max(squares - sum * mean, noise);
      // The floor is above 0, so this never divides by 0. The gain is below 1, which keeps the
      // result between the mean and the source value and makes clamping needless.
      const double filtered = mean + (variance - noise) / variance * (values[y * srcCount + i] - mean);
      ASSERT_NEAR(means[i], mean, 1e-6 * range);
      ASSERT_NEAR(variances[i], variance, 1e-5 * usualVariance);
      ASSERT_NEAR(after[i], i % stride < channels ? filtered : before[i], 0.5 + 1e-5 * range);
    }
  }
}

template <class Element, class Layout, class MeanVar, class OutputRow>
void expectFilteredRows(const std::vector<Build<MeanVar>>& meanVars, const std::vector<Build<OutputRow>>& outputRows) {
  using Floor = std::conditional_t<Layout::kStride == 1, float, const float*>;
  // The two lists are paired by index, so they must name the same builds in the same order.
  for (size_t i = 0; i < meanVars.size(); ++i) {
    SCOPED_TRACE(meanVars[i].name);
    for (int round = 0; round < 20; ++round) {
      expectFilteredRows<Element, Floor>(meanVars[i].call, outputRows[i].call, Layout::kStride, Layout::kChannels);
    }
  }
}

TEST(WienerRows, FollowTheFormulasInEveryFormat) {
#define CHECK_ROWS(type, layout)                                                               \
  expectFilteredRows<Element_##type, layout>(ALL_BUILDS(WienerLocalMeanVar_##type##_##layout), \
                                             ALL_BUILDS(WienerOutputRow_##type##_##layout));
  FOR_EACH_WIENER_FORMAT(CHECK_ROWS)
}

// Float sums move by differences along each row, and by differences of rounded squares.
TEST(WienerLocalMeanVar, FloatSumsKeepTheirOrder) {
  // The second window of the second row of 2 x 1 windows, as its sum and its sum of squares.
  const auto sumsBelow = [](std::array<float, 3> top, std::array<float, 3> bottom) {
    const std::array src = {top, bottom};
    float work[4][2];
    // A single call for row 0 with a height of 2. It leaves the raw sums of row 1 in work[1] and
    // work[3], not yet scaled by 0.5.
    WienerLocalMeanVar_32f_C1_Sse2(&src, sizeof top, 2, 1, work[0], work[2], sizeof work[0], 2, 2, 0, 0.5f, 0);
    return std::pair{work[1][1], work[3][1]};
  };
  // In single precision 1 - 2^25 rounds to -2^25, so the 1 survives only if the large values
  // cancel before it joins them.
  EXPECT_EQ(sumsBelow({0x1p25f, -0x1p25f, 0x1p25f}, {0, 0, 1}).first, 1);
  // 4097² = 16785409 rounds to 16785408 in float. Taking off that same rounded square and adding
  // 4096² gives 16777216. Adding the exact difference, -8193, would give 16777215.
  EXPECT_EQ(sumsBelow({0, 0, 0}, {4097, 0, 4096}).second, 4096 * 4096);
}

TEST(WienerOutputRow, RoundsTiesToEvenSaturatesAndTurnsNanIntoZero) {
  // Variances and floor are all 0, so the outputs must be the rounded means and not the result of
  // 0 / 0.
  const float means[] = {0.5f, 1.5f, 2.5f, -7, 40000, NAN}, variances[6] = {};
  const int16_t src[6] = {};
  std::array<uint8_t, 6> bytes;
  std::array<int16_t, 6> shorts;
  WienerOutputRow_8u_C1_Sse2(src, means, variances, bytes.data(), 0, 6);
  WienerOutputRow_16s_C1_Sse2(src, means, variances, shorts.data(), 0, 6);
  EXPECT_EQ(bytes, (std::array<uint8_t, 6>{0, 2, 2, 0, 255, 0}));
  // NaN becomes the lowest value of the element type: 0 for bytes, but -32768 here.
  EXPECT_EQ(shorts, (std::array<int16_t, 6>{0, 2, 2, -7, 32767, -32768}));
}

// The rows are short enough for float sums to be exact. They are read from the last one up, at any address.
template <class Element>
void expectTotals(const std::vector<Build<WienerRowSums>>& builds, int stride, int channels) {
  for (const auto& build : RunnableBuilds(builds)) {
    // Successive widths leave different remainders after the blocks of a vector loop. Even 40
    // values of -32768 reach only 1310720 in size, below 2^24, so exact equality can be asked of
    // float sums.
    for (int width = 1; width <= 40; ++width) {
      const int height = RandomInt(1, 3), count = width * stride;
      const std::vector<Element> values = randomElements<Element>(count * height);
      std::vector<double> expected(channels);
      for (size_t i = 0; i < values.size(); ++i) {
        if (int(i) % stride < channels) expected[i % stride] += values[i];
      }
      const Guarded src(values, RandomInt(0, 15));
      const Guarded<double> sums(channels);
      // Starts at the last row with a negative step, given in bytes.
      build.call(src.data() + (height - 1) * count, -count * int(sizeof(Element)), width, height, sums.data());
      ASSERT_EQ(sums.contents(), expected) << build.name << ", width " << width;
    }
  }
}

TEST(WienerRowSums, AddEveryElementOnceInEveryFormat) {
#define SUMS(type, layout, build) BUILD_OF(build, WienerRowSums_##type##_##layout##_##build)
#define CHECK_SUMS(type, layout)                                                                                 \
  expectTotals<Element_##type>({SUMS(type, layout, Sse2), SUMS(type, layout, Ssse3), SUMS(type, layout, Sse41)}, \
                               layout::kStride, layout::kChannels);
  FOR_EACH_WIENER_FORMAT(CHECK_SUMS)
  expectTotals<float>({SUMS(32f, C4, Avx)}, 4, 4);
  expectTotals<float>({SUMS(32f, AC4, Avx)}, 4, 3);
}

TEST(WienerRowSums, IntegerTotalsPassThirtyTwoBits) {
  const std::vector<int16_t> row(65536, -32768);
  double sum = 0;
  // The step of 0 reads the same row three times. Each pass adds 65536 * -32768 = -2^31, so one
  // row just fits 32 bits and three do not.
  WienerRowSums_16s_C1_Sse2(row.data(), 0, 65536, 3, &sum);
  EXPECT_EQ(sum, -3 * 0x1p31);
}

// A 1 that is added to 2^24 in single precision is lost, so these totals tell which values shared a lane.
TEST(WienerRowSums, FloatLanesDependOnTheLayoutAndForOneChannelOnTheAddress) {
  const auto onesKept = [](WienerRowSums* kernel, int stride, std::vector<float> channel, size_t offset) {
    std::vector<float> row(channel.size() * stride);
    for (size_t x = 0; x < channel.size(); ++x) row[x * stride] = channel[x];
    double sums[4];
    kernel(Guarded(row, offset).data(), 0, channel.size(), 1, sums);
    // The difference is taken in double, so a kept 1 shows. The exact total would leave 3 for the
    // first two cases below and 2 for the others.
    return sums[0] - 0x1p24;
  };
  // Here the 1 meets 2^24 and is lost, while the 2 is kept. Adding strictly in order would give 4,
  // because 2^24 + 3 is a tie that rounds up.
  EXPECT_EQ(onesKept(WienerRowSums_32f_C1_Sse2, 1, {0x1p24f, 2, 1}, 0), 2);
  EXPECT_EQ(onesKept(WienerRowSums_32f_C1_Sse2, 1, {0x1p24f, 2, 1}, 12), 3);
  EXPECT_EQ(onesKept(WienerRowSums_32f_C1_Sse2, 1, {0x1p24f, 0, 0, 0, 0, 0, 0, 0, 1, 0, 0, 0, 1}, 0), 2);
  // At an odd address the values 8 and 12 places on share a lane with the first, and both are
  // lost.
  EXPECT_EQ(onesKept(WienerRowSums_32f_C1_Sse2, 1, {0x1p24f, 0, 0, 0, 0, 0, 0, 0, 1, 0, 0, 0, 1}, 1), 0);
  EXPECT_EQ(onesKept(WienerRowSums_32f_C3_Sse2, 3, {0x1p24f, 0, 1, 0, 0, 0, 1}, 0), 2);
  EXPECT_EQ(onesKept(WienerRowSums_32f_C4_Sse2, 4, {0x1p24f, 0, 1, 0, 0, 0, 1}, 0), 0);
}

TEST(WienerChannelSums, OnlyHintTwoAddsInDoubleAndEachBuildInItsOwnOrder) {
  for (const auto& build : ALL_BUILDS(WienerChannelSums_32f_AC4)) {
    SCOPED_TRACE(build.name);
    // The total of a large first value and ones, less that value.
    const auto onesKept = [&](float first, int width, int hint) {
      std::vector<float> row(4 * width, 1);
      row[0] = first;
      double sums[3];
      EXPECT_EQ(build.call(row.data(), 0, width, 1, sums, hint), StatusOk);
      EXPECT_EQ(sums[2], width);
      return sums[0] - first;
    };
    // Single precision loses both ones after 2^24, while double keeps them.
    for (const int hint : {-1, 0, 1, 2, 3}) EXPECT_EQ(onesKept(0x1p24f, 3, hint), hint == 2 ? 2 : 0);
    EXPECT_EQ(onesKept(0x1p53f, 4, 2), build.rules == Rules::Ssse3 ? 2 : 0);
    // Of the 15 ones after 2^53, those that share a running total with it are lost. Two totals of
    // eight pixels keep 8, and four totals of four keep 12.
    EXPECT_EQ(onesKept(0x1p53f, 16, 2), build.rules == Rules::Avx ? 12 : 8);
  }
}

TEST(WienerNoiseAccumulate, GivesMeansOrWritesNothing) {
  // One pixel wide and two rows high. The fourth channel is NaN, which would spoil a mean that
  // took it in.
  const float image[] = {1, 2, 3, NAN, 3, 6, 9, NAN};
  for (const auto& build : ALL_BUILDS(WienerNoiseAccumulate)) {
    std::array<double, 3> means;
    EXPECT_EQ(build.call(image, 16, 1, 2, means.data(), WienerSumFast), StatusOk);
    // The width is 0 as well, so a null pointer must be reported before a bad size.
    EXPECT_EQ(build.call(image, 16, 0, 2, nullptr, WienerSumFast), StatusNullPointer);
    EXPECT_EQ(build.call(nullptr, 16, 0, 2, means.data(), WienerSumFast), StatusNullPointer);
    EXPECT_EQ(build.call(image, 16, 1, 0, means.data(), WienerSumFast), StatusBadSize);
    // Compared after the failing calls, so it also shows that they left the means of the first
    // call alone: (1 + 3) / 2 = 2, and so on.
    EXPECT_EQ(means, (std::array<double, 3>{2, 4, 6}));
  }
}

}  // namespace
}  // namespace vantrel
