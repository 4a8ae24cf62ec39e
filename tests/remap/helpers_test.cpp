// What the family offers besides its tables: pixel kernels, tap indices, weights, and the standalone row kernels.
#include <map>

#include "primitives/remap/standalone.h"
#include "tests/remap/images.h"

namespace vantrel {
namespace {

// The builds of a standalone row kernel: SSE2 and AVX have the outer stem, the two between them the inner one.
#define STANDALONE_ROWS(outer, inner, format) \
  BUILDS_NAMED(outer##_##format, inner##_##format, inner##_##format, outer##_##format)

TEST(RemapClampIndices, RepeatTheEdge) {
  const std::pair<double, std::array<int32_t, 6>> cases[] = {{-0.5, {0, 0, 0, 1, 2, 3}},
                                                             {2.99999995, {1, 2, 3, 4, 5, 6}},
                                                             {8.5, {6, 7, 8, 9, 9, 9}},
                                                             {NAN, {9, 9, 0, 0, 0, 0}}};
  for (const auto& [coord, expected] : cases) {
    for (const auto& build : ALL_BUILDS(RemapClampIndices6)) {
      std::array<int32_t, 6> taps;
      // 10 is the length of the axis, so 9 is the largest index allowed.
      build.call(coord, 10, taps.data());
      EXPECT_EQ(taps, expected) << build.name;
    }
    for (const auto& build : ALL_BUILDS(RemapClampIndices4)) {
      std::array<int32_t, 4> taps;
      build.call(coord, 10, taps.data());
      // Four taps are the middle four of the six, b-1 to b+2, hence the offset of 1 into the
      // expected values. For 8.5 they are 7, 8, 9, 9.
      EXPECT_TRUE(std::equal(taps.begin(), taps.end(), expected.begin() + 1)) << build.name << " " << coord;
    }
  }
}

TEST(RemapCubicWeights, AreRoundedOneByOne) {
  const auto& pairs = kRemapCubicWeightTable_Sse2.pairs;
  for (const auto& [i, first, second] :
       {std::array{1, 16325, 96}, {402, 1579, 17307}, {1302, 1046, -5170}, {1535, 11, -48}}) {
    EXPECT_EQ(pairs[i][0], first);
    EXPECT_EQ(pairs[i][1], second);
  }
  std::map<int, int> sums;
  // Entry i and its mirror 1536 - i together hold the four weights of one position. Entries 1 and
  // 1535 give 16325 + 96 + 11 - 48 = 16384. Nothing pulls the sums to 16384 after rounding, so 230
  // of them are one short and 230 one over. The three counts add up to the 1537 entries.
  for (int i = 0; i <= 1536; ++i) ++sums[pairs[i][0] + pairs[i][1] + pairs[1536 - i][0] + pairs[1536 - i][1]];
  EXPECT_EQ(sums, (std::map<int, int>{{16383, 230}, {16384, 1077}, {16385, 230}}));
}

// Three planes of 7 x 7 bytes, and the same values as four-byte pixels.
class RemapPixelKernels : public testing::Test {
 protected:
  using Color = std::array<uint8_t, 3>;

  // The squares make the values uneven along both axes, so a window that is off by a row or a
  // column, or has its channels swapped, gives other colors. Pixel (1, 3) has 37 + 531 = 568,
  // which is 56 modulo 256, in its first channel.
  static double value(int32_t x, int32_t y, int32_t e) { return (x * x * 37 + y * y * 59 + e * 83) % 256; }

  // Gets the color the pixel kernels must match by running a whole image kernel on a destination
  // of one pixel. It takes the SSE2 table alone, so every build of a pixel kernel is held to the
  // SSE2 result. Only the first three of the four elements are loaded.
  Color byTable(Mode mode, Point point) const {
    const Image dst = flatImage(interleaved.format, {1, 1}, 0);
    run(kernelOf(Rules::Sse2, dst.format, mode), interleaved, whole(interleaved), Maps(dst, {point}), dst);
    return load<Color>(dst.data());
  }

  template <class Kernel, class... Rest>
  void checkInterleaved(const std::vector<Build<Kernel>>& builds, Color expected, int32_t firstRow, Rest... rest) {
    for (const auto& build : builds) {
      // The destination has room for exactly the three channels written, although a source pixel
      // has four elements.
      const Guarded<> dst(3);
      // The source pointer is the start of the window's first row. The windows in these tests all
      // begin at column 0, so no column offset is added.
      build.call(rowAt((uint8_t*)interleaved.data(), interleaved.step, firstRow), interleaved.step, 4, dst.data(), 3,
                 rest...);
      EXPECT_EQ(load<Color>(dst.data()), expected) << build.name;
    }
  }

  template <class Kernel, class... Rest>
  void checkPlanar(const std::vector<Build<Kernel>>& builds, Color expected, int32_t firstRow, Rest... rest) {
    for (const auto& build : builds) {
      uint8_t dst[3][2] = {};
      uint8_t* const rows[] = {dst[0], dst[1], dst[2]};
      // The source is addressed by one offset that holds for all planes, here whole rows. The 1
      // after the row pointers is the position in each destination row, which is why the check
      // below reads the second byte of each.
      build.call((uint8_t**)planar.data(), planar.step, firstRow * planar.step, rows, 1, 3, rest...);
      EXPECT_EQ((Color{dst[0][1], dst[1][1], dst[2][1]}), expected) << build.name;
    }
  }

  const Image interleaved{FORMAT(8u, AC4), {7, 7}, value}, planar{FORMAT(8u, P3), {7, 7}, value};
};

TEST_F(RemapPixelKernels, DirectFormsMatchTheTables) {
  // A window of four taps starts one pixel before the whole part of the point: column 0 and row 2
  // for (1.25, 3.625). These forms take that first row and the fractions 0.25 and 0.625, and they
  // match the smooth table, not the plain one.
  const Color cubic = byTable({RemapColumnCubic, true}, {1.25, 3.625});
  checkInterleaved(ALL_BUILDS(RemapCubicPixel_8u), cubic, 2, 0.25f, 0.625f);
  checkPlanar(ALL_BUILDS(RemapCubicPixelPlanar_8u), cubic, 2, 0.25f, 0.625f);

  // The plain cubic table matches another family, which has a differently named function for each
  // build. It takes the point relative to the first pixel of the window: 1.25 - 0 and 3.625 - 2 =
  // 1.625.
  const Color fixed = byTable({RemapColumnCubic}, {1.25, 3.625});
  checkInterleaved(
      BUILDS_NAMED(RemapCubicPixelTable_8u, RemapCubicPixelFixed_8u, RemapCubicQ14Pixel_8u, RemapCubicTablePixel_8u),
      fixed, 2, 1.25, 1.625);
  checkPlanar(BUILDS_NAMED(RemapCubicPixelTablePlanar_8u, RemapCubicPixelFixedPlanar_8u, RemapCubicQ14PixelPlanar_8u,
                           RemapCubicTablePixelPlanar_8u),
              fixed, 2, 1.25, 1.625);

  checkInterleaved(ALL_BUILDS(RemapCatmullRomPixel_8u), byTable({RemapColumnCatmullRom}, {1.25, 3.625}), 2, 0.25f,
                   0.625f);
  // Lanczos forms take the distance from the point to the first of six taps. The window of (2.25,
  // 3.625) starts at column 0 and row 1, which gives 0 - 2.25 = -2.25 and 1 - 3.625 = -2.625.
  checkPlanar(ALL_BUILDS(RemapLanczos3PixelPlanar_8u), byTable({RemapColumnLanczos3}, {2.25, 3.625}), 1, -2.25f,
              -2.625f);
}

// Windows that overhang the bottom left corner.
TEST_F(RemapPixelKernels, ClampedFormsMatchTheTables) {
  // The columns are clamped indices: the taps -1 to 2 become 0, 0, 1, 2. The rows are steps from
  // one tap to the next, beginning with the second entry: from row 4, the steps 1, 1, 0 visit 4,
  // 5, 6, 6, as row 6 is the last. The first entry equals the sum of the steps.
  const int32_t columns4[] = {0, 0, 1, 2}, rows4[] = {2, 1, 1, 0};
  const Color catmullRom = byTable({RemapColumnCatmullRom}, {0.25, 5.625});
  checkInterleaved(ALL_BUILDS(RemapCatmullRomPixelClamped_8u), catmullRom, 4, 0.25f, 0.625f, columns4, rows4);
  checkPlanar(ALL_BUILDS(RemapCatmullRomPixelClampedPlanar_8u), catmullRom, 4, 0.25f, 0.625f, columns4, rows4);

  // The same scheme for six taps: columns -2 to 3 are clamped at 0, and from row 3 the steps 1, 1,
  // 1, 0, 0 visit 3, 4, 5, 6, 6, 6.
  const int32_t columns6[] = {0, 0, 0, 1, 2, 3}, rows6[] = {3, 1, 1, 1, 0, 0};
  const Color lanczos = byTable({RemapColumnLanczos3}, {0.25, 5.625});
  // The distances belong to the taps before clamping: the first column tap is -2, and -2 - 0.25 =
  // -2.25.
  checkInterleaved(ALL_BUILDS(RemapLanczos3PixelClamped_8u), lanczos, 3, -2.25f, -2.625f, columns6, rows6);
  checkPlanar(ALL_BUILDS(RemapLanczos3PixelClampedPlanar_8u), lanczos, 3, -2.25f, -2.625f, columns6, rows6);
}

// What a row kernel makes of the points, in a row that held 7.
template <class Kernel, class... Rest>
std::vector<double> rowOf(Kernel* kernel, const Image& src, const std::vector<Point>& points, Rest... rest) {
  // An element that still holds 7 afterwards was skipped by the kernel.
  const Image dst = flatImage(src.format, {int32_t(points.size()), 1}, 7);
  const Maps maps(dst, points);
  // The coordinates are passed as floats, so the source must not be 64f, for which Maps stores
  // doubles. Steps of the destination and the maps aren't needed for a single row.
  kernel(src.data(), src.step, dst.data(), (float*)maps.x.data(), (float*)maps.y.data(), dst.size.width, rest...);
  return dst.values();
}

TEST(RemapCubicRows, CanBeToldTheirLayout) {
  const std::vector<Point> points = pointsAround({0, 0, 5, 4}, 40);
  const Image interleaved = noiseImage(FORMAT(32f, AC4), {6, 5}, 1), planar = noiseImage(FORMAT(16u, P3), {6, 5}, 1);
  // The generic kernel gets the layout as its last arguments, 4 elements per pixel of which 3 are
  // written, or just 3 planes. Some points lie outside the bounds, so both must also skip the same
  // pixels.
  EXPECT_EQ(rowOf(RemapCubicRowInterleaved_32f_Sse2, interleaved, points, 0, 0, 5, 4, 5, 4, 4, 3),
            rowOf(RemapCubicRow_32f_AC4_Sse2, interleaved, points, 0, 0, 5, 4, 5, 4));
  EXPECT_EQ(rowOf(RemapCubicRowPlanar_16u_Sse2, planar, points, 0, 0, 5, 4, 5, 4, 3),
            rowOf(RemapCubicRow_16u_P3_Sse2, planar, points, 0, 0, 5, 4, 5, 4));
}

// The point lies on row 1 of 4 x 4 pixels. Each row and each channel holds twice the values of the one before.
TEST(RemapCubicFloats, RowAndPixelKernelsComputeThreeChannelsOfFour) {
  const struct {
    std::array<double, 4> columns;
    float x;
    double expected;
  } cases[] = {
      {{5, 6, 7, 8}, 0, 5},
      {{0, 1, 1, 1}, 1.5, 1.0625},  // overshoot stays
      {{1, 0, 0, 0}, 2, -0x1p-25},  // what the rounded 1/6 and 1/3 leave of a weight of 0
      {{1, 0, 0, 0}, 3, -0x1p-24},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(testing::Message() << "x = " << c.x);
    // Row 1 has the factor 1 and channel e the factor 2^e, so the expected channels are 1, 2 and 4
    // times the first. At x = 1.5 the weights are -1/16, 9/16, 9/16, -1/16, and the columns 0, 1,
    // 1, 1 give 17/16 = 1.0625.
    const auto value = [&](int32_t x, int32_t y, int32_t e) { return std::ldexp(c.columns[x], y - 1 + e); };
    const Image interleaved(FORMAT(32f, C4), {4, 4}, value), planar(FORMAT(32f, P4), {4, 4}, value);
    const std::vector<Point> points = {{3.5, 1}, {c.x, 1}};  // the first is outside
    // The final 7 is the fourth channel of the second pixel, which must survive because the
    // kernels are told to write three.
    const std::vector<double> expected = {7, 7, 7, 7, c.expected, 2 * c.expected, 4 * c.expected, 7};

    for (const auto& build : ALL_BUILDS(RemapCubicRowInterleaved_32f)) {
      EXPECT_EQ(rowOf(build.call, interleaved, points, 0, 0, 3, 3, 3, 3, 4, 3), expected) << build.name;
    }
    for (const auto& build : ALL_BUILDS(RemapCubicRowPlanar_32f)) {
      EXPECT_EQ(rowOf(build.call, planar, points, 0, 0, 3, 3, 3, 3, 3), expected) << build.name;
    }
    for (const auto& build : ALL_BUILDS(RemapCubicPixel_32f)) {
      const Image dst = flatImage(interleaved.format, {2, 1}, 7);
      // A pixel kernel writes the one pixel it is given, so it is pointed at the second, 4 floats
      // on, and the first keeps its 7s. The window starts at column 0 for each x here, so the
      // fraction is x - 1 and may lie outside 0 to 1.
      build.call((float*)interleaved.data(), interleaved.step, 4, (float*)dst.data() + 4, 3, c.x - 1, 0);
      EXPECT_EQ(dst.values(), expected) << build.name;
    }
    for (const auto& build : ALL_BUILDS(RemapCubicPixelPlanar_32f)) {
      const Image dst = flatImage(planar.format, {2, 1}, 7);
      build.call((float**)planar.data(), planar.step, 0, (float**)dst.data(), 1, 3, c.x - 1, 0);
      EXPECT_EQ(dst.values(), expected) << build.name;
    }
  }
}

TEST(RemapStandaloneRows, NearestRoundsTiesToEven) {
  const Image src = stripes(FORMAT(16u, AC4), {0, 10, 20, 30, 40});
  // These take no bounds. 2.5 goes to column 2 and 3.5 to column 4, the even neighbors, and -0.4
  // goes to row 0.
  for (const auto& build : STANDALONE_ROWS(RemapNearestRowUnbounded, RemapNearestRowUnchecked, 16u_AC4)) {
    EXPECT_EQ(rowOf(build.call, src, {{2.5, -0.4}, {3.5, 7}}), (std::vector<double>{20, 20, 20, 7, 40, 40, 40, 7}));
  }
  for (const auto& build : STANDALONE_ROWS(RemapNearestRowBounded, RemapNearestRow, 8u_C1)) {
    // The limits 0, 1, 3, 2 are inclusive and are compared before rounding: x = 3 is kept, while
    // 3.25 and y = 0.75 are skipped although they would round to pixels inside. NaN is skipped
    // too.
    EXPECT_EQ(rowOf(build.call, stripes(FORMAT(8u, C1), {0, 10, 20, 30}),
                    {{2.5, 1}, {3, 2}, {3.25, 1}, {1, 0.75}, {NAN, 1}}, 0, 1, 3, 2),
              (std::vector<double>{20, 30, 7, 7, 7}));
  }
}

// A perspective mapping makes such points at its horizon.
TEST(RemapStandaloneRows, StayInsideTheSourceWhereAPointIsNotFinite) {
  // With 9 in every pixel it doesn't matter which one is picked, only that it belongs to the
  // source and that no NaN gets into the mix.
  const Image src = flatImage(FORMAT(8u, C1), {2, 2}, 9);
  const std::vector<Point> points = {{NAN, 1}, {1, NAN}, {INFINITY, -INFINITY}};
  for (const auto& build : STANDALONE_ROWS(RemapNearestRowUnbounded, RemapNearestRowUnchecked, 8u_C1)) {
    EXPECT_EQ(rowOf(build.call, src, points), (std::vector<double>{9, 9, 9})) << build.name;
  }
  for (const auto& build : STANDALONE_ROWS(RemapLinearRowUnbounded, RemapLinearRowUnchecked, 8u_C1)) {
    EXPECT_EQ(rowOf(build.call, src, points, 1, 1), (std::vector<double>{9, 9, 9})) << build.name;
  }
}

TEST(RemapStandaloneRows, LinearGoesPastTheFirstAndTheLastColumn) {
  const auto check = [](const auto& builds, Format format, const std::vector<double>& expected) {
    for (const auto& build : builds) {
      const Image src = stripes(format, {10, 50});
      const std::vector<double> row = rowOf(build.call, src, {{-0.5, 0}, {0.3125, 1}, {1.5, 7}}, 1, 7);
      const size_t pixel = format.elements();
      // Compares the first element of each of the three pixels.
      EXPECT_EQ((std::vector{row[0], row[pixel], row[2 * pixel]}), expected) << build.name;
    }
  };
#define LINEAR_ROWS(type, layout) \
  STANDALONE_ROWS(RemapLinearRowUnbounded, RemapLinearRowUnchecked, type##_##layout), FORMAT(type, layout)
  // The line through 10 and 50 is extended on both sides: 10 - 0.5 * 40 = -10 and 10 + 1.5 * 40 =
  // 70.
  check(LINEAR_ROWS(32f, P3), {-10, 22.5, 70});
  // For 16u the -10 wraps around to 65526, and 22.5 becomes 22.
  check(LINEAR_ROWS(16u, C3), {65536 - 10, 22, 70});
  // One channel of bytes wraps on the left but stays at the last column's 50 on the right, where
  // C4 below also stops at 0 on the left.
  check(LINEAR_ROWS(8u, C1), {256 - 10, 22, 50});
  check(LINEAR_ROWS(8u, C4), {0, 22, 50});
}

TEST(RemapStandaloneRows, LinearMixesTheLastPixelAlongYFirst) {
  const Image src(FORMAT(16u, C1), {2, 2}, [](int32_t x, int32_t y, int32_t) { return x ? 0 : y ? 7 : 1; });
  for (const auto& build : STANDALONE_ROWS(RemapLinearRowUnbounded, RemapLinearRowUnchecked, 16u_C1)) {
    // The left column mixes to 1 + 0.1 * 6 = 1.6, and 1.6 * 0.9375 is 1.5, halfway between two
    // integers. Single precision then makes the order of the mixing visible: equal points give 2,
    // and 1 at the end of the row.
    EXPECT_EQ(rowOf(build.call, src, {{0.0625, 0.1}, {0.0625, 0.1}}, 1, 1), (std::vector<double>{2, 1}));
    // With a width of 0 no pointer may be touched.
    build.call(nullptr, 0, nullptr, nullptr, nullptr, 0, 1, 1);
  }
}

TEST(RemapProjectiveRow, SharesADivisionBetweenTwoPixels) {
  const std::vector<float> expected = {5, 11, INFINITY, NAN, -7, 10, 22, INFINITY, NAN, -14};
  for (const auto& build : BUILDS_NAMED(RemapProjectiveMapRow_32f, RemapProjectiveCoordRows, RemapProjectiveRowCoords,
                                        RemapProjectiveRowCoords)) {
    const Guarded<float> rows(10);
    // Pixel i is (10 + i, 20 + 2i) divided by 2 - i, with the row of x values before that of y.
    // Pixels 2 and 3 share the reciprocal of 0 * -1, an infinity. Pixel 2 multiplies it by 12 * -1
    // and gets infinity, but pixel 3 multiplies it by 13 * 0 and gets NaN instead of -13. Pixel 4
    // has no partner.
    build.call(rows.data(), 5, 2, -1, 10, 1, 20, 2);
    for (int i = 0; i < 10; ++i) {
      EXPECT_TRUE(std::isnan(expected[i]) ? std::isnan(rows[i]) : rows[i] == expected[i]) << i;
    }
  }
}

}  // namespace
}  // namespace vantrel
