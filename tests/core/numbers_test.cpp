// The roundings and the Lanczos-3 table.
#include "primitives/core/numbers.h"

#include <cmath>

#include "primitives/core/lanczos3_table.h"
#include "tests/support/support.h"

namespace vantrel {
namespace {

template <class Real>
void checkRoundings() {
  const struct {
    Real value;
    int16_t towardZero, nearestEven, halfUp, halfAway;
  } cases[] = {{2.5, 2, 2, 3, 3},
               {3.5, 3, 4, 4, 4},
               {-2.5, -2, -2, -2, -3},
               {-2.75, -2, -3, -2, -3},
               {1e20, 32767, 32767, 32767, 32767},
               {-INFINITY, -32768, -32768, -32768, -32768},
               {NAN, 0, 0, 0, 0}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.value);
    EXPECT_EQ(towardZero<int16_t>(c.value), c.towardZero);
    EXPECT_EQ(nearestEven<int16_t>(c.value), c.nearestEven);
    EXPECT_EQ(halfUp<int16_t>(c.value), c.halfUp);
    EXPECT_EQ(halfAway<int16_t>(c.value), c.halfAway);
    EXPECT_EQ(nearestEven<uint8_t>(c.value), clamp<int>(c.nearestEven, 0, 255));
  }
  // A float destination takes the value as it is, without rounding.
  EXPECT_EQ(halfAway<float>(Real(-2.5)), -2.5f);
  const volatile Real tooLarge = 3e9;  // converted by the processor, not by the compiler
  EXPECT_EQ(truncateToInt(tooLarge), INT32_MIN);
}

TEST(Roundings, DifferAtHalvesAndAllSaturate) {
  checkRoundings<float>();
  checkRoundings<double>();
  EXPECT_EQ(saturate<uint16_t>(int64_t(1) << 40), 65535);
  EXPECT_EQ(saturate<int8_t>(-129), -128);
}

// Entry i belongs to x = i / 100. The kernel ends at x = 3, so entries 300 to 303 are zero.
TEST(Lanczos3Table, FollowsTheKernel) {
  const auto sinc = [](double x) { return x == 0 ? 1 : std::sin(M_PI * x) / (M_PI * x); };
  for (int i = 0; i < 304; ++i) {
    EXPECT_NEAR(kLanczos3Table[i], i < 300 ? sinc(i / 100.0) * sinc(i / 300.0) : 0, 1.5e-7) << i;
  }
  EXPECT_EQ(kLanczos3Table[1], 0.99981719f);
  EXPECT_EQ(kLanczos3Table[125], -0.13287102f);
  // At x = 1 the kernel crosses zero, where the tolerance above would accept either sign, so the
  // sign bit is checked by itself.
  EXPECT_TRUE(std::signbit(kLanczos3Table[100]));
}

}  // namespace
}  // namespace vantrel
