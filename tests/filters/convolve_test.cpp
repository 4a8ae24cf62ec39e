// Convolution: the primitive on its paths, and the kernels that it doesn't use.
#include "primitives/filters/convolve/convolve.h"

#include <bit>

#include "primitives/filters/filters.h"
#include "tests/filters/images.h"

namespace vantrel {
namespace {

// Holds convolution against plain wrapping sums, first as the whole primitive and then kernel by
// kernel. expectConvolution draws a size and an anchor and runs each build of FilterConvolve on
// the same source. The kernel tests pack their weights into blocks with pairsOf or groupsOf, take
// the expected sums from weighted, and pass both to a row or column function. The last tests cover
// the step from sums to pixels, where saturation and rounding matter.
std::vector<int32_t> randomWeights(int32_t count, int32_t low, int32_t high) {
  std::vector<int32_t> weights(count);
  for (int32_t& weight : weights) weight = RandomInt(low, high);
  return weights;
}

// The number of weights must be a multiple of kernelW, since the height comes from dividing by it.
void expectConvolution(const std::vector<int32_t>& kernel, int32_t kernelW, int32_t divisor, int32_t width) {
  const int32_t kernelH = int32_t(kernel.size()) / kernelW, height = RandomInt(1, 3);
  // The range runs one past each end, so the anchor may lie outside the kernel.
  const int32_t anchorX = RandomInt(-1, kernelW), anchorY = RandomInt(-1, kernelH);
  // The mirrored kernel reads only to the left and up, so the right and bottom sides need no
  // border.
  const TestImage<uint8_t> src(width, height, kAC4, {kernelW - 1, kernelH - 1, 0, 0});
  // Moving the source back by the anchor cancels it: for anchorX = 2 the pointer starts 8 bytes
  // earlier. The expected pixels therefore don't depend on the anchor.
  const uint8_t* anchored = src.data() - anchorY * src.step() - 4 * anchorX;
  const auto expected = [&](int32_t x, int32_t y, int32_t c) {
    // Unsigned, because a signed sum that overflows would be undefined, while this one wraps as
    // the test needs.
    uint32_t sum = 0;
    for (int32_t i = 0; i < kernelW * kernelH; ++i) {
      sum += uint32_t(kernel[i]) * src.at(x - i % kernelW, y - i / kernelW, c);
    }
    // A positive power of two has its own integer rounding. Other divisors, negative ones
    // included, give a float that is rounded in the current mode and then limited to a byte.
    if (divisor > 0 && std::has_single_bit(uint32_t(divisor))) return Quotient<uint8_t>(int32_t(sum), divisor);
    return uint8_t(std::clamp(std::nearbyint(Quotient<float>(int32_t(sum), divisor)), 0.0f, 255.0f));
  };
  for (const auto& build : FIVE_BUILDS(FilterConvolve)) {
    const TestImage<uint8_t> dst(width, height);
    EXPECT_TRUE(dst.becomes(expected,
                            [&] {
                              EXPECT_EQ(build.call(anchored, src.step(), dst.data(), dst.step(), width, height,
                                                   kernel.data(), kernelW, kernelH, anchorX, anchorY, divisor),
                                        StatusOk);
                            }))
        << build.name << ", " << kernelW << " x " << kernelH << " over " << divisor;
  }
}

TEST(FilterConvolve, AppliesTheMirroredKernel) {
  for (const int32_t width : kTestWidths) {
    for (const int32_t divisor : {1, 2, 3, 6, 64, -1, -2, -6}) {
      // The weights lean towards the sign of the divisor, from -1 to 3 for a positive one and -3
      // to 1 for a negative one in the 3-wide kernel. Otherwise many quotients would be negative
      // and end as 0, where errors don't show.
      const int32_t kernelW = RandomInt(1, 9), cells = kernelW * RandomInt(1, 4), sign = divisor < 0 ? -1 : 1;
      expectConvolution(randomWeights(9, sign - 2, sign + 2), 3, divisor, width);
      expectConvolution(randomWeights(cells, sign - 3, sign + 3), kernelW, divisor, width);
    }
    expectConvolution({32766, -32767, 32766, 32766, 1, 2}, 3, 1 << 16, width);  // the last weights that fit
    // Three of these weights don't fit in 16 signed bits.
    expectConvolution({32768, 5, -40000, 70000}, 4, 70001, width);
    expectConvolution(randomWeights(9, INT32_MIN, INT32_MAX), 3, 1 << 23, width);  // sums that wrap
  }
}

TEST(FilterConvolve, TakesItsShortcutOnlyForSmallSymmetricKernels) {
  for (const int32_t width : kTestWidths) {
    for (const int32_t divisor : {1, 2, 7, 256, 512, 1 << 20, -1, -6, INT32_MIN}) {
      const auto w = randomWeights(4, -9, 14);
      // The rows read the same from left to right and from top to bottom.
      std::vector kernel = {w[0], w[1], w[0], w[2], w[3], w[2], w[0], w[1], w[0]};
      expectConvolution(kernel, 3, divisor, width);
      // One more in any cell but the centre, number 4, breaks that symmetry.
      ++kernel[RandomInt(0, 8)];
      expectConvolution(kernel, 3, divisor, width);
      // 128 * 255 = 32640 fits in a signed 16-bit sum, 129 * 255 = 32895 doesn't.
      for (const int32_t centre : {127, -127, 128, 129, INT32_MIN}) {  // around the end of 16-bit sums
        expectConvolution({0, 0, 0, 0, centre, 0, 0, 0, 0}, 3, divisor, width);
      }
    }
  }
}

TEST(FilterConvolve, WorksWithoutMemory) {
  const AllocationWatch watch(0);
  expectConvolution(randomWeights(15, -3, 5), 5, 6, 17);
  // The first request covers 15 weights and 17 pixels at 16 bytes each. It's refused, yet
  // expectConvolution still demands StatusOk and the right pixels.
  EXPECT_EQ(watch.requests.at(0), 16 * (15 + 17));
}

TEST(FilterConvolve, RefusesInOrder) {
  uint8_t src[8] = {}, dst[4];
  const int32_t kernel[2] = {};
  for (const auto& build : FIVE_BUILDS(FilterConvolve)) {
    // The first three calls also break the rule that the following call tests, which fixes the
    // order of the checks.
    EXPECT_EQ(build.call(src, 8, dst, 4, 0, 1, nullptr, 2, 1, 1, 0, 1), StatusNullPointer);
    EXPECT_EQ(build.call(src, 8, dst, 4, 1, 1, kernel, 2, 0, 1, 0, 0), StatusBadSize);
    EXPECT_EQ(build.call(src, 7, dst, 4, 1, 1, kernel, 2, 1, 1, 0, 0), StatusDivisorZero);
    EXPECT_EQ(build.call(src, 7, dst, 4, 1, 1, kernel, 2, 1, 1, 0, 1), StatusBadStep);
    EXPECT_EQ(build.call(src, 8, dst, 3, 1, 1, kernel, 2, 1, 1, 0, 1), StatusBadStep);
    // 2^30 pixels of 4 bytes are 2^32 bytes, which would wrap to 0 in 32 bits and then pass for a
    // row that fits.
    EXPECT_EQ(build.call(src, 8, dst, 4, 1 << 30, 1, kernel, 2, 1, 1, 0, 1), StatusBadStep);
    EXPECT_EQ(build.call(src, 8, dst, 4, 1, 1, kernel, 2, 1, 1, 0, 1), StatusOk);
  }
}

// Four copies of the pair fill the eight lanes, so that four sums can use the same two weights.
// Both must fit in 16 bits, or the casts change them.
ConvolveWeightBlock blockOf(int32_t first, int32_t second) {
  const int16_t a = int16_t(first), b = int16_t(second);
  return {{a, b, a, b, a, b, a, b}};
}

// An odd last weight is paired with 0, so 5 weights make the blocks (w0, w1), (w2, w3) and (w4,
// 0).
std::vector<ConvolveWeightBlock> pairsOf(const std::vector<int32_t>& weights) {
  std::vector<ConvolveWeightBlock> blocks;
  for (size_t t = 0; t < weights.size(); t += 2) {
    blocks.push_back(blockOf(weights[t], t + 1 < weights.size() ? weights[t + 1] : 0));
  }
  return blocks;
}

// The wrapping sum of weights[t] x src(x + t dx, y + t dy).
template <class T>
auto weighted(const TestImage<T>& src, const std::vector<int32_t>& weights, int32_t dx, int32_t dy) {
  // The lambda refers to src and weights, so both must outlive it; dx and dy are copied.
  return [&, dx, dy](int32_t x, int32_t y, int32_t c) {
    uint32_t sum = 0;
    for (int32_t t = 0; t < std::ssize(weights); ++t) sum += weights[t] * src.at(x + t * dx, y + t * dy, c);
    return int32_t(sum);
  };
}

template <class T>
void expectAccumulation(const std::vector<Build<ConvolveRow<T>>>& builds, PixelFormat format) {
  for (const auto& build : builds) {
    for (const int32_t width : kTestWidths) {
      // A rowIndex of 0 stores the sums and any other adds to what is there.
      const int32_t taps = RandomInt(3, 13), rowIndex = RandomInt(0, 2);
      const auto weights = randomWeights(taps, -32767, 32766);
      const TestImage<T> src(width, 1, format, {0, 0, taps - 1, 0});
      const TestImage<int32_t> sums(width, 1, format);
      // Refers to what sums held before the call, as the kernel works in place.
      const auto expected = [&](int32_t x, int32_t y, int32_t c) {
        return int32_t(uint32_t(weighted(src, weights, 1, 0)(x, y, c)) + (rowIndex ? sums.at(x, y, c) : 0));
      };
      EXPECT_TRUE(sums.becomes(expected, [&] {
        build.call(src.data(), sums.data(), width, pairsOf(weights).data(), taps, rowIndex);
      })) << build.name;
    }
  }
}

TEST(ConvolveKernels, StoreOrAddAlongARow) {
  expectAccumulation<uint8_t>(FIVE_BUILDS(ConvolveRowAccumulate_8u_C1), kC1);
  expectAccumulation<uint8_t>(FIVE_BUILDS(ConvolveRowAccumulate_8u_C3), kC3);
  expectAccumulation<uint8_t>(FIVE_BUILDS(ConvolveRowAccumulate_8u_AC4), kC4);
  expectAccumulation<int16_t>(FIVE_BUILDS(ConvolveRowAccumulate_16s_C1), kC1);
}

// Cuts the weights into groups of four, with up to five in the last, and writes n + 1 overlapping
// pairs for a group of n. Six weights give (0, w0), (w0, w1), (w1, w2), (w2, w3), (w3, 0), then
// (0, w4), (w4, w5), (w5, 0). Thus one pair of source rows serves two results a row apart: rows 0
// and 1 take (w0, w1) for the upper and (0, w0) for the lower.
std::vector<ConvolveWeightBlock> groupsOf(const std::vector<int32_t>& weights) {
  std::vector<ConvolveWeightBlock> blocks;
  for (size_t begin = 0, end; begin < weights.size(); begin = end) {
    end = weights.size() - begin <= 5 ? weights.size() : begin + 4;
    for (size_t t = begin; t <= end; ++t) {
      blocks.push_back(blockOf(t > begin ? weights[t - 1] : 0, t < end ? weights[t] : 0));
    }
  }
  return blocks;
}

TEST(ConvolveKernels, RunDownOneOrTwoRows) {
  for (int32_t taps = 3; taps <= 13; ++taps) {
    const int32_t count = 5 + 2 * taps;
    const auto weights = randomWeights(taps, -32767, 32766);
    // One row more than the weights, for the second row of the pair kernel.
    const TestImage<uint8_t> src(count, taps + 1, kC1);
    for (const auto& build : FIVE_BUILDS(ConvolveColumn_8u)) {
      const TestImage<int32_t> sums(count, 1, kC1);
      EXPECT_TRUE(sums.becomes(weighted(src, weights, 0, 1), [&] {
        build.call(src.data(), sums.data(), count, pairsOf(weights).data(), taps, 1, src.step());
      })) << build.name;
    }
    for (const auto& build : FIVE_BUILDS(ConvolveColumnPair_8u)) {
      const TestImage<int32_t> sums(count, 2, kC1);
      const auto run = [&](int32_t n) {
        build.call(src.data(), sums.data(), n, groupsOf(weights).data(), taps, 1, src.step(), sums.step());
      };
      // Fewer than 8 columns leave the sums alone here, while the smallest full count, 11, is done
      // to its end.
      EXPECT_TRUE(sums.survives([&] { run(7); }));
      EXPECT_TRUE(sums.becomes(weighted(src, weights, 0, 1), [&] { run(count); })) << build.name << ", " << taps;
    }
  }
}

TEST(ConvolveKernels, SaturateTheLargestSums) {
  // 2147483584 lies halfway between two floats and goes to the even one, 2^31. Converted back to
  // int32_t by SSE, that would turn negative and end as 0 instead of 255.
  const int32_t sums[16] = {INT32_MAX, 2147483584, INT32_MIN};  // as floats the first two are 2^31
  for (const auto& build : FIVE_BUILDS(ConvolveRowScale_8u)) {
    for (const int32_t count : {3, 16}) {
      for (const int32_t shift : {0, 1, 8}) {
        // With a count of 3 the rest stays unset, so only three bytes are compared.
        uint8_t bytes[16];
        build.call(sums, count, bytes, 1, shift);
        EXPECT_EQ((std::array{bytes[0], bytes[1], bytes[2]}), (std::array<uint8_t, 3>{255, 255, 0})) << build.name;
      }
    }
  }
}

TEST(ConvolveKernels, ScaleTo16Bits) {
  const int32_t sums[] = {80000, -80000, 1, 3, 5, -1, -3};
  // Both pairs halve the sums. Ties go to the even number: 3 becomes 1.5 and then 2, but 5 becomes
  // 2.5 and also 2.
  for (const auto& [scale, shift] : {std::pair{0.5f, 0}, {1.0f, 1}}) {
    for (const auto& build : FIVE_BUILDS(ConvolveRowScale_16s)) {
      std::array<int16_t, 7> result;
      build.call(sums, 7, result.data(), scale, shift);
      EXPECT_EQ(result, (std::array<int16_t, 7>{32767, -32768, 0, 2, 2, 0, -2})) << build.name;
    }
    if (!ProcessorRuns(Rules::Ssse3)) continue;
    std::array<int16_t, 8> pixels = {9, 9, 9, 9, 9, 9, 9, 9};
    ConvolveRowScale_16s_AC4_Ssse3b(sums, 7, pixels.data(), scale, shift);
    // The fourth value of a pixel keeps its 9, and the sum in its place, 3, is passed over.
    EXPECT_EQ(pixels, (std::array<int16_t, 8>{32767, -32768, 0, 9, 2, 0, -2, 9}));
  }
}

}  // namespace
}  // namespace vantrel
