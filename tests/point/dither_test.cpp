// Levels, dither and uniform noise.
#include "primitives/point/dither.h"

#include <algorithm>

#include "tests/support/support.h"

namespace vantrel {
namespace {

using Bytes = std::vector<uint8_t>;

// Source and destination are the same buffer, so each test that goes through here also shows that
// the body works in place. The step is exactly four bytes per pixel, with no padding. A refusal
// fails the test but still returns the frame.
TestFrame dithered(TestFrame frame, DitherType type, int levels, int noise = 0,
                   LevelsDitherSignature* body = LevelsDither_Sse2) {
  const Guarded<Pixel> pixels(frame.pixels);
  const int step = 4 * frame.width;
  EXPECT_EQ(body(pixels[0].data(), step, pixels[0].data(), step, {frame.width, frame.height}, noise, type, levels),
            StatusOk);
  frame.pixels = pixels.contents();
  return frame;
}

// Taking blue alone lets a test state one number per pixel. Green and red can't be predicted from
// their own values under error diffusion, as the last check of the next test shows.
Bytes blues(const TestFrame& frame) {
  Bytes bytes;
  for (const Pixel& pixel : frame.pixels) bytes.push_back(pixel[0]);
  return bytes;
}

// Four levels are 0, 85, 170 and 255. Ordered dither of 100 lies 15 above 85, and 15 / 85 * 15 =
// 2.6, so the places ranked 0, 1 and 2 in the tile go up to 170. Floyd-Steinberg on one row of 100
// hands on 7/16 of each error: 15 gives 106.6, then 109.4, and the sum settles near 111.7, below
// the midpoint 127.5, so the row stays 85.
TEST(LevelsDither, WorkedExamples) {
  const struct {
    DitherType type;
    int levels, width, height;
    uint8_t source;
    Bytes blues;
    int noise = 0;
  } cases[] = {
      {DitherNone, 2, 1, 1, 127, {0}},
      {DitherNone, 2, 1, 1, 128, {255}},
      {DitherNone, 41, 1, 1, 150, {152}},
      {DitherNone, 41, 1, 1, 156, {153}},
      {DitherOrdered, 4, 4, 3, 100, {170, 85, 170, 85, 85, 85, 85, 85, 85, 85, 170, 85}},
      {DitherOrdered, 8, 5, 1, 255, {255, 254, 254, 254, 255}},
      {DitherFloydSteinberg, 4, 6, 1, 100, {85, 85, 85, 85, 85, 85}},
      {DitherFloydSteinberg, 2, 4, 2, 128, {255, 0, 255, 0, 0, 255, 0, 255}},
      {DitherJarvisJudiceNinke, 2, 4, 2, 128, {255, 0, 255, 0, 0, 255, 0, 255}},
      {DitherStucki, 2, 4, 2, 128, {255, 0, 255, 0, 0, 255, 0, 255}},
      // With noise. In each of these some bytes lie so near their thresholds that a slightly different range shows.
      {DitherOrdered, 4, 4, 3, 94, {170, 85, 170, 85, 85, 170, 85, 85, 85, 85, 85, 85}, 20},
      {DitherOrdered, 4, 4, 3, 95, {170, 85, 170, 85, 85, 170, 85, 85, 170, 85, 85, 85}, 30},
      {DitherFloydSteinberg, 4, 4, 3, 86, {170, 85, 85, 85, 85, 85, 85, 0, 85, 0, 85, 85}, 70},
      {DitherJarvisJudiceNinke, 4, 4, 3, 131, {170, 85, 170, 85, 170, 170, 85, 85, 170, 85, 170, 170}, 30},
      {DitherStucki, 4, 4, 3, 138, {170, 170, 170, 85, 170, 170, 85, 85, 170, 85, 170, 85}, 60},
  };
  for (const auto& c : cases) {
    const TestFrame frame(c.width, c.height, {c.source, c.source, c.source});
    EXPECT_EQ(blues(dithered(frame, c.type, c.levels, c.noise)), c.blues) << "case " << &c - cases;
  }
  // A single pixel has no neighbours, and three equal channels treated apart would all become 255.
  // The 0 in green shows the error left by another channel.
  EXPECT_EQ(dithered({1, 1, {128, 128, 128, 9}}, DitherFloydSteinberg, 2).at(0, 0), (Pixel{255, 0, 255, 9}))
      << "errors pass from one channel to the next";
}

// With two levels a pixel turns white above 255 / 15 = 17 times its rank in the tile.
TEST(LevelsDither, OrderedTurnsATileWhiteRankByRank) {
  // Gray 100 exceeds 17 * 5 = 85 but not 17 * 6 = 102, so the six places ranked 0 to 5 turn white.
  // The frame of 7 by 6 makes the tile repeat and break off in both directions.
  const int ranks[4][4] = {{0, 8, 2, 10}, {12, 4, 14, 6}, {3, 11, 1, 9}, {15, 7, 13, 5}};
  for (uint8_t gray = 1; gray < 255; ++gray) {
    if (gray % 17 == 0) continue;  // on a threshold the last bit of a float decides
    const TestFrame frame(7, 6, {gray, gray, gray, 9});
    const auto rule = [&](int x, int y, int) { return gray > 17 * ranks[y % 4][x % 4] ? 255 : 0; };
    ASSERT_TRUE(SameFrame(dithered(frame, DitherOrdered, 2), ByRule(frame, rule))) << +gray;
  }
}

TEST(LevelsDither, KeepsAllOf256LevelsAndIsTheSameInEveryBuild) {
  const TestFrame frame = RandomFrame(37, 11);
  for (const DitherType type :
       {DitherNone, DitherFloydSteinberg, DitherJarvisJudiceNinke, DitherStucki, DitherOrdered}) {
    EXPECT_TRUE(SameFrame(dithered(frame, type, 256), frame));
    // Noise must change the result of every type except DitherNone, which ignores it.
    EXPECT_EQ(dithered(frame, type, 5, 40) == dithered(frame, type, 5), type == DitherNone);
    for (const auto& build : ALL_BUILDS(LevelsDither)) {
      // Two calls can be compared despite the noise because each call draws the same sequence.
      EXPECT_TRUE(SameFrame(dithered(frame, type, 5, 40, build.call), dithered(frame, type, 5, 40))) << build.name;
    }
  }
}

// The textbook form, which pushes each error forward. With two levels rounding decides nothing on an image this small.
TEST(LevelsDither, DiffusesAsTheTextbookDoes) {
  // The rows of shares are the pixel's own row and the two below it, and the middle column is the
  // pixel's own. The shares add up to the totals 16, 48 and 42, so the whole error is handed on.
  const std::pair<DitherType, std::array<std::array<double, 5>, 3>> methods[] = {
      {DitherFloydSteinberg, {{{0, 0, 0, 7, 0}, {0, 3, 5, 1, 0}, {}}}},
      {DitherJarvisJudiceNinke, {{{0, 0, 0, 7, 5}, {3, 5, 7, 5, 3}, {1, 3, 5, 3, 1}}}},
      {DitherStucki, {{{0, 0, 0, 8, 4}, {2, 4, 8, 4, 2}, {1, 2, 4, 2, 1}}}}};
  for (const auto& [type, shares] : methods) {
    const TestFrame frame = RandomFrame(13, 9);
    const double total = type == DitherFloydSteinberg ? 16 : type == DitherStucki ? 42 : 48;
    // Two more rows below and two more columns on either side take the errors pushed past the
    // edges, so the loop needs no bounds checks.
    double carried[9 + 2][13 + 4] = {};
    Bytes expected;
    for (int y = 0; y < 9; ++y) {
      for (int x = 0; x < 13; ++x) {
        // Clamping comes before the error is taken, so what exceeds the range is lost: 250 with 20
        // carried counts as 255 and leaves no error.
        const double value = std::clamp(frame.at(x, y)[0] + carried[y][x + 2], 0.0, 255.0);
        expected.push_back(value > 127.5 ? 255 : 0);
        for (int i = 0; i < 15; ++i) {
          // The two spare columns on the left cancel the offset of the middle share. For i = 8 the
          // error goes to row y + 1 and column x + 1, the pixel below on the right.
          carried[y + i / 5][x + i % 5] += (value - expected.back()) * shares[i / 5][i % 5] / total;
        }
      }
    }
    EXPECT_EQ(blues(dithered(frame, type, 2)), expected) << type;
  }
}

// The workers are called directly on tightly packed rows of 5 by 3 pixels, and with these
// arguments they must return the source unchanged.
TEST(LevelsDither, WorkersServeOtherLayouts) {
  for (const auto worker : {DitherNone_8u_Sse2, DitherOrdered_8u_Sse2, DitherFloydSteinberg_8u_Sse2}) {
    for (const auto& [code, bytes] : {std::pair{ChannelsC1, 1}, {ChannelsC3, 3}, {ChannelsC4, 4}}) {
      if (worker == DitherOrdered_8u_Sse2 && code == ChannelsC4) continue;
      const Guarded src(RandomBytes(bytes * 15)), dst(size_t(bytes * 15));
      EXPECT_EQ(worker(src.data(), bytes * 5, dst.data(), bytes * 5, 5, 3, 255, code), StatusOk);
      EXPECT_EQ(dst.contents(), src.contents());
    }
  }
}

// Each refused call but one also has a later argument wrong, which fixes the order: pointers,
// size, noise amount, levels. An unknown type such as -1 is accepted but writes nothing.
TEST(LevelsDither, RefusalsWriteAndKeepNothing) {
  const Pixel src = {1, 2, 3, 4};
  Pixel dst = {9, 9, 9, 9};
  EXPECT_EQ(LevelsDither(nullptr, 4, dst.data(), 4, {0, 1}, 0, 0, 2), StatusNullPointer);
  EXPECT_EQ(LevelsDither(src.data(), 4, dst.data(), 4, {0, 1}, 101, 0, 2), StatusBadSize);
  EXPECT_EQ(LevelsDither(src.data(), 4, dst.data(), 4, {1, 1}, 101, 0, 1), StatusBadNoiseAmount);
  EXPECT_EQ(LevelsDither(src.data(), 4, dst.data(), 4, {1, 1}, 50, 0, 257), StatusBadLevels);
  EXPECT_EQ(LevelsDither(src.data(), 4, dst.data(), 4, {1, 1}, 50, -1, 2), StatusOk);
  // The allocations fail at the first, second and third request in turn, and each time the blocks
  // already granted must have been released.
  for (const size_t granted : {0, 1, 2}) {
    const AllocationWatch watch(granted);
    EXPECT_EQ(LevelsDither(src.data(), 4, dst.data(), 4, {1, 1}, 50, DitherStucki, 2), StatusNoMemory);
    EXPECT_EQ(watch.liveBlocks, 0);
  }
  EXPECT_EQ(dst, (Pixel{9, 9, 9, 9}));
}

// Both generators run through the same sequence. The second real, -0.36984 + 0.5 = 0.13016, times
// 1024 is 133.3, and the second whole number is 133.
TEST(NoiseUniform, ContinuesItsSequenceAndKnowsItsKind) {
  NoiseGeneratorState *whole, *real;
  ASSERT_EQ(NoiseUniformInit_16s_Sse2(&whole, 0, 1024, 0), StatusOk);
  ASSERT_EQ(NoiseUniformInit_32f_Sse2(&real, -0.5f, 0.5f, 0), StatusOk);
  std::vector<int16_t> wholes(8);
  std::vector<float> reals(4);
  EXPECT_EQ(NoiseUniform_16s_Sse2(&wholes[0], 3, whole), StatusOk);
  // Asking for 3 and then 5 must give the same numbers as one run of 8, so the state has to
  // remember its place even within a group.
  EXPECT_EQ(NoiseUniform_16s_Sse2(&wholes[3], 5, whole), StatusOk);
  EXPECT_EQ(NoiseUniform_32f_Sse2(&reals[0], 4, whole), StatusBadObject);
  // The count is checked before the kind of generator, so this is a size error although the state
  // is also the wrong one.
  EXPECT_EQ(NoiseUniform_32f_Sse2(&reals[0], 0, whole), StatusBadSize);
  EXPECT_EQ(NoiseUniform_32f_Sse2(&reals[0], 4, real), StatusOk);
  EXPECT_EQ(wholes, (std::vector<int16_t>{0, 133, 216, 412, 361, 758, 844, 242}));
  EXPECT_EQ(reals, (std::vector{-0.49904376f, -0.36984065f, -0.28829375f, -0.09682398f}));
  EXPECT_EQ(NoiseUniformFree_16s_Sse2(whole), StatusOk);
  EXPECT_EQ(NoiseUniformFree_32f_Sse2(real), StatusOk);
}

}  // namespace
}  // namespace vantrel
