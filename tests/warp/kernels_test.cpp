// The row kernels of every format, mode and build, against their formulas written out plainly.
#include "primitives/warp/kernels.h"

#include <algorithm>
#include <cmath>

#include "tests/warp/images.h"

namespace vantrel {
namespace {

// Runs the warp row kernels on small images and compares what they leave in the destination with
// values worked out one element at a time. runnableTables picks the builds this processor can
// execute, run calls one kernel of a build, and checkKernel lays out the spans, asks Reference for
// the expected values and compares the two. Later tests sample single chosen points and hold the
// results that differ between builds as constants. The order of the modes is part of the table
// index, so it must match the order of the kernels in the tables.
enum Mode { Nearest, Linear, Cubic, CatmullRom };

// The kernels of one build. The 64f kernels sit in a table of their own, so a lookup has to choose
// the table before it computes an index.
struct Tables {
  Rules rules;
  WarpRowKernel* const* kernels;
  WarpRowKernel* const* kernels64f;

  WarpRowKernel* kernel(const WarpImage& image, Mode mode) const {
    // Four modes per layout and six layouts per type make 24 entries per type. In the 64f table,
    // layout 2 with Linear is entry 2 * 4 + 1 = 9.
    return image.type == WarpType_64f ? kernels64f[image.layout * 4 + mode]
                                      : kernels[(image.type / 8 * 6 + image.layout) * 4 + mode];
  }
};

// The order matters to callers: tests that take element 0 get the Sse2 build wherever the
// processor runs it, because erasing keeps the order of the rest.
std::vector<Tables> runnableTables() {
  std::vector<Tables> tables = {{Rules::Sse2, gWarpKernelTable_Sse2, gWarpKernelTable64f_Sse2},
                                {Rules::Ssse3, gWarpKernelTable_Ssse3, gWarpKernelTable64f_Ssse3},
                                {Rules::Sse41, gWarpKernelTable_Sse41, gWarpKernelTable64f_Sse41},
                                {Rules::Avx, gWarpKernelTable_Avx, gWarpKernelTable64f_Avx}};
  // Calling a kernel whose instructions the processor lacks would end the whole test program, so
  // such a build is dropped here and not reported as a failure.
  std::erase_if(tables, [](const Tables& t) { return !ProcessorRuns(t.rules); });
  return tables;
}

// One span per row of dst, whose first row counts as firstRow.
void run(const Tables& tables, Mode mode, WarpImage& src, WarpImage& dst, const std::vector<WarpRowSpan>& spans,
         const AffineCoeffs& inverse, int32_t firstRow = 0) {
  // The scratch holds two floats per destination column, so its size follows the destination and
  // not the source.
  const Guarded<float> scratch(size_t(2 * dst.width));
  // The last row is inclusive: 13 spans from row 5 cover rows 5 to 17. The row number enters the
  // mapping, while dst.data() and spans.data() already point at the first of these rows. The
  // source limits are the last valid column and row, not the size.
  tables.kernel(src, mode)(src.data(), dst.data(), src.step, dst.step, firstRow, firstRow + int32_t(spans.size()) - 1,
                           spans.data(), &inverse, src.width - 1, src.height - 1, scratch.data());
}

// One channel of a source, and what each mode makes of it at a point inside.
struct Reference {
  const WarpImage& src;
  Rules rules;
  int channel;

  // Clamping repeats the border pixels for windows that hang over the edge. With a width of 6,
  // column -1 reads column 0 and column 7 reads column 5.
  double at(int x, int y) const {
    return src.get(std::clamp(x, 0, src.width - 1), std::clamp(y, 0, src.height - 1), channel);
  }
  // The outer weights of the 4 x 4 sums are negative between pixels, so a sum can leave the range
  // of its pixels. Integer formats saturate, and floating-point formats keep the overshoot.
  double limited(double value) const { return src.integral() ? std::clamp(value, 0.0, src.largest()) : value; }
  // rint follows the current rounding mode, by default halves to even: 2.5 gives 2 and 3.5 gives
  // 4.
  double toEven(double value) const { return src.integral() ? limited(std::rint(value)) : value; }
  bool isLater() const { return rules != Rules::Sse2; }
  // Relies on the enumerators of Rules rising from Sse2 to Avx.
  bool isFloatGray() const { return src.type == WarpType_8u && src.layout == WarpLayout_C1 && rules >= Rules::Sse41; }

