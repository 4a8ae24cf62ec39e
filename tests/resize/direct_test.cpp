// The direct worker in the formats that ResizeImage doesn't reach, its weights, and the last bits of its border bands.
#include "primitives/resize/direct.h"

#include <sstream>

#include "tests/resize/worker_support.h"

namespace vantrel {
namespace {

// With a buffer of exactly the size that is reported for the call.
template <class T>
void resize(const Build<ResizeDirectWorkerSignature>& build, const ResizeCall& call, const Image<T>& src,
            Image<T>& dst) {
  const auto [stride, channels, planar] = src.format;
  const ResizeContext c = call.context();
  EXPECT_EQ(build.call(src.origin(), src.size.width, src.size.height, src.step(), dst.origin(), dst.step(), c.dstX,
                       c.dstY, c.dstWidth, c.dstHeight, c.xInvFactor, c.yInvFactor, c.xOffset, c.yOffset, c.pixelArea,
                       c.mode, call.buffer(build.rules, channels).data(), stride, channels, kTypeCode<T>, planar),
            StatusOk);
}

template <class T>
class DirectWorker : public testing::Test {};
using ElementTypes = testing::Types<uint8_t, uint16_t, int16_t, float>;
TYPED_TEST_SUITE(DirectWorker, ElementTypes);

TYPED_TEST(DirectWorker, FollowsTheReferenceInEveryLayoutAndWritesNothingElse) {
  using T = TypeParam;
  constexpr PixelFormat kFormats[] = {kC1, kC3, kAC4, kC4, kP3, kP4};
  for (const int32_t mode : {1, 2, 4, 5, 6, 7, 16}) {
    // Lanczos-3 weights come from a table of hundredths, and linear 8u ones have 14 bits.
    const double slack = mode == InterpolationLanczos3 ? (sizeof(T) == 2 ? 10 : 0.08) : sizeof(T) == 1 ? 0.04 : 0;
    // Six formats in 48 rounds give each format eight calls per mode. All builds get the same call
    // and source.
    for (int round = 0; round < 48; ++round) {
      const ResizeCall call = RandomCall(mode);
      const Image<T> src(call.srcSize, kFormats[round % 6]);
      for (const auto& build : ALL_BUILDS(ResizeDirectWorker)) {
        SCOPED_TRACE(testing::Message() << build.name << " mode " << mode << " round " << round);
        ExpectResampled<T>(
            src, call.context(), [&](Image<T>& dst) { resize(build, call, src, dst); }, slack);
      }
    }
  }
}

TEST(DirectWorker, RoundsHalvesToEvenInsideACubicAndAwayFromZeroInItsBands) {
  // Columns of -2 and -3, sampled halfway between them.
  Image<int16_t> src({8, 8}, kC1), dst({9, 8}, kC1);
  for (size_t i = 0; i < 64; ++i) src.elements[i] = int16_t(-2 - i % 2);
  const ResizeCall call = {.srcSize = src.size, .xShift = 0.5, .interpolation = InterpolationCatmullRom};
  for (const auto& build : ALL_BUILDS(ResizeDirectWorker)) {
    resize(build, call, src, dst);
    // Column 4 samples the source at 3.5, where the weights -1/16, 9/16, 9/16, -1/16 on -2, -3,
    // -2, -3 give exactly -2.5. Rows 0, 6 and 7 lack a neighbour above or below, so they are in
    // the bands.
    for (int32_t y = 0; y < 8; ++y) EXPECT_EQ(dst.at(4, y, 0), y >= 1 && y < 6 ? -2 : -3) << build.name << " row " << y;
  }
}

TEST(DirectWorker, NearestLosesItsBiasInAFarOffsetWhereTheBuildAddsItFirst) {
  // Destination pixel i has its centre on the border between the source pixels i and i + 1, which hold their numbers.
  constexpr int32_t kFar = 1 << 21;
  using Bytes = std::vector<uint8_t>;
  const Bytes src = {0, 1, 2, 3, 4, 5, 6}, firstOnes = {0, 1, 2, 3, 4, 5};
  // The origin stays at the first byte while the worker writes from column or row kFar on, so all
  // the bytes before that must exist.
  Bytes dst(kFar + 6), buffer(256);
  const auto written = [&] { return Bytes(dst.begin() + kFar, dst.end()); };
  for (const auto& [name, rules, worker] : ALL_BUILDS(ResizeDirectWorker)) {
    const bool addsFirst = rules == Rules::Sse2 || rules == Rules::Sse41;
    // Floats just below 2^21 are 1/8 apart, so a small bias added to an offset of 0.5 - 2^21 is
    // rounded away, and the builds that add it first take pixel i + 1 instead of i.
    worker(src.data(), 7, 1, 7, dst.data(), 1, kFar, 0, 6, 1, 1, 1, 0.5 - kFar, 0, 0, InterpolationNearest,
           buffer.data(), 1, 1, Resize_8u, false);
    EXPECT_EQ(written(), (addsFirst ? Bytes{1, 2, 3, 4, 5, 6} : firstOnes)) << name << " across";
    worker(src.data(), 1, 7, 1, dst.data(), 1, 0, kFar, 1, 6, 1, 1, 0, 0.5 - kFar, 0, InterpolationNearest,
           buffer.data(), 1, 1, Resize_8u, false);
    // Down, only the last two of the six rows lose the bias in these builds.
    EXPECT_EQ(written(), (addsFirst ? Bytes{0, 1, 2, 3, 5, 6} : firstOnes)) << name << " down";
  }
}

// Weights

using Weights = std::vector<float>;

Weights cubicWeights(ResizeCubicWeightBuilder* builder, float fraction) {
  const Guarded<float> weights(4);
  builder(&fraction, 1, weights.data());
  return weights.contents();
}

Weights lanczos3Weights(ResizeLanczos3WeightBuilder* builder, float fraction) {
  const Guarded<float> weights(6);
  builder(&fraction, 1, weights.data(), kResizeLanczos3Table);
  return weights.contents();
}

TEST(ResizeWeights, AreExact) {
  for (const auto& [name, rules, builder] : ALL_BUILDS(ResizeCubicWeights)) {
    const float rest = rules == Rules::Avx ? 0x1p-52f : 0x1p-53f;  // of the outer polynomial at 1
    // At a fraction of 0 the sampled pixel, in slot 1, has weight 1, and the slots beside it get
    // only the rounding rest.
    EXPECT_EQ(cubicWeights(builder, 0), (Weights{rest, 1, rest, 0})) << name;
    EXPECT_EQ(cubicWeights(builder, 0.25f), (Weights{-0.0546875f, 0.8203125f, 0.2734375f, -0.0390625f})) << name;
  }
  for (const auto& [name, rules, builder] : ALL_BUILDS(ResizeBSplineWeights)) {
    EXPECT_EQ(cubicWeights(builder, 0.25f), (Weights{0.0703125f, 0.6119792f, 0.31510416f, 0.0026041667f})) << name;
  }
  for (const auto& [name, rules, builder] : ALL_BUILDS(ResizeCatmullRomWeights)) {
    EXPECT_EQ(cubicWeights(builder, 1), (Weights{0, 0, 1, 0})) << name;
    // Ones are expected, not NaN, which could never compare equal.
    EXPECT_EQ(cubicWeights(builder, NAN), (Weights{1, 1, 1, 1})) << name;
  }
  for (const auto& [name, rules, builder] : ALL_BUILDS(ResizeCubicBCWeights)) {
    EXPECT_EQ(cubicWeights(builder, 0.25f), (Weights{-0.00703125f, 0.7419271f, 0.27786458f, -0.012760417f})) << name;
  }
  for (const auto& [name, rules, builder] : ALL_BUILDS(ResizeLanczos3Weights)) {
    const Weights quarter = {0.030112285f, -0.13327464f, 0.8927708f, 0.27101055f, -0.067997284f, 0.0073782653f};
    EXPECT_EQ(lanczos3Weights(builder, 0.25f), quarter) << name;
    // Slot 2 is the sampled pixel, so a fraction of 1 puts all the weight on slot 3, the next one.
    EXPECT_EQ(lanczos3Weights(builder, 1), (Weights{0, 0, 0, 1, 0, 0})) << name;
  }
}

// Border bands, to the last bit

// A tap of a band pixel. One that has been merged into another has no pixel.
struct Tap {
  std::optional<int32_t> pixel;
  float weight;
};

// Lists the pixel and weight of each slot, with pixels beyond an edge clamped to it. With merge,
// the slots that share the pixel of the first or last slot are summed into that one: from pixel -2
// on, Lanczos-3 has pixels 0, 0, 0, 1, 2, 3, so slot 0 gets the first three weights and slots 1
// and 2 drop out.
std::vector<Tap> tapsOf(int32_t firstPixel, const Weights& weights, int32_t srcCount, bool merge) {
  std::vector<Tap> taps;
  for (const float weight : weights) taps.push_back({std::clamp(firstPixel++, 0, srcCount - 1), weight});
  for (Tap* outermost : {&taps.front(), &taps.back()}) {
    // A copy, since the loop resets the outermost tap too before it is written anew.
    const auto pixel = outermost->pixel;
    float sum = 0;
    for (Tap& tap : taps) {
      if (!merge || tap.pixel != pixel) continue;
      sum += tap.weight;
      tap.pixel.reset();
    }
    if (merge) *outermost = {pixel, sum};
  }
  return taps;
}

// "1 2 34 0" is ((t1 + t2) + (t3 + t4)) + t0.
template <class Value>
float sumOf(const std::string& order, const std::vector<Tap>& taps, Value valueOf) {
  std::istringstream groups(order);
  float sum = 0;
  for (std::string group; groups >> group;) {
    float part = 0;
    for (const char digit : group) {
      // A tap without a pixel is skipped, so one order string serves merged and unmerged taps.
      // valueOf may itself call sumOf, which is how bandValue nests the columns in the rows.
      if (const Tap& tap = taps.at(digit - '0'); tap.pixel) part += tap.weight * valueOf(*tap.pixel, digit - '0');
    }
    sum += part;
  }
  return sum;
}

// The orders of addition in the bands. A null down16s means that int16_t is added down like the
// other types.
struct Orders {
  const char *acrossTopAndBottom, *acrossLastBottomRow, *acrossLeft, *acrossRight, *downTop, *downElsewhere, *down16s;
};

Orders ordersOf(int32_t mode, Rules rules, int32_t channels) {
  const char *four = "0 1 2 3", *six = "0 1 2 3 4 5", *signedSix = "0 4 5 3 2 1";
  if (mode != InterpolationLanczos3) {
    if (rules == Rules::Avx) return {"01 23", "01 23", four, four, four, "01 23", nullptr};
    return {"1 2 3 0", "1 2 3 0", four, four, four, four, "0 3 2 1"};
  }
  // Avx has the same orders for any number of channels; in the other builds Lanczos-3 has its own
  // for one channel.
  if (rules == Rules::Avx) return {"12 34 5 0", "12 34 5 0", six, "01 23 4 5", six, "01 23 4 5", signedSix};
  if (channels == 1) return {six, "0 1 3 4 5 2", six, six, "0 4 3 2 1 5", "0 4 3 2 1 5", signedSix};
  return {"2 3 4 1 5 0", "2 3 4 1 5 0", six, six, six, six, signedSix};
}

// Away from zero from a fraction of 0.4999999 on.
template <class T>
T stored(float sum) {
  if (std::is_floating_point_v<T>) return T(sum);
  // The sign is put back after rounding the magnitude: -2.5 becomes floor(3.0000001) = 3 and then
  // -3. The clamp has to come before the cast, which is undefined for a value out of range.
  const double rounded = std::copysign(std::floor(std::abs(sum) + 0.5000001), sum);
  return T(std::clamp<double>(rounded, std::numeric_limits<T>::lowest(), std::numeric_limits<T>::max()));
}

// Channel 0 of the destination pixel that samples (x, y), or nothing if that is in the interior.
template <class T>
std::optional<T> bandValue(const Image<T>& src, double x, double y, int32_t mode, Rules rules) {
  const auto weightsAt = [&](double position) {
    const float fraction = float(position - std::floor(position));
    return mode == InterpolationLanczos3 ? lanczos3Weights(ResizeLanczos3Weights_Sse2, fraction)
                                         : cubicWeights(ALL_BUILDS(ResizeCubicBCWeights)[int(rules)].call, fraction);
  };
  const auto [width, height] = src.size;
  const int32_t reach = mode == InterpolationLanczos3 ? 2 : 1;
  // A pixel is in a band when its taps pass an edge. In a height of 8, Lanczos-3 has a reach of 2
  // and takes rows floor(y) - 2 to floor(y) + 3, so y < 2 is top and y >= 5 is bottom. The corners
  // belong to top and bottom, as side excludes both.
  const bool top = y < reach, bottom = y >= height - 1 - reach, side = !top && !bottom, left = x < reach;
  if (side && !left && x < width - 1 - reach) return {};

  // Repeated columns are merged only in the side bands and repeated rows only in the top band;
  // elsewhere each slot is multiplied on its own, which can change the last bit.
  const std::vector<Tap> columns = tapsOf(int32_t(std::floor(x)) - reach, weightsAt(x), width, side);
  const std::vector<Tap> rows = tapsOf(int32_t(std::floor(y)) - reach, weightsAt(y), height, top);
  const Orders orders = ordersOf(mode, rules, src.format.channels);
  const char* down = std::is_same_v<T, int16_t> && orders.down16s ? orders.down16s
                     : top                                        ? orders.downTop
                                                                  : orders.downElsewhere;
  return stored<T>(sumOf(down, rows, [&](int32_t row, int tap) {
    // The sixth row of the bottom band can have an order of its own. The cubic modes, with four
    // rows, never get there.
    const char* across = side ? (left ? orders.acrossLeft : orders.acrossRight)
                              : (bottom && tap == 5 ? orders.acrossLastBottomRow : orders.acrossTopAndBottom);
    return sumOf(across, columns, [&](int32_t column, int) { return float(src.at(column, row, 0)); });
  }));
}

template <class T>
void expectExactBands(int32_t mode, PixelFormat format) {
  const Image<T> src({7, 8}, format);
  const ResizeCall call = {.srcSize = src.size, .xFactor = 40 / 7.0, .yFactor = 5, .interpolation = mode};
  for (const auto& build : ALL_BUILDS(ResizeDirectWorker)) {
    Image<T> dst({40, 40}, format);
    resize(build, call, src, dst);
    for (int32_t i = 0; i < 40 * 40; ++i) {
      const int32_t x = i % 40, y = i / 40;
      // Multiplies by the inverse of the factor, as a division could differ in the last bit and so
      // change the fraction.
      const auto expected =
          bandValue(src, (x + 0.5) * (1 / call.xFactor) - 0.5, (y + 0.5) * 0.2 - 0.5, mode, build.rules);
      if (!expected) continue;
      ASSERT_EQ(dst.at(x, y, 0), *expected) << build.name << " mode " << mode << " at " << x << ", " << y;
    }
  }
}

// In a source of 2 x 2 pixels the last row is the bottom band, and the last column the right one.
template <class T>
void expectLinearBands(T first, T second, double fraction, T expected) {
  for (const auto& build : ALL_BUILDS(ResizeDirectWorker)) {
    for (const PixelFormat format : {kC1, kC4}) {
      SCOPED_TRACE(testing::Message() << build.name << ", " << first << " to " << second << " at " << fraction);
      Image<T> dst({2, 2}, format);
      // A shift of -fraction makes destination pixel 0 sample at fraction, between first and
      // second. The other row or column is 0, so it would show if it were mixed in.
      resize(build, {.srcSize = {2, 2}, .xShift = -fraction}, Image<T>(2, {0, 0, first, second}, format), dst);
      EXPECT_EQ(dst.at(0, 1, 0), expected) << "bottom";
      resize(build, {.srcSize = {2, 2}, .yShift = -fraction}, Image<T>(2, {0, first, 0, second}, format), dst);
      EXPECT_EQ(dst.at(1, 0, 0), expected) << "right";
    }
  }
}

TEST(ResizeBorder, LinearRoundsAwayFromZeroFromJustBelowAHalf) {
  expectLinearBands<uint16_t>(100, 101, 0.5, 101);
  expectLinearBands<uint16_t>(0, 1, 0.4999999, 1);
  // Floats just below 0.5 are 2^-25 apart: 0.4999999 is three steps under and still goes up, while
  // 0.49999988 is four under and goes down.
  expectLinearBands<uint16_t>(0, 1, 0.49999988, 0);
  expectLinearBands<int16_t>(-100, -101, 0.5, -101);
  expectLinearBands<int16_t>(0, 1, 0.49999994, 1);
  expectLinearBands<int16_t>(0, -1, 0.49999994, -1);
  expectLinearBands<int16_t>(0, -1, 0.49999988, 0);
}

TEST(ResizeBorder, AddsInTheOrderOfItsBandFormatAndBuild) {
  for (const int32_t mode : {InterpolationCubicBC, InterpolationLanczos3}) {
    // ordersOf tells one channel from several, hence these two formats. float shows the bare sum,
    // and int16_t adds the rounding and its own order down.
    for (const PixelFormat format : {kC1, kC4}) {
      expectExactBands<float>(mode, format);
      expectExactBands<int16_t>(mode, format);
    }
  }
}

}  // namespace
}  // namespace vantrel
