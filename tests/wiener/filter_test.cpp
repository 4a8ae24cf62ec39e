// FilterWiener to the last bit, its checks and its buffer, and the Wiener effect.
#include <algorithm>
#include <cmath>

#include "primitives/filters/wiener/wiener.h"
#include "tests/support/support.h"

namespace vantrel {
namespace {

using Levels = std::array<float, 3>;

// The pixels that a window reaches on each side.
struct Window {
  int width() const { return left + 1 + right; }
  int height() const { return up + 1 + down; }

  // Brace lists depend on this order: {0, 6, 2, 0} is 7 wide and 3 high, with the filtered pixel
  // in its bottom left corner.
  int left, right, up, down;
};

// The filter, one window at a time, on a frame whose edges repeat.
class Reference {
 public:
  Reference(const TestFrame& frame, Window window) : frame(frame), window(window) {}

  // If one level is below 2^-23, all three are estimated from the frame and written back to noise,
  // so a caller can read them or pass them on.
  TestFrame filter(Levels& noise) const {
    // Decided before the loop, because the loop overwrites the levels.
    const bool estimate = std::ranges::min(noise) < 0x1p-23f;
    const float w = window.width(), h = window.height(), d = 1 / 65025.f;
    TestFrame result = frame;
    for (int c = 0; c < 3; ++c) {
      // Scales a level to the units of statistics(), which are squared byte values summed over the
      // window: 0.5 with a 3 x 3 window gives 0.5 * 65025 * 9 = 292612.5. The first channel
      // multiplies in another order because float products round differently, and the results must
      // agree to the last bit.
      float floor = c == 0 ? 65025 * w * h * noise[c] : noise[c] * 65025 * w * h;
      if (estimate) {
        floor = meanVariance(c);
        noise[c] = c == 0 ? k * d * floor : d * floor * k;
      }
      for (int y = 0; y < frame.height; ++y) {
        for (int x = 0; x < frame.width; ++x) {
          const auto [mean, variance] = statistics(x, y, c, floor);
          // The variance is never below the floor, so the gain stays between 0 and 1. At the floor
          // it is 0 and the pixel becomes the window's mean. The test for zero avoids 0 / 0 on
          // flat windows.
          const float gain = variance > 0 ? (variance - floor) / variance : 0;
          result.at(x, y)[c] = std::clamp(std::lrint(mean + gain * (frame.at(x, y)[c] - mean)), 0L, 255L);
        }
      }
    }
    return result;
  }

 private:
  // Returns the mean and the area times the variance, raised to the floor if lower. Two cells of
  // 10 and 20 sum to 30 with squares of 500, so the second value is 500 - 900 / 2 = 50, twice the
  // variance of 25. The integer sums are exact, and rounding starts at the conversion to float.
  std::pair<float, float> statistics(int x, int y, int c, float floor) const {
    int64_t sum = 0, squares = 0;
    for (int j = -window.up; j <= window.down; ++j) {
      for (int i = -window.left; i <= window.right; ++i) {
        const int value = frame.nearest(x + i, y + j)[c];
        sum += value;
        squares += value * value;
      }
    }
    return {float(sum) * k, std::max(float(squares) - float(sum) * float(sum) * k, floor)};
  }

  // The floor of 0 passed to statistics() cuts off negative values left by rounding. Even and odd
  // columns add up in separate floats, and rows add up in double. Another order could change the
  // last bits of the estimate.
  float meanVariance(int c) const {
    double total = 0;
    for (int y = 0; y < frame.height; ++y) {
      float halves[2] = {};
      for (int x = 0; x < frame.width; ++x) halves[x % 2] += statistics(x, y, c, 0).second;
      total += (halves[0] + halves[1]) * (1.0 / frame.width);
    }
    return float(total / frame.height);
  }