  double nearest(double x, double y) const {
    // The two roundings part at halves: 2.5 becomes 2 with lrint, which takes the even neighbour,
    // but 3 with 0.5 added and the fraction cut off. Cutting off equals rounding down because the
    // points compared are not negative.
    return src.type == WarpType_64f && isLater() ? at(std::lrint(x), std::lrint(y)) : at(int(x + 0.5), int(y + 0.5));
  }

  double linear(double x, double y) const {
    // The narrowing must come before the split into pixel and fraction, so that both come from the
    // single-precision coordinate.
    if (isFloatGray()) x = float(x), y = float(y);
    // On the last column the pair of pixels is moved back by one and the fraction becomes 1. With
    // a width of 6, x = 5 gives i = 4 and fx = 1, so column 6 is not needed.
    const int i = std::min(int(x), src.width - 2), j = std::min(int(y), src.height - 2);
    // One formula in two precisions. The type of the fractions decides in which precision the
    // pixels are held and the differences taken, so callers choose it through their arguments.
    const auto differences = [&]<class Real>(Real fx, Real fy) {
      const Real a = at(i, j), b = at(i + 1, j), c = at(i, j + 1), d = at(i + 1, j + 1);
      const Real top = (b - a) * fx + a, bottom = (d - c) * fx + c;
      return (bottom - top) * fy + top;
    };
    // These are single precision on purpose, since the exact comparison needs the same rounding as
    // the kernels. The 64f case passes its own double fractions and reads its pixels again inside
    // the lambda.
    const float fx = x - i, fy = y - j, a = at(i, j), b = at(i + 1, j), c = at(i, j + 1), d = at(i + 1, j + 1);
    if (src.type == WarpType_64f) return differences(x - i, y - j);
    // Halves go up here: a blend of exactly 0.5 gives 1, while toEven below would give 0.
    if (isFloatGray()) return int(differences(fx, fy) + 0.5f);
    if (src.type == WarpType_8u) {
      // Weights are whole steps of 1/16384. A fraction of 0.5 - 2^-16 is 8191.75 steps and rounds
      // to 8192, so between pixels 0 and 1 the result is 1, where the float formula above gives 0.
      const long wx = std::lrint((x - i) * 16384), wy = std::lrint((y - j) * 16384);
      // The shifts of 8 and 20 together remove the 28 bits that two weights of 14 bits add, and
      // 524288 is half of 2^20. After the first shift a row is at most 255 * 64 = 16320, so its
      // product with a weight still fits 32 bits.
      const long top = (long(a) * (16384 - wx) + long(b) * wx) >> 8;
      const long bottom = (long(c) * (16384 - wx) + long(d) * wx) >> 8;
      return (top * (16384 - wy) + bottom * wy + 524288) >> 20;
    }
    // The remaining formulas agree on paper but round differently, and linear results are compared
    // with a tolerance of 0. Layouts other than C1 use differences, 16u in C1 blends down the
    // columns first, and what is left blends along the rows first. Do not merge them.
    if (src.layout != WarpLayout_C1) return toEven(differences(fx, fy));
    if (src.type == WarpType_16u) return toEven((a * (1 - fy) + c * fy) * (1 - fx) + (b * (1 - fy) + d * fy) * fx);
    return (a * (1 - fx) + b * fx) * (1 - fy) + (c * (1 - fx) + d * fx) * fy;
  }

