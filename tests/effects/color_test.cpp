// The effects that do their own pixel work, against their formulas.
#include <sys/mman.h>

#include <algorithm>

#include "tests/support/support.h"

namespace vantrel {
namespace {

// The fourth byte takes no part, and the division drops the remainder: 255, 255 and 254 give 764 /
// 3 = 254.
int mean(Pixel pixel) { return (pixel[0] + pixel[1] + pixel[2]) / 3; }

// Random pixels under a row that holds every byte value and every sum of three.
TestFrame richFrame() {
  // The sums 0 to 765 fill 766 columns, and one more column stays random.
  TestFrame frame = RandomFrame(767, 3);
  for (int sum = 0; sum <= 765; ++sum) {
    // The three rounded-down thirds add up to `sum` again: 7 gives 2, 2 and 3.
    for (int c = 0; c < 3; ++c) frame.at(sum, 0)[c] = (sum + c) / 3;
  }
  return frame;
}

TEST(ColorEffects, WorkedExamples) {
  const Pixel plain = {10, 20, 30, 40};
  // The effects run at their default settings here. For 1031 that is 2, so 200 gains 4 * 73 / 255
  // = 1, while 128 gains 4 * 1 / 255 = 0. For 1035 the mean of 30, 0, 0 is 10, and the tints make
  // it -10, 25 and 45, the first of which ends at 0.
  const struct {
    int32_t id;
    Pixel before, after;
  } cases[] = {
      {1060, plain, {0, 0, 30, 40}},
      {1061, plain, {0, 20, 0, 40}},
      {1062, plain, {10, 0, 0, 40}},
      {1063, plain, {0, 20, 30, 40}},
      {1064, plain, {10, 0, 30, 40}},
      {1065, plain, {10, 20, 0, 40}},
      {1066, plain, {10, 0, 30, 40}},
      {1059, {0, 128, 255, 77}, {255, 127, 0, 77}},
      {1036, {255, 255, 254, 7}, {254, 254, 254, 7}},
      {1035, {30, 0, 0, 7}, {0, 25, 45, 7}},
      {1031, {200, 0, 128, 7}, {201, 0, 128, 7}},
  };
  for (const auto& c : cases) EXPECT_EQ(TestEffect(c.id)(c.before), c.after) << c.id;
  // With k = 255 + 400 = 655 and a mean of 127, the middle byte becomes (655 * 128 >> 8) + 127 -
  // (655 * 127 >> 8) = 327 + 127 - 324 = 130. The other two leave the byte range and stop at 0 and
  // 255.
  EXPECT_EQ(TestEffect(1033, {200})(Pixel{0, 128, 255, 7}), (Pixel{0, 130, 255, 7}));
  EXPECT_EQ(TestEffect(1062, {1067})(plain), (Pixel{10, 0, 0, 40})) << "an unknown id keeps the mask";
}

TEST(ColorEffects, SettingsHaveDefaultsAndLimits) {
  for (const auto& [id, preset, limit] : {std::tuple{1031, 2, 200}, {1033, 2, 200}, {1034, 10, 200}, {1071, 10, 20}}) {
    // Distinct values show that the call fills in only the first setting and leaves the other five
    // as they were.
    Args args = {0, 1, 2, 3, 4, 5};
    Vantrel_GetEffectArgs(TestEffect(id).handle, args.data());
    EXPECT_EQ(args, (Args{preset, 1, 2, 3, 4, 5}));
    EXPECT_EQ(TestEffect(id, {500}).get()[0], limit);
    EXPECT_EQ(TestEffect(id, {-500}).get()[0], -limit);
  }
}

TEST(ColorEffects, GrayAndOldFilmUseTheMean) {
  const TestFrame frame = richFrame();
  const int tint[] = {-20, 15, 35};
  EXPECT_TRUE(
      SameFrame(TestEffect(1036)(frame), ByRule(frame, [&](int x, int y, int) { return mean(frame.at(x, y)); })));
  // The rule hands over values from -20 to 290, so the comparison also covers both ends of the
  // byte range.
  EXPECT_TRUE(SameFrame(TestEffect(1035)(frame),
                        ByRule(frame, [&](int x, int y, int c) { return mean(frame.at(x, y)) + tint[c]; })));
}

TEST(ColorEffects, ContrastSaturationAndEmbossAtEverySetting) {
  const TestFrame frame = richFrame();
  for (int setting = -200; setting <= 200; ++setting) {
    const auto contrast = [&](int x, int y, int c) {
      // The amount comes from the distance to 127, so the division rounds alike on both sides. A
      // negative setting makes it negative and pulls values towards 127, or past it when strong:
      // at -200, 227 becomes 227 - 156 = 71.
      const int value = frame.at(x, y)[c], amount = 2 * setting * std::abs(127 - value) / 255;
      return value > 127 ? value + amount : value - amount;
    };
    const auto saturation = [&](int x, int y, int c) {
      // The factor counts in 256ths but is 255 at setting 0, so there the formula changes pixels:
      // a 0 beside a mean of 100 would become 100 - 99 = 1. The effect leaves the frame alone at
      // 0, hence the separate case in the assertion.
      const int k = 255 + 2 * setting, m = mean(frame.at(x, y));
      return (k * frame.at(x, y)[c] >> 8) + m - (k * m >> 8);
    };
    const auto emboss = [&](int x, int y, int c) {
      // The last column and row have no neighbour to the lower right and keep their values.
      const bool last = x == frame.width - 1 || y == frame.height - 1;
      return frame.at(x, y)[c] + (last ? 0 : setting - frame.at(x + 1, y + 1)[c]);
    };
    ASSERT_TRUE(SameFrame(TestEffect(1031, {setting})(frame), ByRule(frame, contrast))) << setting;
    ASSERT_TRUE(SameFrame(TestEffect(1033, {setting})(frame), setting ? ByRule(frame, saturation) : frame)) << setting;
    ASSERT_TRUE(SameFrame(TestEffect(1034, {setting})(frame), setting ? ByRule(frame, emboss) : frame)) << setting;
  }
}

TEST(ColorEffects, ContrastSeesSaturatedValuesAbove255) {
  TestFrame frame = RandomFrame(512, 2);
  for (int x = 0; x < 256; ++x) frame.at(x, 0) = {0, 0, uint8_t(x), 1};
  for (int contrast = -200; contrast <= 200; ++contrast) {
    for (const int saturation : {-200, 0, 37, 200}) {
      // Taking brightness from the remainder by 3 mixes in -40 to 40 without another loop.
      const int brightness = contrast % 3 * 20, k = 255 + 2 * saturation;
      TestFrame expected = frame;
      for (Pixel& pixel : expected.pixels) {
        for (int c = 0; c < 3; ++c) pixel[c] = std::clamp(pixel[c] + brightness, 0, 255);
        const int mean = (pixel[0] + pixel[1] + pixel[2]) / 3;
        for (int c = 0; c < 3; ++c) {
          // Only the lower end is cut here. For {0, 0, 255} at saturation 200, the third byte
          // becomes 652 + 85 - 217 = 520, and contrast -99 brings that to 520 - 305 = 215. Cut to
          // 255 beforehand, it would end at 156.
          const int value = saturation ? std::max((k * pixel[c] >> 8) + mean - (k * mean >> 8), 0) : pixel[c];
          pixel[c] = std::clamp(value + 2 * contrast * (value - 127) / 255, 0, 255);
        }
      }
      ASSERT_TRUE(SameFrame(TestEffect(1040, {brightness, contrast, saturation})(frame), expected))
          << contrast << ", " << saturation;
    }
  }
}

TEST(ColorEffects, WorkOnFramesBeyondTwoGigabytes) {
  // One megabyte mapped over and over, with a last page of its own, so that the frame takes no memory.
  constexpr size_t kTile = 1 << 20, kTiles = 2049;
  const int tile = memfd_create("tile", 0);
  ASSERT_EQ(ftruncate(tile, kTile), 0);
  auto* frame = static_cast<uint8_t*>(
      mmap(nullptr, kTile * kTiles, PROT_READ | PROT_WRITE, MAP_PRIVATE | MAP_ANONYMOUS | MAP_NORESERVE, -1, 0));
  ASSERT_NE(frame, MAP_FAILED);
  for (size_t i = 0; i < kTiles - 1; ++i) {
    // MAP_SHARED matters: with private mappings each page written to would get a copy of its own.
    ASSERT_NE(mmap(frame + i * kTile, kTile, PROT_READ | PROT_WRITE, MAP_SHARED | MAP_FIXED, tile, 0), MAP_FAILED);
  }
  EXPECT_EQ(Vantrel_Proc(TestEffect(1059).handle, frame, kTile / 4, kTiles), 0);
  // This is a colour byte of the last pixel. Its tile starts as zeros and is inverted once,
  // whereas the shared tile is inverted once for each of its 2048 rows.
  EXPECT_EQ(frame[kTile * kTiles - 2], 255);
  munmap(frame, kTile * kTiles);
  close(tile);
}

// Each colour byte read from offsets[channel] pixels to the right, 0 beyond the row.
TestFrame shifted(const TestFrame& frame, std::array<int, 3> offsets) {
  return ByRule(frame, [&](int x, int y, int c) {
    return x + offsets[c] >= 0 && x + offsets[c] < frame.width ? frame.at(x + offsets[c], y)[c] : 0;
  });
}

TEST(Stereoscopic, MovesOneColorAgainstTheOtherTwo) {
  for (const int width : {9, 10, 23, 101, 640}) {
    const TestFrame frame = RandomFrame(width, 2);
    for (int depth = -20; depth <= 20; ++depth) {
      // The factor 41 / 4096 is about a hundredth, so depth is a percentage of the width: 10 at
      // width 640 gives 262400 >> 12 = 64. Shifting the absolute value rounds both directions
      // towards zero.
      const int s = (std::abs(depth) * width * 41 >> 12) * (depth < 0 ? -1 : 1);
      // The sixth setting must repeat the effect's own id, or the depth's sign has no effect.
      ASSERT_TRUE(SameFrame(TestEffect(1071, {depth, 0, 0, 0, 0, 1071})(frame), shifted(frame, {-s, -s, s})));
      ASSERT_TRUE(SameFrame(TestEffect(1072, {depth, 0, 0, 0, 0, 1072})(frame), shifted(frame, {-s, s, -s})));
      ASSERT_TRUE(SameFrame(TestEffect(1073, {depth, 0, 0, 0, 0, 1073})(frame), shifted(frame, {-s, s, s})));
    }
  }
}

TEST(Stereoscopic, WaitsForItsIdAndKeepsItsOwnDirection) {
  const TestFrame frame = RandomFrame(640, 1);
  TestEffect first(1071);
  // The call reports failure because of the foreign id, yet the depth is stored. Until its own id
  // has arrived, the effect passes frames through unchanged.
  EXPECT_EQ(first.set({5, 0, 0, 0, 0, 1000}), -1);
  EXPECT_EQ(first.get()[0], 5);
  EXPECT_TRUE(SameFrame(first(frame), frame));

  EXPECT_EQ(first.set({10, 0, 0, 0, 0, 1071}), 0);
  // A second effect with another direction is set up before the first runs again, so a direction
  // shared between instances would show.
  TestEffect second(1073, {10, 0, 0, 0, 0, 1073});
  EXPECT_TRUE(SameFrame(first(frame), shifted(frame, {-64, -64, 64})));
  EXPECT_TRUE(SameFrame(second(frame), shifted(frame, {-64, 64, 64})));

  EXPECT_EQ(first.set({-5}), -1);  // takes the depth, but is no record that could turn it round
  // Only the size of the depth counts here, 5 * 640 * 41 >> 12 = 32. With its own id, -5 would
  // have given {32, 32, -32}.
  EXPECT_TRUE(SameFrame(first(frame), shifted(frame, {-32, -32, 32})));
}

}  // namespace
}  // namespace vantrel