  // Held by reference, so the frame must outlive this object.
  const TestFrame& frame;
  const Window window;
  // Must stay declared after window, since members are initialized in the order of their
  // declaration and this one reads it.
  const float k = 1.f / (window.width() * window.height());
};

// From a source and with a buffer of exactly the right sizes.
TestFrame runFilter(FilterWienerSignature* filter, const TestFrame& frame, Window window, Levels& noise) {
  const int srcWidth = frame.width + window.width() - 1;
  std::vector<Pixel> padded;
  for (int y = -window.up; y < frame.height + window.down; ++y) {
    for (int x = -window.left; x < frame.width + window.right; ++x) {
      padded.push_back(frame.nearest(x, y));
      // The source's fourth channel differs from the frame's, while dst starts as the frame
      // itself. The result matches only if the filter neither copies nor writes that channel.
      padded.back()[3] = RandomInt(0, 255);
    }
  }
  int32_t size = 0;
  EXPECT_EQ(GetWienerBufferSize(frame.width, frame.height, window.width(), window.height(), 4, &size), StatusOk);
  const Guarded src(padded, 1), dst(frame.pixels, 3);
  const Guarded buffer(size, RandomInt(0, 15));
  // The source pointer skips the padding and points at the frame's first pixel. The anchor is what
  // the window reaches to the right and down, not left and up: for {0, 6, 2, 0} it is (6, 0), with
  // the pointer two rows into the padding. Steps are in bytes, four to a pixel.
  EXPECT_EQ(
      filter(src[window.up * srcWidth + window.left].data(), 4 * srcWidth, dst[0].data(), 4 * frame.width, frame.width,
             frame.height, window.width(), window.height(), window.right, window.down, noise.data(), buffer.data()),
      StatusOk);
  TestFrame result = frame;
  result.pixels = dst.contents();
  return result;
}

void expectAsReference(const TestFrame& frame, Window window, Levels given) {
  Levels expectedLevels = given;
  const TestFrame expected = Reference(frame, window).filter(expectedLevels);
  for (const auto& build : ALL_BUILDS(FilterWiener)) {
    // A fresh copy for each build, because estimating overwrites the levels and the next build
    // would then take them as given.
    Levels levels = given;
    EXPECT_TRUE(SameFrame(runFilter(build.call, frame, window, levels), expected)) << build.name;
    EXPECT_EQ(levels, expectedLevels) << build.name;
  }
}

TEST(FilterWiener, FiltersWithGivenLevelsOrEstimatesAllThree) {
  for (const Window window : {Window{1, 1, 1, 1}, {1, 2, 1, 2}, {1, 0, 1, 0}, {0, 6, 2, 0}, {4, 5, 4, 5}}) {
    // The first three sets lead to an estimate: 1e-7 lies just below 2^-23, about 1.19e-7, and a
    // negative zero counts as zero. The last set is used as given.
    for (const Levels given : {Levels{}, {0.3f, 1e-7f, 0.3f}, {-0.f, 0.2f, 0.2f}, {0.01f, 0.07f, 0.9f}}) {
      for (const auto& [width, height] : {std::pair{1, 1}, {1, 4}, {6, 2}, {23, 9}}) {
        expectAsReference(RandomFrame(width, height), window, given);
      }
    }
  }
}

TEST(FilterWiener, SumsOfSquaresMayPassTwoToTheThirtyFirst) {
  // A window of 251 x 251 has 63001 cells, so squares of 255 add up to as much as 4096640025, past
  // 2^31 but below 2^32.
  TestFrame frame(3, 2, {255, 255, 250, 0});
  frame.at(1, 0) = {0, 100, 255, 0};
  expectAsReference(frame, {125, 125, 125, 125}, {1e-4f, 1e-4f, 1e-4f});
}

TEST(FilterWiener, ChecksPointersSizesMaskAnchorStepsAndLevelsInThatOrder) {
  uint8_t image[4] = {};
  float noise[3] = {0.5f, 1, 0};
  // Each call still carries the faults that the later ones look for, down to the level of 1, so
  // the status returned shows which check comes first.
  EXPECT_EQ(FilterWiener(image, 0, image, 4, 0, 1, 1, 3, 3, 0, noise, nullptr), StatusNullPointer);
  EXPECT_EQ(FilterWiener(image, 0, image, 4, 0, 1, 1, 3, 3, 0, noise, image), StatusBadSize);
  EXPECT_EQ(FilterWiener(image, 0, image, 4, 1, 1, 1, 3, 3, 0, noise, image), StatusBadMaskSize);
  EXPECT_EQ(FilterWiener(image, 0, image, 4, 1, 1, 3, 3, 3, 0, noise, image), StatusBadAnchor);
  EXPECT_EQ(FilterWiener(image, 0, image, 4, 1, 1, 3, 3, 2, 0, noise, image), StatusBadStep);
  // A level must be below 1. A tiny negative one is refused rather than taken as a request to
  // estimate, although the zero in the third channel would be one.
  for (const float level : {1.f, -1e-9f, NAN}) {
    noise[1] = level;
    EXPECT_EQ(FilterWiener(image, 4, image, 4, 1, 1, 3, 3, 2, 0, noise, image), StatusBadNoiseLevel);
  }
}

TEST(GetWienerBufferSize, GivesItsSizesAndRefusesWhatDoesNotFit) {
  struct Case {
    int32_t width, mask, channels, sizeOrStatus;
  };
  for (const auto query : GetWienerBufferSize.slots) {
    // With four channels the size is 64 * width + 79, so width 100 needs 6479 bytes. Width
    // 33554430 gives 2147483599, which still fits an int32_t, and one pixel more does not. At 1 <<
    // 26 the product is 2^32, which would wrap to 0 in 32 bits and pass for a small size.
    for (const Case& test : {Case{100, 3, 4, 6479},
                             {100, 5, 3, 4879},
                             {100, 5, 1, 1743},
                             {33554430, 3, 4, 2147483599},
                             {33554431, 3, 4, StatusBadSize},
                             {1 << 26, 3, 4, StatusBadSize},
                             {1, INT32_MAX, 1, StatusBadSize},
                             {0, 1, 2, StatusBadSize},
                             {1, 1, 2, StatusBadChannels},
                             {1, 1, 4, StatusBadMaskSize}}) {
      int32_t size = 0;
      // Statuses for errors are negative, so one number holds either outcome: a size expects
      // StatusOk, and a status expects the size to stay 0.
      EXPECT_EQ(query(test.width, 1, test.mask, test.mask, test.channels, &size), std::min(test.sizeOrStatus, 0));
      EXPECT_EQ(size, std::max(test.sizeOrStatus, 0));
    }
    EXPECT_EQ(query(0, 0, 0, 0, 0, nullptr), StatusNullPointer);
  }
}

constexpr int32_t kWiener = 1058;

// An even side reaches one pixel further right and down than left and up.
TestFrame filtered(const TestFrame& frame, int side, Levels&& noise = {}) {
  // Side 4 reaches 1 left and 2 right. The default levels are zeros and so ask for an estimate,
  // which is written to the caller's temporary and dropped.
  return Reference(frame, {(side - 1) / 2, side / 2, (side - 1) / 2, side / 2}).filter(noise);
}

TEST(WienerEffect, LimitsItsSettingsAndEstimatesIfAnyNoiseIsZero) {
  const TestFrame frame = RandomFrame(9, 7);
  EXPECT_EQ(TestEffect(kWiener).get(), (Args{3, 5, 5, 5}));
  EXPECT_EQ(TestEffect(kWiener, {1, -1, 12, 4}).get(), (Args{3, 0, 9, 4}));
  // With the side alone given, no noise settings are reported, and the loop below shows that the
  // noise is then estimated.
  EXPECT_EQ(TestEffect(kWiener, {25}).get(), Args{10});
  EXPECT_TRUE(SameFrame(TestEffect(kWiener, {3, 4, 0, 1})(frame), filtered(frame, 3)));
  for (int side = 3; side <= 10; ++side) {
    EXPECT_TRUE(SameFrame(TestEffect(kWiener, {side})(frame), filtered(frame, side))) << side;
  }
}

TEST(WienerEffect, TakesItsNoiseInTenths) {
  TestFrame frame = RandomFrame(19, 17);
  frame = ByRule(frame, [](int, int, int) { return 255 * RandomInt(0, 1); });  // variances of up to 2.5 tenths
  // The noise of 0.5 exceeds the largest possible variance, 0.25, so each pixel becomes its
  // window's mean. The levels 0.1 and 0.2 below leave room for a gain above 0.
  EXPECT_TRUE(SameFrame(TestEffect(kWiener)(frame), filtered(frame, 3, {0.5f, 0.5f, 0.5f})));
  EXPECT_TRUE(SameFrame(TestEffect(kWiener, {5, 1, 2, 9})(frame), filtered(frame, 5, {0.1f, 0.2f, 0.9f})));
}

TEST(WienerEffect, LeavesAFlatChannelAsItIs) {
  for (const int side : {3, 4, 10}) {
    // 1 / 9 and 1 / 100 are not exact in float, so the mean of a flat window may miss its level
    // slightly. Rounding has to bring each level back.
    for (int level = 0; level < 256; ++level) {
      TestFrame frame = RandomFrame(3, 2);
      for (Pixel& pixel : frame.pixels) pixel[1] = level;
      for (const Pixel& pixel : TestEffect(kWiener, {side})(frame).pixels) ASSERT_EQ(pixel[1], level);
    }
  }
}

TEST(WienerEffect, KeepsItsEstimateUntilItSetsUpAgain) {
  TestFrame calm = RandomFrame(12, 8);
  for (Pixel& pixel : calm.pixels) pixel = {uint8_t(pixel[0] / 8), uint8_t(pixel[1] / 4), uint8_t(pixel[2] / 2), 0};
  const TestFrame busy = RandomFrame(12, 8), smaller = RandomFrame(12, 7);
  Levels estimate = {};
  const TestFrame first = Reference(calm, {2, 2, 2, 2}).filter(estimate);

  TestEffect effect(kWiener, {5});
  EXPECT_TRUE(SameFrame(effect(calm), first));
  // No frame is filtered between these two calls, so the passing side of 3 must not cost the
  // estimate. The settings end where they began, as -1 is limited to 0.
  effect.set({3});
  effect.set({5, -1});  // which is limited to what it set up with
  // Filters the busy frame with the calm frame's estimate. The copy keeps estimate intact while
  // giving filtered() the temporary it takes.
  EXPECT_TRUE(SameFrame(effect(busy), filtered(busy, 5, Levels(estimate))));
  effect.set({3});
  EXPECT_TRUE(SameFrame(effect(busy), filtered(busy, 3))) << "after a new side";
  effect.set({3, 0, 0, 1});
  EXPECT_TRUE(SameFrame(effect(calm), filtered(calm, 3))) << "after a new noise setting";
  // The last estimate came from calm. A run by another object in between makes this one estimate
  // afresh, from busy.
  TestEffect{kWiener}(busy);
  EXPECT_TRUE(SameFrame(effect(busy), filtered(busy, 3))) << "after another object";
  EXPECT_TRUE(SameFrame(effect(smaller), filtered(smaller, 3))) << "after a new size";
}

TEST(WienerEffect, SetsUpAgainAfterMemoryRanOut) {
  const TestFrame frame = RandomFrame(9, 7);
  for (const size_t granted : {0, 1}) {
    AllocationWatch watch(granted);
    TestEffect effect(kWiener, {3});
    EXPECT_TRUE(SameFrame(effect(frame), frame));
    // Lifts the limit after a run that returned the frame unchanged. The next run must set up in
    // full and not build on the failed attempt.
    watch.granted = SIZE_MAX;
    effect.set({5});
    EXPECT_TRUE(SameFrame(effect(frame), filtered(frame, 5)));
  }
}

}  // namespace
}  // namespace vantrel
