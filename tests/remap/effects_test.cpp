// Explode, Faceted, Eye and Whirl.
#include <cmath>
#include <complex>
#include <utility>

#include "effects/remap.h"
#include "tests/support/support.h"

namespace vantrel {
namespace {

// Exercises one remapping effect whose first setting chooses among four modes. Most tests send in
// a frame whose pixels spell out their own position, so the result tells where each pixel was
// fetched from. Other tests change settings between frames or compare a used effect with a new
// one, because the maps persist from frame to frame and must be rebuilt at the right moments.
constexpr int32_t kExplode = 1050, kFaceted = 1051, kEye = 1052, kWhirl = 1053;

// Each pixel says where it is, `scale` levels to the pixel; red tells it from the black outside.
TestFrame coordinateFrame(int32_t width, int32_t height, int32_t scale = 1) {
  TestFrame frame(width, height);
  for (int32_t y = 0; y < height; ++y) {
    // Positions are unambiguous only while x * scale and y * scale stay below 256.
    for (int32_t x = 0; x < width; ++x) frame.at(x, y) = {uint8_t(x * scale), uint8_t(y * scale), 99, 255};
  }
  return frame;
}

// Checks an effect against `source`, which maps a pixel's offset from the centre to that of its source.
void expectDistortion(TestEffect&& effect, std::complex<double> (*source)(std::complex<double>)) {
  // Six levels to the pixel show shifts of a fraction of a pixel, and the largest value, 40 * 6 =
  // 240, still fits a byte.
  const int32_t width = 41, height = 30, scale = 6;
  const std::complex<double> centre(width / 2.0, height / 2.0);
  TestFrame expected(width, height, {0, 0, 0, 255});
  for (int32_t y = 0; y < height; ++y) {
    for (int32_t x = 0; x < width; ++x) {
      const std::complex<double> from = centre + source(std::complex<double>(x, y) - centre);
      // A source outside the frame leaves the pixel black and opaque.
      if (from.real() < 0 || from.real() > width - 1 || from.imag() < 0 || from.imag() > height - 1) continue;
      expected.at(x, y) = {uint8_t(from.real() * scale), uint8_t(from.imag() * scale), 99, 255};
    }
  }
  effect(RandomFrame(width, height));  // nothing of it may show in the next frame
  // The expected bytes are cut off rather than rounded, so one level of difference is allowed.
  EXPECT_TRUE(SameFrame(effect(coordinateFrame(width, height, scale)), expected, 1));
}

TEST(RemapEffects, LimitTheirSettingsByMode) {
  EXPECT_EQ(TestEffect(kExplode).get(), (Args{0, 6, 2}));
  EXPECT_EQ(TestEffect(kFaceted).get(), (Args{1, 3, 16}));
  EXPECT_EQ(TestEffect(kEye).get(), (Args{2, 70, 2}));
  EXPECT_EQ(TestEffect(kWhirl).get(), (Args{3, 50, 0}));
  const std::pair<Args, Args> cases[] = {{{0, 99, 5}, {0, 30, 16}},
                                         {{1, 0, 1}, {1, 1, 2}},
                                         {{2, -5, 5}, {2, 0, 16}},
                                         {{3, 500, 50}, {3, 100, 10}},
                                         {{7, 4, 4}, {7, 3, 16}}};
  // The limits follow the mode in the first number, not the effect's id, so one id serves for all
  // cases. Modes 0 and 2 have no use for a third number here and set it to 16, as does the unknown
  // mode 7.
  for (const auto& [given, kept] : cases) EXPECT_EQ(TestEffect(kFaceted, given).get(), kept);
}

TEST(RemapEffects, ExplodeDrawsItsOffsetsOnce) {
  // From this seed the draws are 41, 18467, 6334, 26500, 19169, 15724.
  gExplodeSeed = 1;
  TestEffect explode(kExplode);
  const TestFrame frame = coordinateFrame(30, 20), result = explode(frame);
  // A source column lies from 6 to the left up to 5 to the right, cut off at the frame's edge.
  // Column 0 can therefore choose from 6 columns, column 1 from 7 and column 2 from 8, which are
  // the divisors here. The first pixel comes from (5, 5) and the second from (6, 4).
  EXPECT_EQ(result.at(0, 0), frame.at(41 % 6, 18467 % 6));
  EXPECT_EQ(result.at(1, 0), frame.at(6334 % 7, 26500 % 6));
  EXPECT_EQ(result.at(2, 0), frame.at(19169 % 8, 15724 % 6));
  for (int32_t i = 0; i < 30 * 20; ++i) {
    const auto [x, y, red, fourth] = result.pixels[i];
    EXPECT_TRUE(x >= i % 30 - 6 && x < i % 30 + 6 && y >= i / 30 - 6 && y < i / 30 + 6 && red == 99) << i;
  }
  EXPECT_TRUE(SameFrame(explode(frame), result));
  // A new effect carries on from the shared seed, so it draws other offsets.
  EXPECT_FALSE(TestEffect(kExplode)(frame) == result);
}

TEST(RemapEffects, FacetedTurnsWholeBlocks) {
  const TestFrame frame = coordinateFrame(11, 9);
  for (int32_t turns = 1; turns <= 3; ++turns) {
    TestFrame expected = frame;
    // Only whole blocks turn. In a frame of 11 by 9, columns 8 to 10 and row 8 keep their pixels.
    for (int32_t y = 0; y < 8; ++y) {
      for (int32_t x = 0; x < 8; ++x) {
        // After one turn the top left pixel of a block comes from its top right, (3, 0), which is
        // a quarter turn to the left. After three turns it comes from the bottom left, (0, 3).
        const int32_t i = x % 4, j = y % 4, fromI[] = {3 - j, 3 - i, j}, fromJ[] = {i, 3 - j, 3 - i};
        expected.at(x, y) = frame.at(x - i + fromI[turns - 1], y - j + fromJ[turns - 1]);
      }
    }
    EXPECT_TRUE(SameFrame(TestEffect(kFaceted, {1, turns, 4})(frame), expected)) << turns;
  }
}

TEST(RemapEffects, EyeMagnifiesTheMiddle) {
  // A cap 9 high on a rim of 15 belongs to a sphere of radius 17.
  expectDistortion(TestEffect(kEye, {2, 60}), [](std::complex<double> at) {
    // The rim is half the shorter side, 15, and strength 60 makes the cap 60% of that, 9, so the
    // radius is (225 + 81) / 18 = 17. A pixel 7.5 from the centre is fetched from about 6.3,
    // nearer the middle, which enlarges it.
    return abs(at) >= 15 ? at : std::polar(15 * std::asin(abs(at) / 17) / std::asin(15 / 17.0), arg(at));
  });
  const TestFrame frame = coordinateFrame(8, 8, 30);
  // Both ends of the strength must leave the centre in place, including 0, where the cap is flat
  // and no sphere fits it.
  for (const int32_t strength : {0, 100}) EXPECT_EQ(TestEffect(kEye, {2, strength})(frame).at(4, 4), frame.at(4, 4));
}

TEST(RemapEffects, WhirlTwistsAndDamps) {
  expectDistortion(TestEffect(kWhirl, {3, 0, 0}), [](std::complex<double> at) { return at; });
  // The angle is the distance times strength / 3600, so 100 gives a divisor of 36 and 90 gives 40.
  expectDistortion(TestEffect(kWhirl, {3, 100, 0}),
                   [](std::complex<double> at) { return at * std::polar(1.0, abs(at) / 36); });
  // Damping also shortens the distance. With these settings a pixel 10 from the centre is fetched
  // from 5 away, turned by a quarter radian.
  expectDistortion(TestEffect(kWhirl, {3, 90, 4}),
                   [](std::complex<double> at) { return at * std::polar(1 / (abs(at) / 10 + 1), abs(at) / 40); });
}

TEST(RemapEffects, ExplodeDrawsAgainOnlyForOtherSettingsOrAfterAnotherSize) {
  const TestFrame frame = coordinateFrame(30, 20);
  TestEffect explode(kExplode, {0, 30});
  const TestFrame first = explode(frame);
  // No frame runs with this setting, so going back to 30 must leave the old maps in use.
  explode.set({0, 5});
  explode.set({0, 99, 7});  // which is limited to what the maps were built with
  EXPECT_TRUE(SameFrame(explode(frame), first));

  explode.set({0, 29});
  const TestFrame second = explode(frame);
  EXPECT_FALSE(second == first);
  EXPECT_TRUE(SameFrame(explode(frame), second));

  // A different effect with a different frame size is enough to make this one draw again, so the
  // size last built for is shared between effects.
  TestEffect{kEye}(RandomFrame(5, 5));
  EXPECT_FALSE(explode(frame) == second);
}

TEST(RemapEffects, TakeNewSettingsWithTheNextFrame) {
  const TestFrame frame = RandomFrame(20, 16);
  TestEffect effect(kFaceted);
  TestFrame previous = effect(frame);
  // One number changes at a time. Mode 7 doesn't exist.
  for (const Args args : {Args{1, 3, 4}, {1, 2, 4}, {3, 2, 4}, {3, 80, 4}, {3, 80, 0}, {2, 80}, {7}, {2, 80}}) {
    SCOPED_TRACE(testing::PrintToString(args));
    effect.set(args);
    const TestFrame result = effect(frame);
    EXPECT_TRUE(SameFrame(result, args[0] == 7 ? frame : TestEffect(kFaceted, args)(frame)));
    // The exchange keeps this result for the next round, which shows that each change has an
    // effect. Returning from mode 7 must bring the earlier distortion back.
    EXPECT_FALSE(result == std::exchange(previous, result));
  }
}

// A frame one pixel wide or high is sampled by the nearest kernel.
TEST(RemapEffects, KeepThinFramesWhereNothingMoves) {
  for (const auto& [width, height] : {std::pair{1, 1}, {1, 7}, {7, 1}}) {
    const TestFrame frame = RandomFrame(width, height);
    TestFrame opaque = frame;
    // Remapping makes every pixel opaque even where nothing moves.
    for (Pixel& pixel : opaque.pixels) pixel[3] = 255;
    // Blocks of 2 don't fit into a frame one pixel wide or high, so no block turns.
    for (const Args args : {Args{1, 1, 2}, Args{2, 100}, Args{3, 0, 10}}) {
      EXPECT_TRUE(SameFrame(TestEffect(kFaceted, args)(frame), opaque)) << "mode " << args[0];
    }
  }
}

TEST(RemapEffects, RebuildTheirMapsOnRequest) {
  const TestFrame frame = RandomFrame(20, 16);
  CRemap effect;
  effect.SetEffectArgs(Args{0, 6}.data());
  effect.RebuildMaps();
  const auto process = [&](TestFrame copy) {
    // Proc rewrites its buffer, so each run gets its own copy of the frame.
    effect.Proc(copy.pixels[0].data(), copy.width, copy.height);
    return copy;
  };
  const TestFrame exploded = process(frame);
  // Neither settings nor size have changed, so only this request can make the offsets differ.
  effect.RebuildMaps();
  EXPECT_FALSE(process(frame) == exploded);
}

}  // namespace
}  // namespace vantrel