  // The 4 x 4 sum around (i, j), without any rounding.
  double sum(int i, int j, const std::array<double, 4>& wx, const std::array<double, 4>& wy) const {
    double value = 0;
    // k runs through the window row by row. k = 6 is column i + 1 of row j, with weights wx[2] and
    // wy[1].
    for (int k = 0; k < 16; ++k) value += at(i - 1 + k % 4, j - 1 + k / 4) * wx[k % 4] * wy[k / 4];
    return limited(value);
  }

  double cubic(double x, double y) const {
    // The weights of the cubic through four points at -1, 0, 1 and 2. At t = 0.5 they are -0.0625,
    // 0.5625, 0.5625 and -0.0625, which add up to 1.
    const auto weights = [](double t) {
      return std::array{-t * (t - 1) * (t - 2) / 6, (t + 1) * (t - 1) * (t - 2) / 2, -(t + 1) * t * (t - 2) / 2,
                        (t + 1) * t * (t - 1) / 6};
    };
    // The window is moved inside the source instead of repeating border pixels, so t can leave the
    // range 0 to 1: x = 0.25 gives i = 1 and t = -0.75. The clamp needs a source of at least 4 by
    // 4, since its lower limit must not exceed its upper one.
    const int i = std::clamp(int(x), 1, src.width - 3), j = std::clamp(int(y), 1, src.height - 3);
    return sum(i, j, weights(x - i), weights(y - j));
  }

  double catmullRom(double x, double y) const {
    const auto weights = [](double t) {
      return std::array{((-0.5 * t + 1) * t - 0.5) * t, (1.5 * t - 2.5) * t * t + 1, ((-1.5 * t + 2) * t + 0.5) * t,
                        (0.5 * t - 0.5) * t * t};
    };
    // No clamp here, unlike in cubic. A window that overhangs gets its missing pixels from at,
    // which repeats the border.
    const int i = int(x), j = int(y);
    return sum(i, j, weights(x - i), weights(y - j));
  }

