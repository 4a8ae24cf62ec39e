// The order in which the float rows of the fixed filters round, held bit for bit against formulas given as text.
#include "primitives/filters/fixed/unlisted.h"
#include "tests/filters/images.h"

namespace vantrel {
namespace {

// Works a formula out strictly from left to right, but for parentheses. The letters a to e are the five taps, x is the
// centre element, and a number before a letter or a parenthesis multiplies it.
class Formula {
 public:
  Formula(const char* text, std::array<float, 5> taps, float centre) : next(text), taps(taps), centre(centre) {}

  // Reads the text as it adds, so a Formula can be evaluated once. Each + or - is a rounded float
  // operation: with a = 1e8, b = 1 and c = -1e8, a+b+c is 0 but a+c+b is 1. It stops at the end of
  // the text or at a closing parenthesis, which term() then skips.
  float value() {
    float sum = term();
    while (*next == '+' || *next == '-') sum = *next++ == '+' ? sum + term() : sum - term();
    return sum;
  }

 private:
  float term() {
    const char first = *next++;
    // x has to be tested before the taps, as it also lies above 'a' and would index past the five.
    if (first == 'x') return centre;
    if (first >= 'a') return taps[first - 'a'];
    if (first == '(') {
      const float inner = value();
      ++next;
      return inner;
    }
    const float factor = float(std::stoi(std::string(next - 1)));
    while (std::isdigit(*next)) ++next;
    return factor * term();
  }

  const char* next;
  std::array<float, 5> taps;
  float centre;
};

// The formulas for the two halves of each block of eight, for a last group of four, and for single elements.
struct Order {
  Order(const char* everywhere) : Order(everywhere, everywhere, everywhere, everywhere) {}
  Order(const char* first, const char* second, const char* group, const char* single)
      : first(first), second(second), group(group), single(single) {}

