// The primitives that rewrite an image in place: mirror, colour matrix, gamma, constants and Gaussian noise.
#include <algorithm>
#include <cmath>

#include "primitives/core/float_modes.h"
#include "primitives/point/point.h"
#include "tests/support/images.h"

namespace vantrel {
namespace {

// A random frame in guarded rows, and what it held at first.
struct Image : StoredFrame {
  // The frame is drawn once and handed on, so the stored rows and the old copy start out equal.
  // Drawing it separately for each would make every comparison meaningless.
  Image(int width, int height) : Image(RandomFrame(width, height)) {}
  explicit Image(const TestFrame& frame) : StoredFrame(frame), old(frame) {}

  int before(int x, int y, int c) const { return old.at(x, y)[c]; }
  // The rule sees only the old copy, never the rewritten pixels, which matters where a result
  // comes from another place in the image.
  testing::AssertionResult follows(auto rule) const { return SameFrame(frame(), ByRule(old, rule)); }

  const TestFrame old;
};

// The calls run in the order of the list, and many have a second argument wrong to show which
// check comes first. MirrorImage needs at least two rows or columns along the axis it flips, and
// accepts a step of 0 for a single row.
TEST(InPlace, ChecksComeInOrder) {
  uint8_t p[16] = {};
  const float m[12] = {};
  uint32_t seed = 5;
  const std::pair<Status, Status> cases[] = {
      {MirrorImage(nullptr, 4, 0, 1, 3), StatusNullPointer},
      {MirrorImage(p, 4, 0, 1, 3), StatusBadSize},
      {MirrorImage(p, 4, 1, 1, 3), StatusBadAxis},
      {MirrorImage(p, 8, 2, 1, MirrorTopToBottom), StatusBadSize},
      {MirrorImage(p, 8, 2, 1, MirrorBothWays), StatusBadSize},
      {MirrorImage(p, 4, 1, 2, MirrorLeftToRight), StatusBadSize},
      {MirrorImage(p, 0, 2, 1, MirrorLeftToRight), StatusOk},
      {ApplyColorMatrix(p, 0, 0, 1, nullptr), StatusNullPointer},
      {ApplyColorMatrix(p, 0, 0, 1, m), StatusBadSize},
      {ApplyColorMatrix(p, 0, 1, 1, m), StatusBadStep},
      {GammaForward(nullptr, 0, 0, 1), StatusNullPointer},
      {GammaInverse(p, 0, 1, 0), StatusBadSize},
      {GammaForward_Ssse3b(p, 0, 1, 1), StatusBadStep},
      {AddConstant(nullptr, p, 4, 0, 1, 0), StatusNullPointer},
      {SubtractConstant(p, p, 4, 1, 0, 0), StatusBadSize},
      {FillColorBytes_8u_AC4_Sse2(nullptr, p, 4, 0, 1), StatusNullPointer},
      {AddNoiseGauss(p, 0, 0, 1, 0, 8, nullptr), StatusNullPointer},
      {AddNoiseGauss(p, 0, 0, 1, 0, 8, &seed), StatusBadSize},
      {AddNoiseGauss(p, 0, 1, 1, 0, 8, &seed), StatusBadStep},
  };
  for (const auto& c : cases) EXPECT_EQ(c.first, c.second) << "case " << &c - cases;
  // None of the refused noise calls may have advanced the seed.
  EXPECT_EQ(seed, 5);
}

TEST(MirrorImage, MovesOnlyTheColors) {
  for (const auto& build : ALL_BUILDS(MirrorImage)) {
    for (int round = 0; round < 200; ++round) {
      // At least two pixels each way, since a single row or column is refused for some axes.
      const Image image(RandomInt(2, 27), RandomInt(2, 5));
      const int axis = round % 3;
      ASSERT_EQ(build.call(image.data(), image.step, image.width, image.height, axis), StatusOk);
      ASSERT_TRUE(image.follows([&](int x, int y, int c) {
        // Axis 0 flips the rows, 1 the columns and 2 both. In a width of 5, axis 1 fills column 1
        // from column 3.
        return image.before(axis != 0 ? image.width - 1 - x : x, axis != 1 ? image.height - 1 - y : y, c);
      })) << build.name
          << ", axis " << axis;
    }
  }
}

TEST(ApplyColorMatrix, RoundsToNearestEvenWhateverTheHostsMode) {
  // The first row makes many ties; the second shows the order of the sums.
  const float m[12] = {0.75f, 0.125f, 0.125f, 0.75f, 30000.1f, 0.3f, 0.7f, -3e6f, -0.2f, -0.2f, 1.4f, -0.4f};
  for (const auto& build : ALL_BUILDS(ApplyColorMatrix)) {
    const Image image(303, 200);
    {
      // The block ends the host's rounding mode before the rule below runs, because std::nearbyint
      // follows the current mode.
      const HostRounding host(FE_TOWARDZERO);
      build.call(image.data(), image.step, image.width, image.height, m);
      // Both rounding bits set mean rounding toward zero, so the call must have put back the mode
      // it found.
      EXPECT_EQ(CpuGetMxcsr() & kMxcsrRoundingBits, kMxcsrRoundingBits);
    }
    EXPECT_TRUE(image.follows([&](int x, int y, int k) {
      const auto product = [&](int c) { return image.before(x, y, c) * m[4 * k + c]; };
      // The grouping is part of the rule, since float sums of such different sizes depend on their
      // order. Ties go to the even number: blue 2 with green and red 1 gives 0.75 + 1.5 + 0.125 +
      // 0.125 = 2.5 in the first row, which becomes 2.
      return std::nearbyint((m[4 * k + 3] + product(0)) + (product(2) + product(1)));
    })) << build.name;
  }
}

TEST(ApplyColorMatrix, TakesNanAsTooLarge) {
  // The colours are multiplied by 0, so only the last number of each row decides: NaN and infinity
  // give 255, minus infinity gives 0.
  const float m[12] = {0, 0, 0, NAN, 0, 0, 0, INFINITY, 0, 0, 0, -INFINITY};
  Pixel pixel = {1, 2, 3, 4};
  ApplyColorMatrix(pixel.data(), 4, 1, 1, m);
  EXPECT_EQ(pixel, (Pixel{255, 255, 0, 4}));
}

TEST(ColorMatrixRow, ServesOtherTypesAndLayouts) {
  // Outputs: 1000 x2, x0 / 2, NaN.
  const float columns[16] = {0, 0.5f, 0, 0, 0, 0, 0, 0, 1000, 0, 0, 0, 0, 0, NAN, 0};
  // The matrix is stored by input here, four outputs for each, not by output as in
  // ApplyColorMatrix. For the first pixel, 1000 * -40 saturates at -32768 and -5 / 2 = -2.5 goes
  // to the even -2. The count of 8 is in values, and each fourth value is kept.
  for (const auto& build : ALL_BUILDS(ColorMatrixRow_16s_AC4)) {
    std::vector<int16_t> row = {-5, 0, -40, 9, 7, 0, 3, 8};
    build.call(row.data(), row.data(), 8, columns);
    EXPECT_EQ(row, (std::vector<int16_t>{-32768, -2, 32767, 9, 3000, 4, 32767, 8}));
  }
  for (const auto& build : ALL_BUILDS(ColorMatrixRow_16u_P3)) {
    const uint16_t src[] = {5, 7, 0, 0, 70, 1};
    std::vector<uint16_t> dst(7);
    // Offsets are in bytes from the first plane. The second and third source planes start at bytes
    // 4 and 8, the destination's at 10 and 6, so its planes lie out of order and the value at
    // index 2 stays 0.
    const int32_t offsets[] = {4, 8, 10, 6};
    build.call(src, dst.data(), offsets, 2, columns);
    EXPECT_EQ(dst, (std::vector<uint16_t>{65535, 1000, 0, 65535, 65535, 2, 4}));
  }
  float pixel[] = {5, 0, -70};
  ColorMatrixRow_32f_C3_Sse2(pixel, pixel, 3, columns);
  // Floats are neither limited nor rounded, and NaN passes through.
  EXPECT_TRUE(pixel[0] == -70000 && pixel[1] == 2.5f && std::isnan(pixel[2]));
}

TEST(Gamma, FollowsTheCurveBothWays) {
  const auto forward = [](double i) {
    return i / 255 < 0.018 ? 4.5 * i : 255 * (1.099 * std::pow(i / 255, 0.45) - 0.099);
  };
  const auto inverse = [](double i) {
    return i / 255 < 0.081 ? i / 4.5 : 255 * std::pow((i / 255 + 0.099) / 1.099, 1 / 0.45);
  };
  const auto check = [](const auto& builds, auto curve) {
    for (const auto& build : builds) {
      const Image image(101, 20);
      build.call(image.data(), image.step, image.width, image.height);
      EXPECT_TRUE(image.follows([&](int x, int y, int c) { return std::nearbyint(curve(image.before(x, y, c))); }))
          << build.name;
    }
  };
  check(ALL_BUILDS(GammaForward), forward);
  check(ALL_BUILDS(GammaInverse), inverse);
}

TEST(Constants, ScaleWithTiesToEven) {
  for (const auto& [builds, sign] : {std::pair{ALL_BUILDS(AddConstant), 1}, {ALL_BUILDS(SubtractConstant), -1}}) {
    for (const auto& build : builds) {
      for (const int scale : {INT32_MIN, -9, -8, -7, -1, 0, 1, 2, 7, 8, 9, 10, INT32_MAX}) {
        const Image image(103, 15);
        const uint8_t value[] = {0, 100, 255};
        ASSERT_EQ(build.call(value, image.data(), image.step, image.width, image.height, scale), StatusOk);
        // A lambda may not capture a structured binding by reference in every language version, so
        // sign is copied under its own name.
        EXPECT_TRUE(image.follows([&, sign = sign](int x, int y, int c) {
          // The sum is divided by two to the power of scale: 101 + 100 at scale 1 is 100.5 and
          // becomes 100. The scale is clamped before the minus sign because INT32_MIN can't be
          // negated, and 99 places already drive any byte to 0 or far beyond 255.
          return std::nearbyint(std::ldexp(image.before(x, y, c) + sign * value[c], -std::clamp(scale, -99, 99)));
        })) << build.name
            << ", scale " << scale;
      }
    }
  }
}

// The noise as it is defined: one point after the other, in double precision.
struct PlainNoise {
  static uint32_t congruential(uint32_t z) { return 69069 * z + 1013904243; }