  double operator()(Mode mode, double x, double y) const {
    return mode == Nearest  ? nearest(x, y)
           : mode == Linear ? linear(x, y)
           : mode == Cubic  ? cubic(x, y)
                            : catmullRom(x, y);
  }
};

// Nearest and linear are exact; the sums of the others are as close as their precision allows.
double toleranceOf(Mode mode, int32_t type) {
  if (mode == Nearest || mode == Linear) return 0;
  // The reference sums are not rounded to whole numbers, so even a perfectly rounded 8-bit result
  // can be 0.5 away.
  if (type == WarpType_8u) return mode == Cubic ? 2 : 0.501;
  return type == WarpType_16u ? 1 : type == WarpType_32f ? 2e-3 : 1e-11;
}

// Runs a kernel on spans as wide as the source allows, some of them empty, and compares the whole destination.
void checkKernel(const Tables& tables, Mode mode, WarpImage& src, WarpImage& dst, const AffineCoeffs& m) {
  // A first row other than 0 shows whether a kernel uses the row number for the mapping without
  // also moving the destination pointer.
  const int32_t firstRow = 5;
  // Starting from the present contents makes a write outside the spans, or to a channel that
  // should stay, count as a difference.
  std::vector<double> expected = dst.values();
  std::vector<WarpRowSpan> spans;
  double rowX = m.c01 * firstRow + m.c02, rowY = m.c11 * firstRow + m.c12;
  for (int row = 0; row < dst.height; ++row, rowX += m.c01, rowY += m.c11) {
    const auto inside = [&](int column) {
      const double x = m.c00 * column + rowX, y = m.c10 * column + rowY;
      return x >= 0 && x <= src.width - 1 && y >= 0 && y <= src.height - 1;
    };
    // If no column of the row maps into the source, first ends at dst.width and last at one less,
    // which is an empty span.
    int first = 0;
    while (first < dst.width && !inside(first)) ++first;
    // Rows 3, 10, 17 and so on keep last at first - 1, so they are empty even where points lie
    // inside. Elsewhere the span ends at the first column outside, because a straight line crosses
    // a rectangle in one piece.
    int last = first - 1;
    while (row % 7 != 3 && last + 1 < dst.width && inside(last + 1)) ++last;
    spans.push_back({first, last});

    // The start is a product, and the columns after it are reached by adding. Computing every x as
    // a product would round differently on long spans and could pick another weight.
    double x = m.c00 * first + rowX, y = m.c10 * first + rowY;
    for (int column = first; column <= last; ++column, x += m.c00, y += m.c10) {
      for (int c = 0; c < dst.written(); ++c) {
        expected[dst.indexOf(column, row, c)] = Reference{src, tables.rules, c}(mode, x, y);
      }
    }
  }
  run(tables, mode, src, dst, spans, m, firstRow);
  const std::vector<double> actual = dst.values();
  for (size_t i = 0; i < actual.size(); ++i) {
    ASSERT_NEAR(actual[i], expected[i], toleranceOf(mode, src.type))
        << "element " << i << ", code " << src.type + src.layout << ", mode " << mode << ", build "
        << int(tables.rules);
  }
}

// Turns and scales about the centres of both images.
AffineCoeffs randomMap(const WarpImage& src, const WarpImage& dst) {
  const double angle = RandomReal(0, 7), scale = RandomReal(0.3, 1.2), c = scale * cos(angle), s = scale * sin(angle);
  // The 5 matches firstRow in checkKernel. Without it the centre of the destination would not meet
  // the centre of the source.
  const double x = dst.width / 2.0, y = 5 + dst.height / 2.0;
  return {c, s, src.width / 2.0 - c * x - s * y, -s, c, src.height / 2.0 + s * x - c * y};
}

TEST(WarpKernels, ComputeTheirSpansAndNothingElse) {
  for (const Tables& tables : runnableTables()) {
    for (const int32_t code : AllFormatCodes()) {
      for (const Mode mode : {Nearest, Linear, Cubic, CatmullRom}) {
        // Four pixels is the smallest side that the cubic reference accepts.
        WarpImage src(code, RandomInt(4, 14), RandomInt(4, 14), RandomInt(0, 5)), dst(code, 21, 13, RandomInt(0, 5));
        checkKernel(tables, mode, src, dst, randomMap(src, dst));
        // Row 5 maps to 0.75 * 5 - 3.75 = 0, so the first span runs along the top row of the
        // source, and odd columns fall halfway between two pixels.
        checkKernel(tables, mode, src, dst, {0.5, 0, 0, 0, 0.75, -3.75});  // ties, and the last column
      }
    }
  }
}

TEST(WarpKernels, BlendLongSpansOfFourBytePixelsExactly) {
  const double hair = 0x1p-15;  // half a weight step
  // The maps touch the borders and the ties of the weights. The second walks backwards from column
  // 199, starting on the last source row, 39. In the third, column 1 has a fraction of 1 - 2^-15,
  // or 16383.5 steps, which rounds to the full weight 16384. The last reaches 183 + 16 = 199, the
  // last column, in its final row.
  const AffineCoeffs edgeCases[] = {
      {1, 0, 0, 0, 1, -5},        {-1, 0, 199, 0, -1, 44},      {1, 0, -hair, 0, 1, 28 - hair},
      {1, 0, 3 * hair, 0, 1, -5}, {hair, 1, 182.99, 0.1, 0, 0}, {0, 1, 183, 0.13, 0, 0},
  };
  for (const Tables& tables : runnableTables()) {
    for (const int32_t layout : {WarpLayout_AC4, WarpLayout_C4}) {
      WarpImage src(layout, 200, 40), dst(layout, 301, 12);
      for (const AffineCoeffs& map : edgeCases) checkKernel(tables, Linear, src, dst, map);
      for (int round = 0; round < 8; ++round) checkKernel(tables, Linear, src, dst, randomMap(src, dst));
    }
  }
  // These sides lie around the limits of signed and unsigned 16-bit numbers, and one lies well
  // beyond them.
  for (const int32_t side : {32767, 32768, 65534, 65535, 140000}) {
    WarpImage wide(WarpLayout_AC4, side, 2), tall(WarpLayout_AC4, 2, side), dst(WarpLayout_AC4, 64, 2);
    // The walk starts 40 pixels before the last column and advances 0.7 per pixel, so columns 0 to
    // 57 are inside and the span ends just before the border.
    checkKernel(runnableTables()[0], Linear, wide, dst, {0.7, 0, side - 41.0, 0.01, 0, 0.1});
    checkKernel(runnableTables()[0], Linear, tall, dst, {0.01, 0, 0.1, 0.7, 0, side - 41.0});
  }
}

// Every few pixels these lines pass through a tie between two weights, or a hair beside it. The rounding of the walk's
// additions, which grows along the span, then decides.
TEST(WarpKernels, RoundWeightsAsTheWalkDoesHoweverFarItDrifts) {
  const Tables tables = runnableTables()[0];
  WarpImage wide(WarpLayout_C4, 40000, 2), tall(WarpLayout_C4, 2, 40000), dst(WarpLayout_C4, 30000, 1);
  for (const double besideTie : {0.0, 0x1p-27, -0x1p-27}) {
    for (const double step : {0.1, -0.3, 0.7}) {
      // The added 2^-15 is half a weight step. The start leaves room for 30000 columns: 0.7 climbs
      // from 18000 to about 39000, and -0.3 falls from 39000 to about 30000, both inside the 40000
      // pixels.
      const double start = (step > 0 ? 18000 : 39000) + 0x1p-15 + besideTie;
      checkKernel(tables, Linear, wide, dst, {step, 0, start, 0, 0, 0.4});
      checkKernel(tables, Linear, tall, dst, {0, 0, 0.4, step, 0, start});
    }
  }
}

TEST(WarpKernels, BlendSeveralBandsOfRowsAtAnyAngle) {
  WarpImage src(WarpLayout_AC4, 250, 170), dst(WarpLayout_AC4, 300, 160);
  for (int round = 0; round < 6; ++round) checkKernel(runnableTables()[0], Linear, src, dst, randomMap(src, dst));
}

// For the address sanitizer.
TEST(WarpKernels, ReadNothingOutsideTheSourceWhereverThePointsLie) {
  // The points leave the source on both sides, go beyond the range of 32-bit integers, or are not
  // numbers at all: INFINITY times row 0 is NaN.
  const AffineCoeffs maps[] = {{0.5, 0, -3, 0, 1, -3},
                               {-0.5, 0, 8, 0, -1, 8},
                               {1e9, 0, -1e10, 0, 1e9, -3e9},
                               {0, 0, NAN, 0.1, 0, 1},
                               {0.1, 0, 1, 0, INFINITY, 1}};
  for (const Tables& tables : runnableTables()) {
    for (const int32_t code : AllFormatCodes()) {
      WarpImage src(code, 5, 4), dst(code, 24, 12);
      for (const Mode mode : {Nearest, Linear, Cubic, CatmullRom}) {
        // The spans claim all 24 columns whatever the map says, which is why this calls run and
        // not checkKernel. No values are compared.
        for (const AffineCoeffs& map : maps) run(tables, mode, src, dst, std::vector(12, WarpRowSpan{0, 23}), map);
      }
    }
  }
}

TEST(WarpKernels, SkipCubicPointsMoreThanAPixelOutsideExceptInSse2Doubles) {
  for (const Tables& tables : runnableTables()) {
    for (const int32_t code : AllFormatCodes()) {
      WarpImage src(code, 5, 4), dst(code, 24, 1);
      const std::vector<double> before = dst.values();
      // The last source column is 4, so the first point, at 5.5, is already one and a half pixels
      // outside and the others are farther away.
      run(tables, Cubic, src, dst, {{0, 23}}, {1, 0, 5.5, 0, 0, 1});
      EXPECT_EQ(dst.values() == before, src.type != WarpType_64f || tables.rules != Rules::Sse2);
    }
  }
}

TEST(WarpKernels, RoundAsTheirBuildDoes) {
  struct Case {
    Mode mode;
    int32_t code;
    // Columns 0 and 5 repeat columns 1 and 4, and all rows are alike, so y matters just where the
    // window overhangs.
    std::array<double, 4> columns1To4;
    double x, y;
    // Indexed by the numeric value of Rules, so the order must be Sse2, Ssse3, Sse41, Avx.
    std::array<double, 4> byBuild;
  };
  // Most cases are ties. Cubic of 0, 4, 4, 0 halfway is 8 * 0.5625 = 4.5, which becomes 5 in 8u
  // but 4 in 16u. Catmull-Rom of 5, 5, 0, 0 is 2.5, which becomes 3 in Sse2 and 2 in the later
  // builds. 2^-130 is subnormal in single precision, and Sse2 is expected to turn it into 0.
  const Case cases[] = {
      {Nearest, WarpType_8u, {1, 2, 3, 4}, 2.5, 2, {3, 3, 3, 3}},
      {Nearest, WarpType_64f, {1, 2, 3, 4}, 2.5, 2, {3, 2, 2, 2}},
      {Linear, WarpType_8u, {0, 0, 1, 0}, 2.5, 2, {1, 1, 1, 1}},
      {Linear, WarpType_16u, {0, 0, 1, 0}, 2.5, 2, {0, 0, 0, 0}},
      {Linear, WarpType_8u, {0, 0, 1, 0}, 2.5 - 0x1p-16, 2, {1, 1, 0, 0}},
      {Linear, WarpType_8u | WarpLayout_P3, {0, 0, 1, 0}, 2.5 - 0x1p-16, 2, {1, 1, 1, 1}},
      {Linear, WarpType_64f, {0, 0, 0, 1}, 3 - 0x1p-25, 2, {-0x1p-25, 0, 0, 0}},
      {Cubic, WarpType_8u, {0, 4, 4, 0}, 2.5, 2, {5, 5, 5, 5}},
      {Cubic, WarpType_8u, {0, 0, 255, 0}, 2 + 4.5 / 512, 2, {2, 2, 2, 2}},  // the table position ties to even
      {Cubic, WarpType_16u, {0, 4, 4, 0}, 2.5, 2, {4, 4, 4, 4}},
      {Cubic, WarpType_16u, {0, 12, 12, 0}, 2.5, 2, {14, 14, 14, 14}},
      {CatmullRom, WarpType_8u, {1, 1, 0, 0}, 2.5, 2, {1, 0, 0, 0}},
      {CatmullRom, WarpType_16u, {5, 5, 0, 0}, 2.5, 2, {3, 2, 2, 2}},
      {CatmullRom, WarpType_16u, {5, 5, 0, 0}, 2.5, 4, {3, 3, 3, 3}},  // the window overhangs
      {CatmullRom, WarpType_8u, {1, 0, 0, 0}, 1.5, 4, {1, 0, 0, 0}},   // the nudge survives single precision
      {CatmullRom, WarpType_8u, {0, 255, 255, 0}, 2.5, 2, {255, 255, 255, 255}},
      {CatmullRom, WarpType_32f, {0, 0x1p-130, 0, 0}, 2, 2, {0, 0x1p-130, 0x1p-130, 0x1p-130}},
  };
  for (const Case& test : cases) {
    WarpImage src(test.code, 6, 6), dst(test.code, 1, 1);
    src.forEachElement([&](int x, int y, int c) { src.set(x, y, c, test.columns1To4[std::clamp(x - 1, 0, 3)]); });
    for (const Tables& tables : runnableTables()) {
      // With all steps 0 the map is constant, so the one destination pixel samples exactly (x, y).
      run(tables, test.mode, src, dst, {{0, 0}}, {0, 0, test.x, 0, 0, test.y});
      EXPECT_EQ(dst.get(0, 0, 0), test.byBuild[int(tables.rules)]) << "case " << &test - cases;
    }
  }
}

// At these points another form of the weights, another precision or another order of the sums changes the last bit.
TEST(WarpKernels, SumTheirWindowsToTheLastBit) {
  struct ByLayout {
    // Doubles hold the 32f results exactly, so one type serves for all formats and the comparison
    // can be for equality.
    double gray, planar, interleaved;
  };
  struct Case {
    Mode mode;
    int32_t type;
    double x, y;  // below 1, Catmull-Rom's window overhangs
    ByLayout sse2, later;
  };
  // clang-format off
  const Case cases[] = {
      {Cubic, WarpType_8u, 1.02, 2.4, {145, 145, 145}, {145, 145, 145}},
      {Cubic, WarpType_8u, 1.01, 1.01, {147, 147, 147}, {147, 147, 147}},
      {Cubic, WarpType_16u, 2.26, 1.68, {47576, 47576, 47576}, {47576, 47576, 47576}},
      {Cubic, WarpType_16u, 1.35, 2.83, {62354, 62354, 62354}, {62355, 62355, 62354}},
      {Cubic, WarpType_16u, 1.03, 1.31, {32052, 32052, 32052}, {32052, 32052, 32052}},
      {Cubic, WarpType_32f, 1.03, 1.01, {31089.3926f, 31089.3926f, 31089.3926f},
                                        {31089.3926f, 31089.3926f, 31089.3926f}},
      {Cubic, WarpType_64f, 1.58, 2.05, {38295.618271280488, 38295.618271280495, 38295.618271280488},
                                        {38295.618271280509, 38295.618271280509, 38295.618271280502}},
      {Cubic, WarpType_64f, 1.03, 1.26, {31948.586177872778, 31948.586177872774, 31948.586177872778},
                                        {31948.586177872778, 31948.586177872778, 31948.586177872774}},
      {CatmullRom, WarpType_16u, 1.66, 2.72, {60638, 60638, 60638}, {60639, 60639, 60639}},
      {CatmullRom, WarpType_16u, 1.52, 1.01, {49132, 49132, 49132}, {49133, 49133, 49132}},
      {CatmullRom, WarpType_16u, 1.34, 2.18, {39149, 39149, 39149}, {39149, 39149, 39149}},
      {CatmullRom, WarpType_32f, 1.48, 2.96, {65055.6211f, 65055.6211f, 65055.6211f},
                                             {65055.6289f, 65055.6289f, 65055.625f}},
      {CatmullRom, WarpType_32f, 1.01, 1.01, {30244.7168f, 30244.7168f, 30244.7168f},
                                             {30244.7227f, 30244.7227f, 30244.7207f}},
      {CatmullRom, WarpType_32f, 0.17, 2.78, {58444.8203f, 58444.8203f, 58444.8203f},
                                             {58444.8242f, 58444.8242f, 58444.8242f}},
      {CatmullRom, WarpType_64f, 2.39, 1.37, {43023.964620142673, 43023.964620142666, 43023.964620142673},
                                             {43023.964620142688, 43023.964620142688, 43023.964620142673}},
      {CatmullRom, WarpType_64f, 1.01, 1.03, {30488.158577668284, 30488.158577668288, 30488.158577668284},
                                             {30488.158577668284, 30488.158577668284, 30488.158577668288}},
      {CatmullRom, WarpType_64f, 0.51, 1.55, {32249.677666573629, 32249.677666573625, 32249.677666573629},
                                             {32249.677666573629, 32249.677666573625, 32249.677666573629}},
      {CatmullRom, WarpType_64f, 0.01, 1.34, {22289.000503715422, 22289.000503715419, 22289.000503715422},
                                             {22289.000503715422, 22289.000503715419, 22289.000503715422}},
  };
  // clang-format on
  for (const Case& test : cases) {
    for (int32_t layout = 0; layout < kWarpLayoutCount; ++layout) {
      WarpImage src(test.type | layout, 6, 6), dst(test.type | layout, 1, 1);
      src.forEachElement([&](int x, int y, int c) {
        const int pixel = 6 * y + x;
        // A scrambled but repeatable pattern, the same in all channels. The modulus keeps it
        // within the format: pixel 2 gives 8 * 7919 = 63352, or 100 in 8 bits. The largest
        // product, for pixel 35, still fits an int.
        src.set(x, y, c, pixel * pixel * pixel * 7919 % (test.type == WarpType_8u ? 251 : 65521));
      });
      for (const Tables& tables : runnableTables()) {
        run(tables, test.mode, src, dst, {{0, 0}}, {0, 0, test.x, 0, 0, test.y});
        const auto [gray, planar, interleaved] = tables.rules == Rules::Sse2 ? test.sse2 : test.later;
        const double ofChannels = dst.pixelFormat.planar ? planar : interleaved;
        // The last written channel is the one compared. As the channels hold equal sources, one
        // expected value per kind of layout is enough.
        EXPECT_EQ(dst.get(0, 0, dst.written() - 1), layout == WarpLayout_C1 ? gray : ofChannels)
            << "case " << &test - cases << ", layout " << layout << ", build " << int(tables.rules);
      }
    }
  }
}

// Just left of column 3, the window of a nudged point no longer holds column 1.
TEST(WarpKernels, NudgeCubicDoublesOnlyInTheSse2Build) {
  WarpImage src(WarpType_64f, 6, 6), dst(WarpType_64f, 1, 1);
  src.forEachElement([&](int x, int y, int c) { src.set(x, y, c, x == 1); });
  for (const Tables& tables : runnableTables()) {
    // Without a nudge the window covers columns 1 to 4, and column 1 adds about -8e-9, which is
    // small but not 0. Moved to column 3 or past it, the window covers columns 2 to 5 and the sum
    // is exactly 0.
    run(tables, Cubic, src, dst, {{0, 0}}, {0, 0, 3 - 5e-8, 0, 0, 2});
    EXPECT_EQ(dst.get(0, 0, 0) == 0, tables.rules == Rules::Sse2);
  }
}

// Only the arithmetic of the source's edge turns a subnormal value into 0, which shows where it was used.
TEST(WarpKernels, DecideCatmullRomOfFloatsByPairsInTheAvxBuild) {
  WarpImage src(WarpType_32f, 14, 8), dst(WarpType_32f, 14, 2);
  src.forEachElement([&](int x, int y, int c) { src.set(x, y, c, 0x1p-130); });
  for (const Tables& tables : runnableTables()) {
    // The Sse2 build turns this value into 0 inside the source too, so its result would not show
    // which arithmetic was used.
    if (tables.rules == Rules::Sse2) continue;
    // Windows of columns 1 to 11 fit the source, and those of 0 and 12 overhang. From column 0 the
    // pairs are (0, 1) and (10, 11), so column 1 shares the edge arithmetic and column 11 does
    // not. From column 1 the pairs are (1, 2) and (11, 12), and it is the other way round.
    run(tables, CatmullRom, src, dst, {{0, 13}, {1, 13}}, {1, 0, 0.25, 0, 1, 3.25});
    const bool pairs = tables.rules == Rules::Avx;
    EXPECT_EQ(dst.get(1, 0, 0) == 0, pairs);
    EXPECT_NE(dst.get(11, 0, 0), 0);
    EXPECT_NE(dst.get(1, 1, 0), 0);
    EXPECT_EQ(dst.get(11, 1, 0) == 0, pairs);
  }
}

}  // namespace
}  // namespace vantrel
