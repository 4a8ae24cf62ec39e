// The filter path: its tap tables, the worker against a reference, and the orders and roundings of each build.
#include "primitives/resize/antialias/antialias.h"

#include "primitives/resize/antialias/kernels.h"
#include "tests/resize/worker_support.h"

namespace vantrel {
namespace {

using WorkerBuild = Build<ResizeAntialiasWorkerSignature>;

// Unpacks the context into the worker's flat argument list. The buffer, stride and data type come
// in separately so that a test can pass wrong ones, while the channels and the planar flag follow
// the source.
template <class T>
Status callWorker(const WorkerBuild& build, const Image<T>& src, Image<T>& dst, const ResizeContext& context,
                  void* buffer, int32_t stride, int32_t dataType) {
  return build.call(src.origin(), src.size.width, src.size.height, src.step(), dst.origin(), dst.step(), context.dstX,
                    context.dstY, context.dstWidth, context.dstHeight, context.xInvFactor, context.yInvFactor,
                    context.xOffset, context.yOffset, context.mode, buffer, stride, src.format.channels, dataType,
                    src.format.planar);
}

// With a buffer of exactly the stated need, at the worst address.
template <class T>
void filter(const WorkerBuild& build, const Image<T>& src, Image<T>& dst, const ResizeContext& context) {
  const Guarded<> buffer(ResizeAntialiasBufferNeed_Sse2(src.size, context, src.format.stride, kTypeCode<T>), 1);
  EXPECT_EQ(callWorker(build, src, dst, context, buffer.data(), src.format.stride, kTypeCode<T>), StatusOk);
}

// All elements of the resized image.
template <class T>
std::vector<T> filtered(const WorkerBuild& build, const Image<T>& src, Mapping mapping, int32_t mode) {
  const ResizeContext context = ContextOf(src.size, mapping, mode);
  Image<T> dst(DstSizeOf(context), src.format);
  filter(build, src, dst, context);
  return dst.elements.contents();
}

template <class T>
void expectFiltered(ImageSize size, Mapping mapping, int32_t mode, PixelFormat format) {
  const Image<T> src(size, format);
  const ResizeContext context = ContextOf(size, mapping, mode);
  for (const auto& build : ALL_BUILDS(ResizeAntialiasWorker)) {
    SCOPED_TRACE(testing::Message() << build.name << ", mode " << mode << ", type " << kTypeCode<T> << ", "
                                    << format.channels << " of " << format.stride << ", " << size.width << " x "
                                    << size.height << " by " << mapping.xFactor << " " << mapping.yFactor);
    ExpectResampled<T>(src, context, [&](Image<T>& dst) { filter(build, src, dst, context); });
  }
}

// Each case runs in six formats and five element types. The last two numbers of a mapping are
// shifts, and the factors lie on both sides of 1, since only a reduction widens the filter.
TEST(Antialias, EveryFormatAndModeGivesTheFilteredImage) {
  const struct {
    ImageSize size;
    Mapping mapping;
    int32_t mode;
  } kCases[] = {
      {{9, 8}, {1, 1}, InterpolationLinear},
      {{11, 9}, {1.3, 2.5, 1.2, 2.7}, InterpolationCubic},
      {{25, 21}, {0.5, 0.7, -1.4, -3.3}, InterpolationBSpline},
      {{20, 16}, {0.8, 0.6}, InterpolationCatmullRom},
      {{9, 20}, {1.7, 0.4, 0.3, 0}, InterpolationCubicBC},
      {{40, 30}, {1 / 3.0, 0.45}, InterpolationLanczos3},
      {{3, 2}, {0.5, 2}, InterpolationLanczos3},  // smaller than the filter: the bands overlap
      {{1, 1}, {3, 0.02, 0, 0.49}, InterpolationLinear},
  };
  for (const auto& [size, mapping, mode] : kCases) {
    for (const PixelFormat format : {kC1, kC3, kAC4, kC4, kP3, kP4}) {
      expectFiltered<uint8_t>(size, mapping, mode, format);
      expectFiltered<uint16_t>(size, mapping, mode, format);
      expectFiltered<int16_t>(size, mapping, mode, format);
      expectFiltered<float>(size, mapping, mode, format);
      expectFiltered<double>(size, mapping, mode, format);
    }
  }
}

TEST(Antialias, RowsWiderThanAStretchOfTheColumnFilter) {
  expectFiltered<uint8_t>({300, 6}, {1, 1}, InterpolationLinear, kAC4);
}

TEST(Antialias, TheRingHoldsTheRightRowsForAnyHeightAndShift) {
  for (int i = 0; i < 300; ++i) {
    const double factor = RandomInt(2, 24) / 8.0;
    const int32_t height = RandomInt(4, 30);
    // The shift runs in quarters from about 1 - height * factor to 2, so that some of the image
    // stays below the top edge. Height 8 and factor 0.5 give RandomInt(-12, 8) / 4, or -3 to 2; at
    // -3 the four resized rows end at 1.
    expectFiltered<uint8_t>({3, height}, {1, factor, 0, RandomInt(4 - 4 * height * factor, 8) / 4.0},
                            i % 2 ? InterpolationLinear : InterpolationLanczos3, kC4);
  }
}

TEST(Antialias, FilteredRowsNeverOutnumberTheImagesRows) {
  const auto area = [](int64_t items) { return (4 * items + 15) / 16 * 16; };
  for (int32_t height = 1; height < 10; ++height) {
    // At a factor of 1 Lanczos-3 has 7 taps, but a source of fewer than 7 rows has no use for 7
    // rows in the ring.
    const ResizeContext context = ContextOf({5, height}, {1, 1}, InterpolationLanczos3);
    const int64_t tables = 2 * area(7 * 5) + 2 * area(7 * height), accumRow = area(5), rows = 4 * 5 * height;
    // Each axis has two tables, indices and weights, and 15 bytes are left for alignment. At
    // height 2 the bound is 15 + 416 + 32 + 40 = 503 bytes, where a ring of 7 rows would take 140
    // instead of the 40.
    EXPECT_LE(ResizeAntialiasBufferNeed_Sse2({5, height}, context, 1, Resize_8u), 15 + tables + accumRow + rows);
    expectFiltered<uint8_t>({5, height}, {1, 1}, InterpolationLanczos3, kC1);
  }
}

TEST(Antialias, TapsAreClampedAndCountedIntoBands) {
  for (const auto& build : ALL_BUILDS(ResizeAntialiasTaps)) {
    SCOPED_TRACE(build.name);
    const Guarded<int32_t> index(15);
    const Guarded<float> weights(15);
    AntialiasTapTable<float> table{0, index.data(), weights.data(), 7, 7};
    build.call(InterpolationLinear,
               {.invFactor = 1,
                .offset = 0,
                .dstFirst = 0,
                .dstCount = 5,
                .srcCount = 5,
                .stride = 4,
                .taps = 3,
                .support = 1,
                .scale = 1},
               table);
    // Indices are pixel numbers times the stride of 4. Column 0 is centred on 0.5 and takes half
    // of pixels 0 and 1; its slot for pixel -1 is clamped to 0 and weighs nothing. Column 4 takes
    // pixels 4 and 5, and 5 is clamped, so 16 comes twice. Slots that a window leaves over hold
    // index 0 and weight 0.
    EXPECT_EQ(index.contents(), (std::vector{0, 0, 4, 4, 8, 0, 8, 12, 0, 12, 16, 0, 16, 16, 0}));
    EXPECT_EQ(weights.contents(), (std::vector<float>{0, .5, .5, .5, .5, 0, .5, .5, 0, .5, .5, 0, .5, .5, 0}));
    // Column 0 reaches for pixel -1. Columns 3 and 4 are in the high band because three pixels
    // from 3 or 4 on would pass pixel 4, the last one, even where the third weight is 0.
    EXPECT_EQ(table.lowBandCount, 1);
    EXPECT_EQ(table.highBandCount, 2);
  }
}

TEST(Antialias, AWindowThatRoundingWidensKeepsToItsSlots) {
  for (const auto& build : ALL_BUILDS(ResizeAntialiasTapsCubic_64f)) {
    SCOPED_TRACE(build.name);
    const Guarded<int32_t> index(5);
    const Guarded<double> weights(5);
    AntialiasTapTable<double> table{0, index.data(), weights.data(), 0, 0};
    // Column 24 of four enlarged to 49: its window starts at -2.2e-16 and ends at 4.
    build.call({.invFactor = 1 / 12.25,
                .offset = 0,
                .dstFirst = 24,
                .dstCount = 1,
                .srcCount = 4,
                .stride = 1,
                .taps = 5,
                .support = 2,
                .scale = 1},
               table);
    // The centre is 24.5 / 12.25 = 2, so the window covers 0 to 4. The tiny negative start must
    // not count as pixel -1, which would need a sixth slot, and pixel 4 is clamped to 3.
    EXPECT_EQ(index.contents(), (std::vector{0, 1, 2, 3, 3}));
    EXPECT_NEAR(weights[2], 1, 1e-12);
    EXPECT_EQ(table.lowBandCount, 1);
  }
}

TEST(Antialias, Sse2RoundsHalvesAwayFromZeroAndTheOthersToEven) {
  for (const auto& build : ALL_BUILDS(ResizeAntialiasWorker)) {
    SCOPED_TRACE(build.name);
    const bool away = build.rules == Rules::Sse2;
    // A factor of 1 averages each row with the next. Rows 1 and 2 lie between the bands.
    const uint8_t gray = away ? 127 : 126;
    // Rows 0 to 2 are 126.5, which goes to 127 away from zero and to 126 to even. Row 3 is 127.5
    // and gives 128 either way, and the last row is averaged with itself.
    EXPECT_EQ(filtered(build, Image<uint8_t>(1, {126, 127, 126, 127, 128}), {1, 1}, InterpolationLinear),
              (std::vector<uint8_t>{gray, gray, gray, 128, 128}));
    const int16_t low = away ? -3 : -2;
    // Below zero, away means down: -2.5 gives -3, or -2 to even. Row 3 is -3.5 and gives -4 either
    // way.
    EXPECT_EQ(filtered(build, Image<int16_t>(1, {-2, -3, -2, -3, -4}), {1, 1}, InterpolationLinear),
              (std::vector<int16_t>{low, low, low, -4, -4}));
  }
}

TEST(Antialias, TheLaterBuildsAgreeOnIntegerPixels) {
  const Image<uint16_t> src({37, 29}, kC4);
  const auto builds = ALL_BUILDS(ResizeAntialiasWorker);
  for (size_t i = 2; i < builds.size(); ++i) {
    EXPECT_EQ(filtered(builds[i], src, {0.6, 0.7}, InterpolationLanczos3),
              filtered(builds[1], src, {0.6, 0.7}, InterpolationLanczos3));
  }
}

// Evaluates a sum of products such as "(0+2)+1", left to right where it has no brackets.
template <class Real>
Real evaluate(const char*& text, const Real* products) {
  // A term is a number or a bracketed sum. strtol moves text past the digits; the inner evaluate
  // stops at the closing bracket, since that is no plus, and the term then steps over it.
  const auto term = [&] {
    if (*text != '(') return products[strtol(text, const_cast<char**>(&text), 10)];
    const Real sum = evaluate(++text, products);
    ++text;
    return sum;
  };
  // Each partial sum is rounded to Real, which is what makes the order show. text is left where
  // reading stopped, so callers need a fresh pointer for each evaluation.
  Real sum = term();
  while (*text == '+') {
    ++text;
    sum += term();
  }
  return sum;
}

// The sums for one tap count, with the taps as numbers. A second string changes the last column
// only, and a third the columns 1 and 3; what is left out falls back to the first.
struct Order {
  int32_t taps;
  const char* even;
  const char* leftOver = even;
  const char* odd = even;
};

// Of five columns, the last is left over whatever the size of a group.
template <class T>
void expectOrders(AntialiasRowFilter<T>* filter, std::initializer_list<Order> orders) {
  using Real = AntialiasReal<T>;
  for (const auto& [taps, even, leftOver, odd] : orders) {
    for (int round = 0; round < 50; ++round) {
      const Image<T> src({taps + 4, 1}, kC1);
      const Image<Real> weights({taps, 5}, kC1);
      std::vector<int32_t> index(5 * taps);
      // Only the first index of each column is set, as the row filter takes the other taps from
      // the pixels that follow. The border bands, where a pixel may repeat, go by all their
      // indices.
      for (int x = 0; x < 5; ++x) index[x * taps] = x;
      const Guarded<Real> sums(5);
      filter(src.elements.data(), sums.data(), taps, 5, index.data(), weights.elements.data(), 1);
      for (int x = 0; x < 5; ++x) {
        std::vector<Real> products(taps);
        for (int k = 0; k < taps; ++k) products[k] = src.at(x + k, 0, 0) * weights.at(k, x, 0);
        const char* text = x == 4 ? leftOver : x % 2 ? odd : even;
        ASSERT_EQ(sums[x], evaluate(text, products.data())) << taps << " taps, column " << x;
      }
    }
  }
}

TEST(Antialias, OneChannelHasAnOrderForEachTapCount) {
  if (!ProcessorRuns(Rules::Sse41)) GTEST_SKIP();
  expectOrders<float>(ResizeAntialiasRowFilter_32f_C1_Ssse3,
                      {{3, "0+1+2"},
                       {5, "((0+1)+(2+3))+4", "((0+4)+2)+(1+3)"},
                       {7, "((0+4)+(2+6))+((1+5)+3)"},
                       {9, "(((0+4)+(1+5))+8)+((2+6)+(3+7))", "((0+(4+8))+(2+6))+((1+5)+(3+7))"},
                       {11, "((0+4+8)+(1+5+9))+((2+6+10)+(3+7))", "((0+(4+8))+(2+(6+10)))+((1+(5+9))+(3+7))"},
                       {13, "(((0+4)+(8+12))+(2+6+10))+((1+5+9)+(3+7+11))"},
                       {15, "(((0+4)+(8+12))+((2+6)+(10+14)))+(((1+5)+(9+13))+(3+7+11))"},
                       {17, "(((0+4)+(8+12+16))+((2+6)+(10+14)))+(((1+5)+(9+13))+((3+7)+(11+15)))"},
                       {21, "((0+8+17+19+(4+12))+((2+10)+(6+14)))+((1+9+18+20+(5+13))+((3+11)+(7+15)))+16"}});
  expectOrders<uint8_t>(ResizeAntialiasRowFilter_8u_C1_Ssse3, {{3, "0+1+2", "0+2+1"}});
  expectOrders<int16_t>(ResizeAntialiasRowFilter_16s_C1_Sse41,
                        {{3, "0+1+2"}, {17, "((0+8+(4+12))+((2+10)+(6+14)))+((1+9+(5+13))+((3+11)+(7+15)))+16"}});
  // Of these filters only the one for doubles has an order of its own for odd columns, at 3, 5 and
  // 7 taps; at 9 and 13 all columns agree.
  expectOrders<double>(ResizeAntialiasRowFilter_64f_C1_Ssse3,
                       {{3, "0+1+2", "0+2+1", "0+(1+2)"},
                        {5, "((0+2)+(1+3))+4", "(0+2+4)+(1+3)", "0+((1+3)+(2+4))"},
                        {7, "((0+2+4)+(1+3+5))+6", "((0+2)+(4+6))+(1+3+5)", "0+((1+3+5)+(2+4+6))"},
                        {9, "((0+2+8)+(4+6))+((1+3)+(5+7))"},
                        {13, "(0+4+9+11+(2+6))+(1+5+10+12+(3+7))+8"}});
}

TEST(Antialias, ARowFilterTakesPixelsWithASpareElementWhole) {
  if (!ProcessorRuns(Rules::Ssse3)) GTEST_SKIP();
  const Guarded<int16_t> src(std::vector<int16_t>{4, 8, 12, 16, 0, 0, 0, -8, 4, 4, 4, 4});
  const int32_t index = 0;
  const float weights[] = {0.25, 0.5, 0.25};
  const Guarded<float> sums(4);
  // Three channels at a stride of 4 are filtered as four elements, so the sums need room for the
  // spare one. Its sum is 16 * 0.25 - 8 * 0.5 + 4 * 0.25 = 1.
  ResizeAntialiasRowFilter_16s_C3_Ssse3(src.data(), sums.data(), 3, 1, &index, weights, 4);
  EXPECT_EQ(sums.contents(), (std::vector<float>{2, 3, 4, 1}));
}

// Has a kernel make one pixel, all in bands, from an image with a column and a row for each weight.
template <class T, class Real = AntialiasReal<T>>
struct OneBandPixel {
  // xWeights needs one weight for each column of the source and yWeights one for each row. A low
  // band of 1 and a high band of 0 put the only pixel in a band on both axes, so the kernel has to
  // follow the index tables.
  OneBandPixel(AntialiasKernel<Real>* kernel, const Image<T>& src, std::vector<Real> xWeights,
               std::vector<Real> yWeights, ptrdiff_t xWeightsPlace = 0) {
    const auto [width, height] = src.size;
    std::vector<int32_t> xIndex, yIndex;
    for (int32_t x = 0; x < width; ++x) xIndex.push_back(x * src.format.stride);
    for (int32_t y = 0; y < height; ++y) yIndex.push_back(y);
    // A pixel has at most four elements, and the ring has a place for each source row, so none is
    // overwritten before it is summed.
    std::vector<Real> accumRow(4), ring(4 * height);
    kernel({.src = src.origin(),
            .dst = stored,
            .srcStep = src.step(),
            .dstStep = 0,
            .dstWidth = 1,
            .dstHeight = 1,
            .stride = src.format.stride,
            .x = {width, xIndex.data(), xWeights.data(), 1, 0},
            .y = {height, yIndex.data(), yWeights.data(), 1, 0},
            .xWeightsPlace = xWeightsPlace,
            .accumRow = accumRow.data(),
            .firstRow = firstRow,
            .ring = ring.data(),
            .ringRows = height});
  }

