// Every entry of every interior table against a plain reference, and the roundings that tell the families apart.
#include <algorithm>
#include <cmath>
#include <set>

#include "tests/resize/interior_call.h"

namespace vantrel {
using FixedBlend = void(uint16_t* dstRow, ptrdiff_t count, const uint16_t* rowWeight, const uint16_t* const* rows);
FixedBlend ResizeLinearBlendRowsFixed_16u_Sse2;
PER_BUILD(FixedBlend, ResizeLinearBlendRowsQ14_16u);
using ByteCombine = void(uint8_t* dstRow, ptrdiff_t count, const float* fraction, const float* const* rows);
PER_BUILD(ByteCombine, ResizeCubicNewtonCombineRowsCore_8u_AC4);
}  // namespace vantrel

namespace vantrel::interior_test {
namespace {

// Floats and doubles share the range of signed words. For them it only bounds the random source
// values and scales the tolerance, since reference() clamps integer formats alone.
std::pair<int32_t, int32_t> rangeOf(const Format& format) {
  if (format.type == Resize_8u) return {0, 255};
  return format.type == Resize_16u ? std::pair(0, 65535) : std::pair(-32768, 32767);
}

// Positions that advance by `least` to `most` source pixels. The first and the last tap touch the source's ends; for
// Lanczos3Alt the positions themselves do, but for up to two pixels before the first.
Axis randomAxis(const Format& format, int32_t count, int32_t least, int32_t most, bool onPixels = false) {
  const bool toEdges = format.family == Lanczos3Alt;
  Axis axis;
  axis.before = toEdges ? RandomInt(0, 2) : 0;
  // The first tap lies tapsBefore() pixels before its position, so starting there puts it on pixel
  // 0. Lanczos3Alt starts at 0 to 2 instead, where taps may fall off the source.
  axis.pixels = {toEdges ? axis.before : format.tapsBefore()};
  while (axis.size() < count) axis.pixels.push_back(axis.pixels.back() + RandomInt(least, most));
  // Counts the last position, then room for the taps after it: with four taps, one of them before,
  // a last position of 5 reads up to pixel 7 and the source is 8 wide. Lanczos3Alt gets no such
  // room.
  axis.srcSize = axis.pixels.back() + 1 + (toEdges ? 0 : format.taps() / 2);
  for (int32_t i = 0; i < count * (format.takesFractions() ? 1 : format.taps()); ++i) {
    // A third of the fractions come from this list: both ends and the surroundings of one half.
    // Every fraction is a multiple of 1/16384, so a float or a 14-bit fixed-point weight holds it
    // exactly.
    constexpr int32_t kTelling[] = {0, 8191, 8192, 8193, 16384};
    const int32_t fraction = RandomInt(0, 2) ? RandomInt(0, 16384) : kTelling[RandomInt(0, 4)];
    // Explicit weights run from about -0.24 to 0.67 and need not add up to one, so sums can leave
    // the type's range and reach the final clamp. onPixels affects only families that take
    // fractions.
    axis.weights.push_back(!format.takesFractions() ? RandomInt(-4000, 11000) / 16384.0
                           : onPixels               ? 0
                                                    : fraction / 16384.0);
  }
  return axis;
}

Numbers tapWeights(const Format& format, const Axis& axis, int32_t i) {
  if (!format.takesFractions()) {
    const auto first = axis.weights.begin() + i * format.taps();
    return {first, first + format.taps()};
  }
  const double f = axis.weights[i];
  if (format.family == Nearest) return {1};
  if (format.family != CubicNewton) return {1 - f, f};
  // The cubic through neighbours at -1, 0, 1 and 2, evaluated at f. At f = 0.25 the weights are
  // -0.0546875, 0.8203125, 0.2734375 and -0.0390625; they add up to 1, and pixels of 10, 20, 30
  // and 40 give 22.5.
  return {-f * (f - 1) * (f - 2) / 6, (f + 1) * (f - 1) * (f - 2) / 2, -(f + 1) * f * (f - 2) / 2,
          (f + 1) * f * (f - 1) / 6};
}

// Exact for the fixed-point families; not rounded for the others.
double reference(const Call& call, int32_t column, int32_t row, int32_t channel) {
  const Format& format = call.format;
  const auto pixel = [&](const Axis& axis, int32_t i, int32_t tap) {
    return std::clamp(axis.pixels[i] - format.tapsBefore() + tap, 0, axis.srcSize - 1);
  };
  // Rounds to a multiple of 1 / steps with halves going up, so -2.5 becomes -2. Families without
  // fixed point keep the value, and the tolerance of the comparison covers their rounding.
  const auto roundTo = [&](double value, double steps) {
    return format.fixedPoint() ? std::floor(value * steps + 0.5) / steps : value;
  };
  const Numbers wx = tapWeights(format, call.x, column), wy = tapWeights(format, call.y, row);
  double sum = 0;
  for (int32_t j = 0; j < format.taps(); ++j) {
    const double* srcRow = &call.src[pixel(call.y, row, j) * call.x.srcSize * format.stride];
    double filtered = 0;
    for (int32_t i = 0; i < format.taps(); ++i) {
      filtered += wx[i] * srcRow[pixel(call.x, column, i) * format.stride + channel];
    }
    // Each row is rounded before the rows are mixed, and the result depends on it. Bytes keep
    // 1/64: between 10 and 11 at 8191/16384 a row gives 10.49994, which becomes 10.5, and two such
    // rows give 11 where a single rounding would give 10.
    sum += wy[j] * roundTo(filtered, format.type == Resize_8u ? 64 : 1);
  }
  const auto [low, high] = rangeOf(format);
  return format.holdsIntegers() ? std::clamp<double>(roundTo(sum, 1), low, high) : sum;
}

Call withRandomSource(Call call) {
  const auto [low, high] = rangeOf(call.format);
  call.src.resize(call.x.srcSize * call.y.srcSize * call.format.stride);
  for (double& value : call.src) value = RandomInt(0, 3) ? RandomInt(low, high) : RandomInt(0, 1) ? low : high;
  return call;
}

void expectReferenceResult(const Call& call) {
  const Format& format = call.format;
  const auto [low, high] = rangeOf(format);
  Numbers expected;
  for (int32_t i = 0; i < call.x.size() * call.y.size() * format.stride; ++i) {
    const int32_t pixel = i / format.stride, channel = i % format.stride;
    expected.push_back(channel < format.channels
                           ? reference(call, pixel % call.x.size(), pixel / call.x.size(), channel)
                           : kUnwritten);
  }
  // The allowed error grows with the range: bytes get 0.00051 for the arithmetic plus 0.5 for
  // rounding, words 0.13 plus 0.5. Nearest and the fixed-point families must match exactly.
  const double noise = (high - low) * (format.type == Resize_64f ? 1e-14 : 2e-6);
  const double tolerance = format.family == Nearest || format.fixedPoint() ? 0 : noise + 0.5 * format.holdsIntegers();
  for (const Table* table : RunnableTables()) {
    const Numbers actual = call.run(*table);
    for (size_t i = 0; i < expected.size(); ++i) {
      ASSERT_NEAR(actual[i], expected[i], tolerance)
          << table->name << " entry " << format.entry() << ", stride " << format.stride << ", " << call.x.size()
          << " columns, element " << i;
    }
  }
}

std::vector<Format> allFormats() {
  std::vector<Format> formats;
  for (Family family : {Nearest, LinearAlt, Linear, CubicNewton, Cubic, Lanczos3Alt, Lanczos3}) {
    for (ResizeDataType type : {Resize_8u, Resize_16u, Resize_32f, Resize_16s, Resize_64f}) {
      for (auto [stride, channels] : {std::pair(1, 1), {3, 3}, {4, 3}, {4, 4}}) {
        if (const Format format{family, type, stride, channels}; format.entry() >= 0) formats.push_back(format);
      }
    }
  }
  return formats;
}

// Of source and destination: tight rows, and negative and odd steps on either side.
constexpr std::pair<RowLayout, RowLayout> kLayouts[] = {{{}, {}}, {{1, true}, {3, false}}, {{5, false}, {1, true}}};

TEST(ResizeInterior, EveryEntryMatchesTheReference) {
  const struct {
    int32_t width, height, least, most;
  } kShapes[] = {{1, 1, 0, 0}, {2, 3, 1, 1}, {19, 14, 0, 1}, {16, 9, 1, 2}, {7, 12, 0, 7}};
  std::set<int32_t> entries;
  for (const Format& format : allFormats()) {
    entries.insert(format.entry());
    for (const auto& [width, height, least, most] : kShapes) {
      for (const auto& [src, dst] : kLayouts) {
        const Axis x = randomAxis(format, width, least, most), y = randomAxis(format, height, least, most);
        expectReferenceResult(withRandomSource({format, x, y, {}, src, dst}));
      }
    }
  }
  // The set counts distinct entries, so an entry that none of allFormats() reaches fails here
  // rather than going untested.
  EXPECT_EQ(entries.size(), InteriorEntryCount);
}

TEST(ResizeInterior, LinearBytesAreCopiedOnlyWhereEveryPixelLiesOnOne) {
  for (const Format& format : allFormats()) {
    if (format.family != Linear || format.type != Resize_8u) continue;
    const Call copy = {format,   randomAxis(format, 21, 1, 1, true), randomAxis(format, 5, 0, 3, true), {}, {1, true},
                       {2, true}};
    Call lastColumnBetween = copy, lastRowBetween = copy, columnRepeated = copy;
    lastColumnBetween.x.weights.back() = lastRowBetween.y.weights.back() = 0.25;
    // Column 10 now repeats column 9, and column 11 lies two pixels further on. All fractions stay
    // 0, so only the positions show that the row can't be copied whole.
    --columnRepeated.x.pixels[10];
    for (const Call& call : {copy, lastColumnBetween, lastRowBetween, columnRepeated}) {
      expectReferenceResult(withRandomSource(call));
    }
  }
}

TEST(ResizeInterior, LinearPixelsShrinkInOnePassAtEveryWidth) {
  const Format format = {Linear, Resize_8u, 4, 4};
  for (int32_t width = 1; width <= 13; ++width) {
    for (const auto& [src, dst] : kLayouts) {
      const Axis x = randomAxis(format, width, 0, 3), y = randomAxis(format, 9, 2, 3);
      expectReferenceResult(withRandomSource({format, x, y, {}, src, dst}));
    }
  }
}

TEST(ResizeInterior, ShrinkingMissesNoByteOfANearlyBlankImage) {
  // Columns pair up at 0.5 and rows at 0.25 and 0.75, so each source byte has a weight. A lit byte
  // in the first row adds 255 x 0.5 x 0.75 = 95.6, one in the second 31.9.
  const Axis x = {10, {0, 2, 4, 6, 8}, Numbers(5, 0.5)}, y = {4, {0, 2}, {0.25, 0.75}};
  for (size_t lit = 0; lit < 10 * 4 * 4; ++lit) {
    Call call = {{Linear, Resize_8u, 4, 4}, x, y, Numbers(10 * 4 * 4)};
    call.src[lit] = 255;
    expectReferenceResult(call);
  }
}

TEST(ResizeInterior, Lanczos3AltRepeatsTheEdgesOfTinySources) {
  for (const Format& format : allFormats()) {
    if (format.family != Lanczos3Alt) continue;
    for (int32_t size = 1; size <= 7; ++size) {
      // The sizes add up to 8, so a tiny width meets a larger height and the reverse. A source one
      // pixel wide takes all horizontal taps.
      const Axis x = randomAxis(format, size, 1, 1), y = randomAxis(format, 8 - size, 1, 1);
      expectReferenceResult(withRandomSource({format, x, y}));
    }
  }
}

TEST(ResizeInterior, NearestKeepsEveryBit) {
  const uint64_t src[] = {0x7FF0000000000001, 0x8000000000000000};  // a signalling NaN and -0
  const int32_t xIndex[] = {1, 0, 0}, yIndex[] = {0};
  for (const Table* table : RunnableTables()) {
    // Compared as integers, since as doubles a NaN differs from itself and -0 equals 0.
    std::vector<uint64_t> dst(3);
    table->entries[InteriorNearest_64f_C1](
        {.pSrc = src, .pDst = dst.data(), .width = 3, .height = 1, .yIndex = yIndex, .xIndex = xIndex});
    EXPECT_EQ(dst, std::vector({src[1], src[0], src[0]})) << table->name;
  }
}

// Every row pass and combine pass gets the width as its count. All buffers start in the middle of their blocks.
TEST(ResizeInterior, ACountBelowOneWritesNothing) {
  const std::vector<int32_t> zeros(512);
  const std::vector<uint8_t> oldDst = RandomBytes(2048), oldWork = RandomBytes(2048);
  const int32_t* zero = &zeros[256];
  for (const Table* table : RunnableTables()) {
    for (const Format& format : allFormats()) {
      // Counted backwards from the middle, 17 pixels of four doubles take 544 bytes, well inside
      // the 1024 on either side, so a stray write shows in the comparison.
      for (const int32_t width : {0, -1, -5, -17}) {
        std::vector<uint8_t> dst = oldDst, work = oldWork;
        ResizeInterior interior = {.pSrc = zero,
                                   .pDst = &dst[1024],
                                   .width = width,
                                   .height = 1,
                                   .yIndex = zero,
                                   .xIndex = zero,
                                   .yWeights = zero,
                                   .xWeights = zero,
                                   .stride = format.stride,
                                   .channels = format.channels};
        std::ranges::fill(interior.workRows, &work[1024]);
        table->entries[format.entry()](interior);
        EXPECT_TRUE(dst == oldDst && work == oldWork)
            << table->name << " entry " << format.entry() << ", stride " << format.stride << ", width " << width;
      }
    }
  }
}

// `width` equal columns, each with these source rows under its taps, and the fraction or weights of the one row.
Numbers combine(const Table& table, const Format& format, int32_t width, const Numbers& rows, const Numbers& weights) {
  // Each source row holds a single value, so the row pass hands it on and the result shows only
  // how the rows are combined. Every column sits where its first tap is pixel 0.
  Call call = {format,
               {format.taps(), std::vector(width, format.tapsBefore()), {}},
               {format.taps(), {format.tapsBefore()}, weights},
               {}};
  for (int32_t i = 0; i < width * (format.takesFractions() ? 1 : format.taps()); ++i) {
    // Explicit weights put 1 on the position's own pixel and 0 elsewhere; with one tap before,
    // four taps get 0, 1, 0, 0. Where fractions are stored this gives 0.
    call.x.weights.push_back(!format.takesFractions() && i % format.taps() == format.tapsBefore());
  }
  for (double value : rows) call.src.insert(call.src.end(), format.taps() * format.stride, value);
  return call.run(table);
}

TEST(ResizeInterior, HalvesRoundByFamily) {
  const struct {
    Format format;
    Numbers rows, weights;
    // `plain` is what kPlain gives, `expected` what the other tables give. They differ on Cubic
    // bytes, for instance, where 2.5 becomes 2 by rounding to even but 3 in kPlain.
    double expected, plain;
  } kCases[] = {
      {{Linear, Resize_16u}, {1000, 1001}, {0.5}, 1001, 1001},
      {{Linear, Resize_16s}, {-3, -2}, {0.5}, -3, -3},
      {{LinearAlt, Resize_16s}, {-3, -2}, {0.5}, -2, -2},
      {{LinearAlt, Resize_32f}, {3, 3}, {0.1}, 2.9999998f, 3},
      {{CubicNewton, Resize_8u}, {10, 20, 30, 40}, {0.25}, 23, 23},
      {{Cubic, Resize_8u}, {0, 2, 3, 0}, {0, 0.5, 0.5, 0}, 2, 3},
      {{Cubic, Resize_16u}, {0, 3, 4, 0}, {0, 0.5, 0.5, 0}, 4, 4},
      {{Cubic, Resize_16s}, {0, -2, -3, 0}, {0, 0.5, 0.5, 0}, -2, -3},
      {{Lanczos3, Resize_8u}, {0, 0, 2, 3, 0, 0}, {0, 0, 0.5, 0.5, 0, 0}, 3, 3},
      {{Lanczos3, Resize_8u}, {0, 0, 1, 0, 0, 0}, {0, 0, 2.4999998, 0, 0, 0}, 3, 2},
      {{Lanczos3, Resize_16s}, {0, 0, -2, -3, 0, 0}, {0, 0, 0.5, 0.5, 0, 0}, -3, -3},
      {{Lanczos3, Resize_16s}, {0, 0, -5, 0, 0, 0}, {0, 0, 1, 0, 0, 0}, -5, -5},
  };
  for (const Table* table : RunnableTables()) {
    for (const auto& [format, rows, weights, expected, plain] : kCases) {
      EXPECT_EQ(combine(*table, format, 19, rows, weights), Numbers(19, table == &kPlain ? plain : expected))
          << table->name << " entry " << format.entry();
    }
  }
}

// Weighing both rows computes 3 x 0.9 + 3 x 0.1 in floats and ends at 2.9999998. Adding a fraction
// of the difference to the first row gives exactly 3, as the difference is 0. Of the two formats
// here, kAvx weighs both rows only for the one with four channels.
TEST(ResizeInterior, OnlyAvxWeighsBothLinearRowsOfFloats) {
  for (const Table* table : RunnableTables()) {
    EXPECT_EQ(combine(*table, {Linear, Resize_32f, 4, 4}, 1, {3, 3}, {0.1})[0], table == &kAvx ? 2.9999998f : 3)
        << table->name;
    EXPECT_EQ(combine(*table, {Linear, Resize_32f, 4, 3}, 1, {3, 3}, {0.1})[0], 3) << table->name;
  }
}

TEST(ResizeInterior, CubicNewtonTakesAnotherFormForWhatGroupsLeaveOver) {
  // At 0.7 the weights are -0.0455, 0.3315, 0.7735 and -0.0595, so the exact sum is 4.9725 +
  // 34.8075 - 14.28 = 25.5. The slightest loss in floats turns 26 into 25.
  const Numbers rows = {0, 15, 45, 240};  // 25.5 in a group, 25.499998 alone
  for (const Table* table : RunnableTables()) {
    if (table == &kPlain) continue;
    EXPECT_EQ(combine(*table, {CubicNewton, Resize_8u}, 5, rows, {0.7}), Numbers({26, 26, 26, 26, 25})) << table->name;
    EXPECT_EQ(combine(*table, {CubicNewton, Resize_8u, 4, 3}, 2, rows, {0.7}),
              Numbers({26, 26, 26, kUnwritten, 26, 25, 25, kUnwritten}))
        << table->name;
  }
}

TEST(ResizeInterior, CubicNewtonCoresFillWholeGroupsOnly) {
  const std::vector<float> taps[] = {std::vector(4, 0.f), std::vector(4, 15.f), std::vector(4, 45.f),
                                     std::vector(4, 240.f)};
  const float *rows[] = {taps[0].data(), taps[1].data(), taps[2].data(), taps[3].data()}, fraction = 0.7f;
  for (const auto& build : ALL_BUILDS(ResizeCubicNewtonCombineRowsCore_8u_AC4)) {
    Guarded<uint8_t> dst(std::vector<uint8_t>(6, 77));
    // The count is in elements of the rows, which hold colours without gaps. Four of them land on
    // bytes 0, 1, 2 and 4, as byte 3 is the skipped fourth channel.
    build.call(dst.data(), 4, &fraction, rows);
    EXPECT_EQ(dst.contents(), std::vector<uint8_t>({26, 26, 26, 77, 26, 77})) << build.name;
  }
}

TEST(ResizeInterior, FixedPointBlendOfWordsIsUnsigned) {
  // 8192 is one half in 14-bit fixed point. Read as a signed word, 65535 would be -1, and the
  // first mix would miss 32767.5, which rounds up to 32768.
  const uint16_t upper[] = {0, 65535, 0}, lower[] = {65535, 65535, 1}, *rows[] = {upper, lower}, half = 8192;
  for (const auto& build : BUILDS_NAMED(ResizeLinearBlendRowsFixed_16u, ResizeLinearBlendRowsQ14_16u,
                                        ResizeLinearBlendRowsQ14_16u, ResizeLinearBlendRowsQ14_16u)) {
    Guarded<uint16_t> dst(3);
    build.call(dst.data(), 3, &half, rows);
    EXPECT_EQ(dst.contents(), std::vector<uint16_t>({32768, 65535, 1})) << build.name;
  }
}

TEST(ResizeInterior, TablesBorrowTheseEntries) {
  // Lists the indexes at which two tables hold the same function pointer. The expected lists are
  // exact, so an entry gained, lost or renumbered fails as well.
  const auto shared = [](const Table& table, const Table& lender) {
    std::vector<int32_t> entries;
    for (int32_t i = 0; i < InteriorEntryCount; ++i) {
      if (table.entries[i] == lender.entries[i]) entries.push_back(i);
    }
    return entries;
  };
  EXPECT_EQ(shared(kSsse3, kSse2), std::vector({0, 1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12, 13, 14, 25, 41, 42}));
  EXPECT_EQ(shared(kSse41, kSse2), std::vector({0, 1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12, 13, 14, 25, 41}));
  EXPECT_EQ(shared(kSse41, kSsse3),
            std::vector({0, 1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12, 13, 14, 25, 29, 31, 32, 41, 45, 47}));
  EXPECT_EQ(shared(kAvx, kSse2), std::vector({0, 1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11}));
  EXPECT_EQ(std::set(kPlain.entries, kPlain.entries + InteriorEntryCount).size(), 60);
}

}  // namespace
}  // namespace vantrel::interior_test