  // Subtracts with a borrow over the last three numbers, then adds a second, congruential
  // sequence. A difference that is negative as a signed number sets the borrow for the next call
  // and loses another 18. The nested exchanges move a to b and b to c. The factor brings the
  // signed 32-bit sum into the range from -1 to 1.
  double uniform() {
    const uint32_t t = b - c + borrow;
    borrow = int32_t(t) < 0 ? -1 : 0;
    c = std::exchange(b, std::exchange(a, borrow ? t - 18 : t));
    d = congruential(d);
    return int32_t(a + d) * 4.656612873077e-10;
  }

  int next(int mean, int stdDev) {
    while (pending.empty()) {
      const double u = uniform(), v = uniform(), s = v * v + u * u;
      // Only points inside the unit circle count, and the centre is left out because its logarithm
      // is infinite. A rejected point still uses up two numbers.
      if (s >= 1 || s == 0) continue;
      const double f = std::sqrt(std::log(s) * -2 / s);
      // Each accepted point gives two values, and the one from u is taken first because they leave
      // from the back. Conversion to int comes after the mean is added and cuts toward zero.
      pending = {int(v * stdDev * f + mean), int(u * stdDev * f + mean)};
    }
    const int value = pending.back();
    pending.pop_back();
    return value;
  }

  // A caller gives only a, and b and c derive from it in the order of declaration, so the members
  // can't be reordered. Afterwards a is also the seed that AddNoiseGauss hands back.
  uint32_t a, b = congruential(a), c = congruential(b), d = 1131199209;
  int32_t borrow = -1;
  std::vector<int> pending = {};
};

// The first pixel shows noise of -18, 0 and 39. The fourth byte stays 7.
TEST(AddNoiseGauss, WorkedExample) {
  std::vector<Pixel> row(4, {100, 100, 100, 7});
  uint32_t seed = 1;
  AddNoiseGauss(row[0].data(), 16, 4, 1, 0, 20, &seed);
  EXPECT_EQ(row, (std::vector<Pixel>{{82, 100, 139, 7}, {126, 95, 88, 7}, {73, 103, 110, 7}, {117, 95, 150, 7}}));
  EXPECT_EQ(seed, 2866379264);
}

TEST(AddNoiseGauss, EstimatesNeverShowInTheResult) {
  const struct {
    int width, height, mean, stdDev;
  } cases[] = {{1, 1, 0, 8}, {1, 9, 0, 50}, {257, 3, 9, 0}, {513, 300, 0, 8}, {641, 300, 0, 255}, {500, 300, 130, 1}};
  for (const auto& build : ALL_BUILDS(AddNoiseGauss)) {
    for (const auto& c : cases) {
      const Image image(c.width, c.height);
      uint32_t seed = Random()();
      // The seed is copied before the call, which overwrites it.
      PlainNoise plain{seed};
      build.call(image.data(), image.step, image.width, image.height, c.mean, c.stdDev, &seed);
      EXPECT_TRUE(image.follows([&](int x, int y, int k) {
        // Each call takes the next number, so the rule depends on being asked once per colour, in
        // row, pixel and colour order.
        return image.before(x, y, k) + plain.next(c.mean, c.stdDev);
      })) << build.name
          << ", width " << c.width;
      // Equal seeds mean that both used equally many numbers. For one pixel that is two accepted
      // points, whose fourth value is dropped.
      EXPECT_EQ(seed, plain.a);
    }
  }
}

}  // namespace
}  // namespace vantrel
