// The Canny detector, its float kernels, and the Canny effect.
#include "primitives/edges/canny_kernels.h"
#include "primitives/edges/edges.h"
#include "primitives/point/point.h"
#include "tests/edges/reference.h"

namespace vantrel {
namespace {

// Checks the Canny detector at three levels: whole, on ready-made derivatives; kernel by kernel;
// and as an effect on colour frames. Gradients holds the two derivative planes, and expectEdges
// runs them through the builds and compares with a worked-out image or with referenceCanny. The
// kernel tests set up the magnitude ring, map and coordinate stack themselves. The effect tests
// build their expectation in referenceFrame, which ends in the same reference.
struct Gradients {
  Gradients(int width, int height) : dx(width, height), dy(width, height) {}
  void set(int x, int y, int16_t alongX, int16_t alongY) {
    dx.at(x, y) = alongX;
    dy.at(x, y) = alongY;
  }
  Plane<int16_t> dx, dy;
};

Gradients randomGradients(int width, int height, int limit) {
  Gradients gradients(width, height);
  for (int16_t& value : gradients.dx.values) value = RandomInt(-limit, limit);
  for (int16_t& value : gradients.dy.values) value = RandomInt(-limit, limit);
  return gradients;
}

// Lays dx out packed, gives dy one spare element per row and dst a random gap, so a build that
// mixes up the three steps shows. The work buffer gets just the size that GetCannyBufferSize
// reports. expected has no gaps between its rows.
void expectEdges(const Gradients& gradients, float low, float high, const std::vector<uint8_t>& expected) {
  const int width = gradients.dx.width, height = gradients.dx.height;
  const Guarded<int16_t> dx(gradients.dx.values);
  const GuardedRows<int16_t> dy(width, height, {.gap = 1});
  for (int y = 0; y < height; ++y) std::copy_n(&gradients.dy.values[y * width], width, dy.row(y));
  int32_t size = 0;
  ASSERT_EQ(GetCannyBufferSize(width, height, &size), StatusOk);
  for (const auto& build : ALL_BUILDS(CannyEdges)) {
    const Guarded<> buffer(size, RandomInt(0, 63));
    const GuardedRows<uint8_t> dst(width, height, {.gap = RandomInt(0, 2)});
    ASSERT_EQ(build.call(dx.data(), 2 * width, dy.row(0), dy.step, dst.row(0), dst.pitch, width, height, low, high,
                         buffer.data()),
              StatusOk);
    ASSERT_EQ(dst.contents(), expected) << build.name << ", " << width << " x " << height << ", " << low << " to "
                                        << high;
  }
}

void expectReferenceEdges(const Gradients& gradients, float low, float high) {
  expectEdges(gradients, low, high, referenceCanny(gradients.dx, gradients.dy, low, high));
}

TEST(CannyEdges, MatchesTheReference) {
  for (int round = 0; round < 600 && !HasFailure(); ++round) {
    const int limit = round % 2 ? 3 : 2000;  // small derivatives make many ties
    const Gradients gradients = randomGradients(RandomInt(1, round % 5 ? 20 : 140), RandomInt(1, 12), limit);
    // The halves put some thresholds between two magnitudes and others exactly on one. 4 * limit /
    // 2 is the largest possible |dx| + |dy|. A limit of 2000 stays below the 3771 up to which the
    // reference speaks for all columns.
    const float low = round % 3 ? RandomInt(0, 4 * limit) / 2.0f : 0;
    expectReferenceEdges(gradients, low, low + RandomInt(0, 4 * limit) / 2.0f);
  }
}

TEST(CannyEdges, ReachesCoordinatesBeyondSixteenBits) {
  // Column 65599 kept in 16 bits would become 63; the tall image does the same to rows.
  expectReferenceEdges(randomGradients(65600, 3, 9), 6, 10);
  expectReferenceEdges(randomGradients(4, 65600, 9), 6, 10);
}

TEST(CannyEdges, FollowsAWeakLineFromOneStrongPixel) {
  Gradients gradients(40, 5);
  std::vector<uint8_t> line(40 * 5);
  for (int x = 0; x < 40; ++x) {
    const int y = std::abs(x % 8 - 4);  // a zigzag that touches all four sides
    // With dx at 0 a pixel competes only with those above and below, which are 0 as each column
    // has one pixel. So all 40 are peaks and the thresholds alone decide.
    gradients.set(x, y, 0, x == 17 ? 51 : 50);
    line[y * 40 + x] = 255;
  }
  // 50 passes 49.9, but only the 51 at x = 17 passes 50.9, so the other 39 must be reached from
  // it.
  expectEdges(gradients, 49.9f, 50.9f, line);
  // The comparison with high is strict: 51 is not above 51, so no line starts.
  expectEdges(gradients, 0, 51, std::vector<uint8_t>(40 * 5));
  expectEdges(gradients, 0, INFINITY, std::vector<uint8_t>(40 * 5));
  expectEdges(gradients, 3e9f, 3e9f, std::vector<uint8_t>(40 * 5));
}

// (3771, 9104) is diagonal in groups of four, where its neighbour above and to the left suppresses it. In the columns
// left over and in the last two rows it is vertical.
TEST(CannyEdges, SortsGradientsInTwoPrecisions) {
  Gradients gradients(5, 4);
  for (const auto& [x, y] : {std::pair{2, 1}, {4, 1}, {1, 3}}) {
    // 3771 x tan 67.5° is about 9103.9993, so 9104 is barely vertical. Both pixels have magnitude
    // 12875: compared diagonally this one loses the tie, compared vertically it meets only zeros
    // and wins.
    gradients.set(x, y, 3771, 9104);
    gradients.set(x - 1, y - 1, 12875, 0);
  }
  expectEdges(gradients, 0, 100, {0, 255, 0, 255, 0, /**/ 0, 0, 0, 0, 255, /**/ 255, 0, 0, 0, 0, /**/ 0, 255, 0, 0, 0});
}

TEST(CannyEdges, CapsMagnitudesOnlyInGroupsOfEight) {
  Gradients gradients(9, 1);
  // The magnitude is 32768 + 32768 = 65536. In the group of eight it counts as 65535, which passes
  // 65534 but not 65535; column 8 is left over and keeps the full sum.
  for (const int x : {0, 8}) gradients.set(x, 0, INT16_MIN, INT16_MIN);
  expectEdges(gradients, 0, 65534, {255, 0, 0, 0, 0, 0, 0, 0, 255});
  expectEdges(gradients, 0, 65535, {0, 0, 0, 0, 0, 0, 0, 0, 255});
}

TEST(CannyEdges, ChecksItsArgumentsInOrder) {
  // Many rows break several rules at once, and the status shows which check comes first: size,
  // short steps, odd steps, thresholds, and last an image that is too large. Width 2 needs 4 bytes
  // per row in dx and dy. Width 1 << 30 needs 2^31, which int32_t can't hold, yet a step of 2 must
  // still count as too short.
  const struct {
    int32_t dxStep, dyStep, dstStep, width, height;
    float low, high;
    Status status;
  } cases[] = {
      {0, 0, 0, 0, 1, -1, 0, StatusBadSize},         {0, 0, 0, 1, 0, -1, 0, StatusBadSize},
      {3, 4, 2, 2, 1, -1, 0, StatusBadStep},         {4, 3, 2, 2, 1, -1, 0, StatusBadStep},
      {5, 5, 1, 2, 1, -1, 0, StatusBadStep},         {2, 2, 1 << 30, 1 << 30, 1, 0, 0, StatusBadStep},
      {5, 4, 2, 2, 1, -1, 0, StatusBadStepMultiple}, {4, 5, 2, 2, 1, -1, 0, StatusBadStepMultiple},
      {4, 4, 2, 2, 1, -0.5f, 0, StatusBadArgument},  {4, 4, 2, 2, 1, 1.5f, 1.25f, StatusBadArgument},
      {4, 4, 2, 2, 1, NAN, 1, StatusBadArgument},    {4, 4, 2, 2, INT32_MAX, 0, NAN, StatusBadArgument},
      {4, 4, 2, 2, INT32_MAX, 0, 0, StatusBadSize},
  };
  const int16_t d[2] = {};
  uint8_t dst[2] = {7, 7}, buffer[1];
  for (const auto& build : ALL_BUILDS(CannyEdges)) {
    // A null pointer is reported before the empty size and the zero steps.
    EXPECT_EQ(build.call(nullptr, 0, d, 0, dst, 0, 0, 0, 0, 0, buffer), StatusNullPointer);
    EXPECT_EQ(build.call(d, 0, nullptr, 0, dst, 0, 0, 0, 0, 0, buffer), StatusNullPointer);
    EXPECT_EQ(build.call(d, 0, d, 0, nullptr, 0, 0, 0, 0, 0, buffer), StatusNullPointer);
    EXPECT_EQ(build.call(d, 0, d, 0, dst, 0, 0, 0, 0, 0, nullptr), StatusNullPointer);
    for (const auto& c : cases) {
      EXPECT_EQ(build.call(d, c.dxStep, d, c.dyStep, dst, c.dstStep, c.width, c.height, c.low, c.high, buffer),
                c.status)
          << build.name << ", case " << &c - cases;
    }
  }
  for (const auto& build : ALL_BUILDS(FillImage_8u_C1)) {
    EXPECT_EQ(build.call(1, nullptr, 0, 0, 0), StatusNullPointer);
    EXPECT_EQ(build.call(1, dst, 2, 2, 0), StatusBadSize);
  }
  EXPECT_EQ(dst[0], 7);
}

TEST(CannyEdges, ReportsBufferSizes) {
  // One row more than 65532 raises the size from 983186 to 1769621, so it can't be scaled from the
  // pixel count.
  const int32_t sizes[][3] = {{1, 65532, 983186}, {1, 65533, 1769621}, {640, 480, 1557620}};
  for (const auto query : GetCannyBufferSize.slots) {
    int32_t size = 0;
    EXPECT_EQ(query(20720, 20720, &size), StatusOk);
    for (const auto& [width, height, expected] : sizes) {
      EXPECT_EQ(query(width, height, &size), StatusOk);
      EXPECT_EQ(size, expected);
    }
    EXPECT_EQ(query(0, 0, nullptr), StatusNullPointer);
    // 20720 squared is accepted above, and one more per side is refused. A refused query leaves
    // size as the last good one set it.
    for (const int32_t side : {0, 20721, INT32_MAX}) EXPECT_EQ(query(side, side, &size), StatusBadSize);
    EXPECT_EQ(size, 1557620);
  }
}

// Runs the float kernels on the middle one of three rows. They must find the reference's peaks.
template <class Coordinate, class Kernel>
void expectFloatPeaks(const std::vector<Build<Kernel>>& builds, char layout) {
  const auto magnitudeBuilds = ALL_BUILDS(CannyMagnitudeRow_32f);
  alignas(16) const float low[] = {2, 2, 2, 2}, high[] = {4, 4, 4, 4};
  for (int width = 1; width < 75; ++width) {
    // The builds take turns, one per width.
    const size_t build = width % builds.size();
    const Gradients gradients = randomGradients(width, 3, 3);
    const Guarded<float> dx({gradients.dx.values.begin(), gradients.dx.values.end()});
    const Guarded<float> dy({gradients.dy.values.begin(), gradients.dy.values.end()});
    Plane<float> ring(width + 2, 3);
    // The rows lie rotated in the ring: A has rows 0, 1, 2 in slots 0, 1, 2; B in slots 2, 0, 1,
    // which parts the middle row from the one above; C in slots 1, 2, 0, which parts it from the
    // one below. That parted row is the extra argument of the B and C kernels.
    const int firstSlot = layout == 'A' ? 0 : layout == 'B' ? 2 : 1;
    const auto magnitudes = [&](int y) { return &ring.at(1, (firstSlot + y) % 3); };
    for (int y = 0; y < 3; ++y) magnitudeBuilds[build].call(&dx[y * width], &dy[y * width], magnitudes(y), low, width);

    std::vector<uint8_t> map(width), dst(width);
    std::vector<Coordinate> stack(2 + 2 * width);
    // Two entries count as already stacked, so the kernel must append behind them.
    int32_t count = 2;
    const auto call = [&](auto... wrapped) {
      builds[build].call(&dx[width], &dy[width], magnitudes(1), wrapped..., map.data(), stack.data(), &count, high,
                         dst.data(), width, 9);
    };
    if constexpr (std::is_same_v<Kernel, CannyNonMaxRow<float, float, Coordinate>>) {
      call();
    } else {
      call(magnitudes(layout == 'B' ? 0 : 2));
    }

    // A magnitude equal to `low` survives here, unlike in the reference.
    const auto peaks = referenceCanny(gradients.dx, gradients.dy, 1, 1),
               strong = referenceCanny(gradients.dx, gradients.dy, 4, 4);
    std::vector<Coordinate> pushed(2);
    for (int x = 0; x < width; ++x) {
      // Equal thresholds leave the reference nothing to spread, so it gives bare peaks, above 1
      // and above 4. The map marks a peak of either strength with 0x80; only the strong ones reach
      // dst and the stack, as row 9 and column x.
      ASSERT_EQ(map[x], peaks[width + x] & 0x80) << builds[build].name;
      ASSERT_EQ(dst[x], strong[width + x]) << builds[build].name;
      if (dst[x]) pushed.insert(pushed.end(), {9, Coordinate(x)});
    }
    stack.resize(count);
    ASSERT_EQ(stack, pushed) << builds[build].name;
  }
}

TEST(CannyKernels, FloatOnesFindTheSamePeaks) {
  expectFloatPeaks<uint16_t>(ALL_BUILDS(CannyNonMaxRowFloat16A), 'A');
  expectFloatPeaks<uint16_t>(ALL_BUILDS(CannyNonMaxRowFloat16B), 'B');
  expectFloatPeaks<uint16_t>(ALL_BUILDS(CannyNonMaxRowFloat16C), 'C');
  expectFloatPeaks<uint32_t>(ALL_BUILDS(CannyNonMaxRowFloat32A), 'A');
  expectFloatPeaks<uint32_t>(ALL_BUILDS(CannyNonMaxRowFloat32B), 'B');
  expectFloatPeaks<uint32_t>(ALL_BUILDS(CannyNonMaxRowFloat32C), 'C');
}

TEST(CannyKernels, AGroupWithoutMagnitudesIsLeftAlone) {
  Plane<int32_t> ring(8 + 2, 3);
  // Only the second group of four has a magnitude, at x = 5. The map starts as ones to show what
  // gets written. 9 is not above the high of 9, so nothing is pushed.
  ring.at(1 + 5, 1) = 9;
  const int16_t derivatives[8] = {};
  alignas(16) const int32_t high[] = {9, 9, 9, 9};
  for (const auto& build : ALL_BUILDS(CannyNonMaxRow16A)) {
    std::vector<uint8_t> map(8, 1), dst(8);
    uint16_t stack[2];
    int32_t count = 0;
    build.call(derivatives, derivatives, &ring.at(1, 1), map.data(), stack, &count, high, dst.data(), 8 - 4, 0);
    EXPECT_EQ(map, (std::vector<uint8_t>{1, 1, 1, 1, 0, 0x80, 0, 0})) << build.name;
    EXPECT_EQ(count, 0);
  }
}

// The flood writes entries before it knows that they count. One per pixel must do even if all pixels become edges.
TEST(CannyKernels, HysteresisStaysInsideItsStackAndImage) {
  for (const ImageSize size : {ImageSize{1, 1}, {2, 1}, {3, 3}, {70, 50}}) {
    const int width = size.width, height = size.height;
    // The outer ring of zeros is no candidate, so the flood has to end there.
    Plane<uint8_t> map(width + 2, height + 2);
    for (int y = 1; y <= height; ++y) std::fill_n(&map.at(1, y), width, kCannyCandidate);
    const int pixels = width * height;
    // Strong are the first pixel and: no other; every ninth, each with eight open neighbours; all but the last.
    const std::function<bool(int)> choices[] = {[](int) { return false; },
                                                [&](int i) { return i % width % 3 == 1 && i / width % 3 == 1; },
                                                [&](int i) { return i < pixels - 1; }};
    for (const auto& isStrong : choices) {
      const Guarded<> dst{std::vector<uint8_t>(pixels)};
      const Guarded<uint16_t> stack(2 * pixels);
      int32_t count = 0;
      for (int i = 0; i < pixels; ++i) {
        // The first pixel is strong in all choices, so the flood has a start. Strong pixels are
        // already set in dst and stacked, row before column, when the kernel begins.
        if (i > 0 && !isStrong(i)) continue;
        dst[i] = kCannyEdge;
        stack[count++] = i / width;
        stack[count++] = i % width;
      }
      CannyHysteresis16_Sse2(Guarded<>(map.values).data(), stack.data(), count, width, dst.data(), width);
      EXPECT_EQ(dst.contents(), std::vector<uint8_t>(pixels, kCannyEdge)) << width << " x " << height;
    }
  }
}

// The effect

constexpr int32_t kCanny = 1002;

// Applies gray conversion, 5 x 5 Sobel sums with replicated borders, and thresholds times ten. tap
// / 5 is the mask's row and tap % 5 its column: tap 9 weighs the pixel two to the right and one up
// by 4 in dx and by -2 in dy. The sums reach at most 3 x 16 x 255 = 12240, which fits 16 bits.
TestFrame referenceFrame(TestFrame frame, int low, int high) {
  const int width = frame.width, height = frame.height, slope[] = {-1, -2, 0, 2, 1}, smooth[] = {1, 4, 6, 4, 1};
  Plane<uint8_t> gray(width, height);
  ColorToGray(frame.pixels[0].data(), 4 * width, gray.values.data(), width, width, height);
  Gradients gradients(width, height);
  for (int i = 0; i < width * height; ++i) {
    for (int tap = 0; tap < 25; ++tap) {
      const int value = gray.at(std::clamp(i % width + tap % 5 - 2, 0, width - 1),
                                std::clamp(i / width + tap / 5 - 2, 0, height - 1));
      gradients.dx.values[i] += slope[tap % 5] * smooth[tap / 5] * value;
      gradients.dy.values[i] += smooth[tap % 5] * slope[tap / 5] * value;
    }
  }
  const auto edges = referenceCanny(gradients.dx, gradients.dy, 10 * low, 10 * high);
  // The fourth byte of a pixel keeps its value.
  for (size_t i = 0; i < edges.size(); ++i) std::fill_n(frame.pixels[i].begin(), 3, edges[i]);
  return frame;
}

TEST(CannyEffect, FollowsItsSettingsAndTheFrameSize) {
  // One instance runs through all sizes and settings, so it has to adapt whenever the frame
  // changes shape.
  TestEffect canny(kCanny);
  EXPECT_EQ(canny.get(), (Args{60, 80}));
  for (const auto& [width, height] : {std::pair{67, 31}, {640, 2}, {1, 9}}) {
    const TestFrame frame = RandomFrame(width, height);
    for (const auto& [low, high] : {std::pair{60, 80}, {0, 100}, {100, 100}}) {
      canny.set({low, high});
      EXPECT_TRUE(SameFrame(canny(frame), referenceFrame(frame, low, high)));
    }
  }
  canny.set({-5, 150});
  EXPECT_EQ(canny.get(), (Args{0, 100}));
}

TEST(CannyEffect, DrawsOneLineAlongAStep) {
  TestFrame frame(16, 6, {0, 0, 0, 9}), expected = frame;
  for (int y = 0; y < 6; ++y) {
    for (int x = 8; x < 16; ++x) frame.at(x, y) = {255, 255, 255, 9};
    // Columns 7 and 8 both reach a dx of 12240. A horizontal peak must exceed its left neighbour
    // but may equal its right one, so column 7 wins.
    expected.at(7, y) = {255, 255, 255, 9};
  }
  EXPECT_TRUE(SameFrame(TestEffect(kCanny)(frame), expected));
}

TEST(CannyEffect, KeepsNoMemoryUnlessItGetsAll) {
  const TestFrame frame = RandomFrame(20, 10);
  for (size_t granted = 0; granted < 4; ++granted) {
    AllocationWatch watch(granted);
    TestEffect canny(kCanny);
    EXPECT_TRUE(SameFrame(canny(frame), frame));
    // Counted while the effect is still alive: after a failed allocation it must give back the
    // earlier ones at once, not in its destructor.
    EXPECT_EQ(watch.liveBlocks, 0) << granted;
  }
}

TEST(CannyEffect, DoesNothingWhileLowIsAboveHigh) {
  const TestFrame frame = RandomFrame(20, 10);
  // CannyEdges answers low above high with StatusBadArgument; the effect hands the frame back
  // unchanged.
  EXPECT_TRUE(SameFrame(TestEffect(kCanny, {81, 80})(frame), frame));
}

}  // namespace
}  // namespace vantrel