  // For a count of 15, elements 0 to 3 take first, 4 to 7 second, 8 to 11 group and 12 to 14
  // single.
  const char* at(int32_t i, int32_t count) const {
    return i < count / 8 * 8 ? (i % 8 < 4 ? first : second) : i < count / 4 * 4 ? group : single;
  }
  const char *first, *second, *group, *single;
};

struct Rows {
  Rows() {
    // Not whole numbers as in TestImage, since different orders must be able to round differently.
    for (float& value : in) value = float(RandomReal(-100, 100));
    for (float& value : centre) value = float(RandomReal(-100, 100));
  }
  alignas(16) float in[5 * 64], centre[64], out[64] = {};
};

// Runs a row with the taps `distance` floats apart, starting `shift` floats past an aligned address.
void expectOrder(Order order, float factor, PixelFormat format, int32_t distance, int32_t shift,
                 const std::function<const float*(Rows& rows, const float* in, int32_t count)>& run) {
  for (int round = 0; round < 120; ++round) {
    Rows rows;
    // Whole pixels up to 24 elements. With a stride of 3 the counts are 3, 6 and so on to 24, each
    // met 15 times in the 120 rounds.
    const int32_t count = format.stride * (1 + round % (24 / format.stride));
    const float *in = rows.in + shift, *out = run(rows, in, count);
    for (int32_t i = 0; i < count; ++i) {
      if (i % format.stride >= format.channels) continue;
      // in points at the first tap, not at the centre. Formulas of three taps leave d and e
      // unread.
      const std::array taps = {in[i], in[i + distance], in[i + 2 * distance], in[i + 3 * distance],
                               in[i + 4 * distance]};
      const char* text = order.at(i, count);
      ASSERT_EQ(out[i], Formula(text, taps, rows.centre[i]).value() * factor) << text << " at " << i << " of " << count;
    }
  }
}

template <class Kernel>
void expectAcross(const std::vector<Build<Kernel>>& builds, PixelFormat format, Order order, float factor = 1,
                  int32_t shift = 0) {
  for (const auto& build : builds) {
    SCOPED_TRACE(build.name);
    expectOrder(order, factor, format, format.stride, shift, [&](Rows& rows, const float* in, int32_t count) {
      if constexpr (std::is_same_v<Kernel, FixedFilterLaplaceRowKernel>) {
        build.call(rows.centre, in, rows.out, count);
      } else {
        build.call(in, rows.out, count);
      }
      return rows.out;
    });
  }
}

void expectLoader(const std::vector<Build<FixedFilterRowLoader>>& builds, Order order, int32_t distance = 64) {
  for (const auto& build : builds) {
    SCOPED_TRACE(build.name);
    expectOrder(order, 1, kC1, distance, 0, [&](Rows& rows, const float* in, int32_t count) {
      std::ranges::fill(rows.out, 7);
      build.call(in, rows.out, count, 4 * distance);
      // A loader fills up its last group of four with zeros and writes nothing after it: with a
      // count of 5, elements 5 to 7 must be 0 and element 8 still 7.
      for (int32_t i = count; i < count + 4; ++i) EXPECT_EQ(rows.out[i], i < (count + 3) / 4 * 4 ? 0 : 7);
      return rows.out;
    });
  }
}

void expectFiveRows(const std::vector<Build<FixedFilter5x5Kernel>>& builds, Order order, float factor = 1,
                    int32_t dstShift = 0) {
  for (const auto& build : builds) {
    SCOPED_TRACE(build.name);
    expectOrder(order, factor, kC1, 64, 0, [&](Rows& rows, const float* in, int32_t count) {
      build.call(in, in + 64, in + 128, in + 192, in + 256, rows.out + dstShift, count);
      return rows.out + dstShift;
    });
  }
}

#define ROW(stem, layout) FIVE_BUILDS(FixedFilter##stem##_32f_##layout), k##layout

TEST(FloatOrder, OfTheLoaders) {
  expectLoader(FIVE_BUILDS(FixedFilterColSum111_32f), "a+b+c");
  expectLoader(FIVE_BUILDS(FixedFilterColSum121_32f), "a+c+2b");
  // 61 floats are 244 bytes, so the second and third rows no longer start at multiples of 16, and
  // the blocks of eight add in another order.
  expectLoader(FIVE_BUILDS(FixedFilterColSum121_32f), {"a+2b+c", "a+2b+c", "a+c+2b", "a+c+2b"}, 61);
  expectLoader(FIVE_BUILDS(FixedFilterColSum5Init_32f), "a+b+c+d+e");
  expectLoader(FIVE_NAMED(SCHARR_3_DOWN(32f)), "3(a+c)+10b");
  expectLoader(FIVE_NAMED(SECOND_3_DOWN(32f)), "a+c-2b");
}

TEST(FloatOrder, Of3x3Sums) {
  // plain4 is for layouts of stride 4, whose counts are multiples of four, so its last formula is
  // never reached.
  const Order plain4 = {"a+(b+c)", "a+b+c", "a+c+b", ""}, weighted = {"a+2b+c", "a+2b+c", "a+2b+c", "a+c+2b"};
  expectAcross(ROW(PrewittHorizRow, C1), "a+b+c");
  expectAcross(ROW(PrewittHorizRow, C3), "a+b+c");
  expectAcross(ROW(PrewittHorizRow, C4), plain4);
  expectAcross(ROW(Lowpass3x3Row, AC4), plain4, 0.11111111194f);
  expectAcross(ROW(SobelHorizRow, C1), weighted);
  expectAcross(ROW(SobelHorizRow, AC4), "a+b+(b+c)");
  expectAcross(ROW(Gauss3x3Row, C3), weighted, 0.0625);
  expectAcross(ROW(Gauss3x3Row, C4), "a+b+(b+c)", 0.0625);
}

TEST(FloatOrder, Of3x3Differences) {
  // x counts nine times because the sum taken away includes the centre when a, b and c are column
  // sums: 9 - 1 is the 8 of kHipass3. In the same way 25x makes the 24 of kHipass5.
  expectAcross(ROW(Laplace3x3Row, C1), "9x-a-b-c");
  expectAcross(ROW(Laplace3x3Row, C3), {"9x-(a+b)-c", "9x-a-b-c", "9x-(a+b+c)", "9x-a-b-c"});
  expectAcross(ROW(Laplace3x3Row, C4), {"9x-(a+(b+c))", "9x-(a+b+c)", "9x-(a+b+c)", ""});
  expectAcross(ROW(Sharpen3x3Row, AC4), {"17x-a-(b+c)", "17x-(a+b)-c", "17x-(a+b+c)", ""}, 0.125);
}

TEST(FloatOrder, Of5x5Windows) {
  const char* block = "25x-(a+e+(b+c)+d)";
  expectAcross(ROW(Hipass5x5Row, C1), {block, block, block, "25x-(a+b+c+d+e)"});
  for (const auto& build : FIVE_BUILDS(FixedFilterLowpass5x5Row_32f_C3)) {
    for (const int32_t count : {9, 15}) {  // single elements follow the group if there is none before them
      // 9 is a block and one single element, 15 a block, a group of four and three single ones.
      // The order of the single ones depends on the count, which Order can't express, hence the
      // separate loop.
      const Order order = {"a+c+b+d+e", "a+b+c+d+e", "a+c+b+e+d", count == 9 ? "a+c+b+e+d" : "a+b+c+e+d"};
      for (int round = 0; round < 30; ++round) {
        Rows rows;
        build.call(rows.in, rows.out, count);
        for (int32_t i = 0; i < count; ++i) {
          const float* w = rows.in + i;
          ASSERT_EQ(rows.out[i], Formula(order.at(i, count), {w[0], w[3], w[6], w[9], w[12]}, 0).value() * 0.04f);
        }
      }
    }
  }
}

TEST(FloatOrder, RunningSumsCarryTheirErrors) {
  // The 1 is lost beside 10^8 and doesn't come back when that leaves.
  alignas(16) const float column[] = {1e8, 1, 0, 0, 0, 0}, pixels[24] = {1e8, 0, 0, 0, 1};
  alignas(16) float sums[4], means[8] = {};
  FixedFilterColSum5Init_32f_Sse2(column, sums, 1, 4);
  // Takes away column[0] and adds column[5], so it needs the sums of the call before. Elements 1
  // to 5 add up to 1, yet 1e8 - 1e8 + 0 leaves 0.
  FixedFilterColSum5Slide_32f_Sse2(column, sums, 1, 4);
  EXPECT_EQ(sums[0], 0);
  FixedFilterLowpass5x5Row_32f_AC4_Sse2(pixels, means, 8);
  EXPECT_EQ(means[0], 4e6);
  // The second window starts one pixel on and holds the 1, so adding it afresh would give 0.04.
  EXPECT_EQ(means[4], 0);
}

void expectTapRows(const std::vector<Build<FixedFilter5x5RowFunction>>& builds, PixelFormat format,
                   const std::array<const char*, 3>& formulas) {
  for (const auto& build : builds) {
    SCOPED_TRACE(build.name);
    for (int row = 0; row < 3; ++row) {
      // These stay outside the lambda, which returns a pointer into them, and 24 is the largest
      // count that expectOrder picks. One call stores all three rows; each pass of the loop
      // compares one.
      alignas(16) float taps[3][24];
      expectOrder(formulas[row], 1, format, format.stride, 1, [&](Rows&, const float* in, int32_t count) {
        build.call(in, taps[0], taps[1], taps[2], count);
        return taps[row];
      });
    }
  }
}

TEST(FloatOrder, OfTapRows) {
  const char* inner = "2(3c)-3(a+e)";
  // The formulas are the three different rows of the symmetric kLaplace5. Multiplied out, the last
  // one has -4(a+e), 6(b+d) and 8c + 12c = 20c; how the products are split decides the rounding.
  expectTapRows(ROW(Laplace5x5Load, C1), {"0a-(a+e)-3(b+d)-4c", inner, "2(3(b+d))-4(a+e)+(8c+4(3c))"});
  expectTapRows(ROW(Laplace5x5Load, C3), {"0a-(a+e)-3(b+d)-(c+3c)", inner, "2(3(b+d))-(a+e+3(a+e))+(2(c+3c)+4(3c))"});
  expectTapRows(ROW(Laplace5x5Load, C4), {"0a-(a+e)-3(b+d)-c-3c", inner, "2(3(b+d))-(a+e+3(a+e))+20c"});
  expectTapRows(ROW(Gauss5x5Load, C3), {"2(a+e)+7(b+d)+12c", "7(a+e)+31(b+d)+52c", "12(a+e)+52(b+d)+127c"});
  expectFiveRows(FIVE_NAMED(TAP_SUM_ROW(Laplace, 32f)), "a+b+c+d+e");
  expectFiveRows(FIVE_NAMED(TAP_SUM_ROW(Gauss, 32f)), "a+b+c+d+e", 0.0017513134516775608f);
}

TEST(FloatOrder, OfDerivatives) {
  const char *farLast = "4(b+d)+6c+(a+e)", *nearLast = "a+e+6c+4(b+d)", *middleLast = "a+e+4(b+d)+6c";
  // Indexed by how many floats the source lies past a multiple of 16 bytes. The three texts all
  // weigh the taps 1, 4, 6, 4, 1 and differ in which term is added last.
  const Order byShift[] = {{nearLast, nearLast, nearLast, farLast},
                           farLast,
                           {farLast, middleLast, farLast, farLast},
                           {nearLast, nearLast, nearLast, farLast}};
  for (int32_t shift = 0; shift < 4; ++shift) {
    expectAcross(FIVE_NAMED(SMOOTH_5_ACROSS(32f)), kC1, byShift[shift], 1, shift);
  }
  expectFiveRows(FIVE_NAMED(SMOOTH_5_DOWN(32f)), {farLast, farLast, farLast, nearLast});
  // Here the destination lies two floats off alignment while the source stays aligned, and the
  // blocks change their order.
  expectFiveRows(FIVE_NAMED(SMOOTH_5_DOWN(32f)), nearLast, 1, 2);
  expectFiveRows(FIVE_NAMED(FORWARD_5_DOWN(32f)), "e-a+2(d-b)");
  expectAcross(FIVE_NAMED(BACKWARD_5_ACROSS(32f)), kC1, "a-e+2(b-d)");
  expectAcross(FIVE_NAMED(SECOND_5_ACROSS(32f)), kC1, "a+e-2c");
}

}  // namespace
}  // namespace vantrel