  // The first source row after filtering across, and the finished pixel. Elements that the kernel
  // doesn't write stay uninitialised; the tests read element 0.
  Real firstRow[4];
  T stored[4];
};

// Two huge weights cancel, and swallow whatever is added to either before they meet.
template <class T>
void expectBandOrder(AntialiasKernel<AntialiasReal<T>>* kernel, PixelFormat format, int32_t taps, ptrdiff_t place,
                     const char* order) {
  using Real = AntialiasReal<T>;
  // Pixels of 1 make each product equal to its weight, so evaluate can take the weights for the
  // products.
  const Image<T> ones(taps, std::vector<T>(taps, 1), format);
  for (int32_t i = 0; i < taps; ++i) {
    for (int32_t j = 0; j < i; ++j) {
      std::vector<double> weights(taps, 1);
      // In "((0+2)+(1+3))+4", huge weights in slots 0 and 2 cancel at once and leave 3, while in
      // slots 0 and 1 they first swallow slots 2 and 3 and leave 1.
      weights[i] = 0x1p70;
      weights[j] = -0x1p70;
      const OneBandPixel<T> pixel(kernel, ones, std::vector<Real>(weights.begin(), weights.end()), {1}, place);
      const char* text = order;
      ASSERT_EQ(pixel.firstRow[0], evaluate(text, weights.data())) << order << ", slots " << j << " and " << i;
    }
  }
}

TEST(Antialias, BandColumnsAreAddedInEachBuildsOwnOrder) {
  expectBandOrder<float>(ResizeAntialias_32f_C1_Sse2, kC1, 5, 1, "((0+2)+(1+3))+4");
  expectBandOrder<double>(ResizeAntialias_64f_C3_Sse2, kC3, 5, 1, "((0+2)+(1+3))+4");
  expectBandOrder<double>(ResizeAntialias_64f_C4_Sse2, kC4, 5, 1, "0+1+2+3+4");
  // The kernels come in rising order of what they need, so the orders above have been checked even
  // where the rest is skipped.
  if (!ProcessorRuns(Rules::Sse41)) GTEST_SKIP();
  expectBandOrder<double>(ResizeAntialias_64f_C1_Ssse3, kC1, 9, 1, "(0+2+4+6)+(1+3+5+7)+8");
  expectBandOrder<uint8_t>(ResizeAntialias_8u_C1_Sse41, kC1, 5, 1, "((0+2)+(1+3))+4");
  expectBandOrder<uint16_t>(ResizeAntialias_16u_C1_Sse41, kC1, 11, 2, "(0+1+2+4+6+8)+(3+5+7+9)+10");
  expectBandOrder<float>(ResizeAntialias_32f_C1_Sse41, kC1, 9, 0, "0+1+2+3+4+5+6+7+8");
  expectBandOrder<float>(ResizeAntialias_32f_C1_Sse41, kC1, 17, 4,
                         "((0+4+8+12)+(2+6+10+14))+((1+5+9+13)+(3+7+11+15))+16");
  expectBandOrder<float>(ResizeAntialias_32f_C3_Sse41, kC3, 5, 0, "0+1+2+3+4");
  expectBandOrder<double>(ResizeAntialias_64f_C1_Sse41, kC1, 9, 1, "((0+1+5)+(3+7))+((2+6)+(4+8))");
  expectBandOrder<double>(ResizeAntialias_64f_C4_Sse41, kC4, 5, 1, "(0+1+3)+(2+4)");
  if (!ProcessorRuns(Rules::Avx)) GTEST_SKIP();
  expectBandOrder<int16_t>(ResizeAntialias_16s_C1_Avx, kC1, 9, 7, "(((0+1+5)+(3+7))+((2+6)+(4+8)))");
  expectBandOrder<int16_t>(ResizeAntialias_16s_C4_Avx, kC4, 5, 0, "0+1+2+3+4");
  expectBandOrder<float>(ResizeAntialias_32f_C4_Avx, kC4, 9, 4, "((0+1+2+3+4)+6)+(5+7)+8");
  expectBandOrder<double>(ResizeAntialias_64f_C1_Avx, kC1, 17, 0,
                          "(((0+8)+(4+12))+((2+10)+(6+14)))+(((1+9)+(5+13))+((3+11)+(7+15)))+16");
  expectBandOrder<double>(ResizeAntialias_64f_C3_Avx, kAC4, 7, 2, "((0+1+2)+4)+(3+5)+6");
}

TEST(Antialias, OnlySse2RoundsTheProductsOfABandRow) {
  constexpr float kValue = 1 + 0x1p-12f;  // its square is 1 + 2^-11 + 2^-24
  for (const auto& build : ALL_BUILDS(ResizeAntialias_32f_C1)) {
    const OneBandPixel<float> pixel(build.call, Image<float>(1, {1, kValue}), {1}, {-1, kValue});
    // Rounded to float, the square is 1 + 2^-11, since the tie at 2^-24 goes to even, and adding
    // -1 leaves 2^-11. The other builds carry the product into the sum unrounded and keep the
    // 2^-24.
    EXPECT_EQ(pixel.stored[0], build.rules == Rules::Sse2 ? 0x1p-11f : 0x1p-11f + 0x1p-24f) << build.name;
  }
}

TEST(Antialias, ACallThatCannotBeServedWritesNothing) {
  const Image<uint8_t> src({8, 8}, kC4);
  Image<uint8_t> dst({8, 8}, kC4);
  const auto before = dst.elements.contents();
  const ResizeContext context = ContextOf(src.size, {1, 1}, InterpolationLinear);
  const Guarded<> buffer(ResizeAntialiasBufferNeed_Sse2(src.size, context, 4, Resize_8u));
  for (const auto& build : ALL_BUILDS(ResizeAntialiasWorker)) {
    // The null buffer and the stride of 0 are both wrong here, and the null pointer is reported
    // first.
    EXPECT_EQ(callWorker(build, src, dst, context, nullptr, 0, Resize_8u), StatusNullPointer);
    EXPECT_EQ(callWorker(build, src, dst, context, buffer.data(), 0, Resize_8u), StatusBadSize);
    // Data type 5 is answered with StatusOk, yet nothing may be written.
    EXPECT_EQ(callWorker(build, src, dst, context, buffer.data(), 4, 5), StatusOk);
    EXPECT_EQ(
        callWorker(build, src, dst, ContextOf(src.size, {1, 1}, InterpolationNearest), buffer.data(), 4, Resize_8u),
        StatusBadInterpolation);
  }
  EXPECT_EQ(dst.elements.contents(), before);

  // A factor of 1e-300 makes the filter window far wider than any image. The need must come out
  // above INT32_MAX, not wrapped round to something small that a caller would go on to allocate.
  const ResizeContext hopeless = ContextOf(src.size, {1e-300, 1e8, 0.5, 0}, InterpolationLanczos3);
  EXPECT_GT(ResizeAntialiasBufferNeed_Sse2(src.size, hopeless, 4, Resize_8u), INT32_MAX);
}

}  // namespace
}  // namespace vantrel
