// Every Sobel pass and row filter, reached through the tables.
#include "primitives/edges/sobel_passes.h"

#include <span>

#include "tests/edges/reference.h"

namespace vantrel {
namespace {

using Row = std::vector<int16_t>;
using Bytes = std::vector<uint8_t>;

// One build's entry points, the parameter of the tests here. Both filters and borderRow are null
// for SSE2: tests that run for all builds must check filters first, and those that need either
// belong to LaterSobelPasses.
struct Tables {
  const char* name;
  Rules rules;
  std::span<const SobelPassEntry> passes, dyPasses;
  const SobelRowFilterTable* filters;
  SobelBorderRow* borderRow;
};

// GoogleTest prints parameters through this, and PrintToStringParamName makes the test names from
// it, so each name must be unique and free of punctuation.
void PrintTo(const Tables& tables, std::ostream* out) { *out << tables.name; }

class SobelPasses : public testing::TestWithParam<Tables> {
 protected:
  void SetUp() override {
    // Skipping here keeps the test body from calling instructions that the processor lacks.
    if (!ProcessorRuns(build.rules)) GTEST_SKIP();
  }
  const Tables& build = GetParam();
};
// What SSE2 lacks.
using LaterSobelPasses = SobelPasses;

// Calls check(image) for all border types of a row and for widths around those where something changes.
void forEachImage(int height, int radius, const std::function<void(const BorderedImage&)>& check) {
  for (const int width : {1, 2, 3, 4, 5, 16, 17, 18, 41}) {
    for (int rule = BorderConst; rule <= BorderMirrorEdge; ++rule) {
      // 0x40 says that the memory left of the row is real, 0x80 the same for the right; the image
      // allocates those pixels only if the flag is set.
      for (const int flags : {0, 0x40, 0x80, 0xC0}) {
        SCOPED_TRACE(testing::Message() << "width " << width << ", border " << (rule | flags));
        check(BorderedImage(width, height, radius, rule | flags));
        // One failure ends the sweep, so a broken pass doesn't report hundreds of images. The
        // check covers the whole test, so later sweeps stop after their first image too.
        if (testing::Test::HasFailure()) return;
      }
    }
  }
}

// A filter has its rule built in, so it gets a wrong one.
int32_t flagsAndWrongRule(const BorderedImage& image) { return image.borderType ^ 1; }

TEST_P(SobelPasses, RowPassesAndTheirFiltersApplyTheirTaps) {
  const Weights taps[] = {{-1, 0, 1},       {3, 10, 3}, {1, 0, -1},      {1, 2, 0, -2, -1}, {1, -2, 1},
                          {1, 0, -2, 0, 1}, {1, 2, 1},  {1, 4, 6, 4, 1}, {1, 1, 1},         {1, 1, 1, 1, 1}};
  for (int pass = 0; pass < 10; ++pass) {
    SCOPED_TRACE(pass);
    const int radius = taps[pass].size() / 2;
    forEachImage(2, radius, [&](const BorderedImage& image) {
      const auto expectRows = [&](const auto& run) {
        const GuardedRows<int16_t> dst(image.width, 2);
        // The row pointers run backwards, so output has to follow the list and not a fixed step.
        // Image row y thus lands in row 1 - y.
        int16_t* const upsideDown[] = {dst.row(1), dst.row(0)};
        EXPECT_EQ(run(upsideDown), StatusOk);
        for (int y = 0; y < 2; ++y) EXPECT_EQ(dst.contents(1 - y), image.filtered(y, taps[pass]));
      };
      expectRows([&](int16_t* const* rows) {
        return build.passes[pass].row(image.pixels(), rows, Guarded<>(6 * radius).data(), image.step, radius,
                                      image.width, 2, image.borderType, image.kBorderValue);
      });
      // SSE2 has no separate filters to try.
      if (!build.filters) return;
      expectRows([&](int16_t* const* rows) {
        // Filters take the width less the radius and the gap between rows, where the passes take
        // the full width and the step.
        return (*build.filters)[pass][image.borderType & 15].row(image.pixels(), rows, image.width - radius, 2,
                                                                 image.step - image.width, image.kBorderValue,
                                                                 flagsAndWrongRule(image));
      });
    });
    // With no rows none of the null pointers may be touched.
    EXPECT_EQ(build.passes[pass].row(nullptr, nullptr, nullptr, 40, radius, 40, 0, BorderWrap, 0), StatusOk);
  }
}

TEST_P(SobelPasses, TheSplitPassWritesTwoHalves) {
  forEachImage(1, 1, [&](const BorderedImage& image) {
    const auto expectHalves = [&](const auto& run) {
      // The gap rounds a row up to a multiple of eight, so 5 pixels take 8 words. The pass isn't
      // told where its second half goes and must round the same way; the filter gets the distance
      // as an argument.
      const GuardedRows<int16_t> halves(image.width, 2, {.gap = -image.width & 7});
      int16_t* const row = halves.row(0);
      run(&row, halves.step);
      // The first half holds the sum of both neighbours, the second eight times the pixel itself.
      // The combining column pass puts them together.
      EXPECT_EQ(halves.contents(0), image.filtered(0, {1, 0, 1}));
      EXPECT_EQ(halves.contents(1), image.filtered(0, {8}));
    };
    expectHalves([&](int16_t* const* rows, int32_t) {
      build.passes[10].row(image.pixels(), rows, Guarded<>(6).data(), image.step, 1, image.width, 1, image.borderType,
                           image.kBorderValue);
    });
    if (!build.filters) return;
    expectHalves([&](int16_t* const* rows, int32_t secondOffset) {
      (*build.filters)[10][image.borderType & 15].split(image.pixels(), rows, image.width - 1, 1, 0, secondOffset,
                                                        image.kBorderValue, flagsAndWrongRule(image));
    });
  });
}

TEST_P(SobelPasses, MirrorsReachIntoTheMemoryOfTheFarSide) {
  const auto filtered = [&](int pass, int borderType, const Bytes& memory, int first, int width) {
    Row row(width);
    int16_t* const dst = row.data();
    build.passes[pass].row(&memory[first], &dst, Guarded<>(12).data(), 0, 2, width, 1, borderType, 0);
    return row;
  };
  // Position -1 mirrors to the 2 and -2 to the 3, so the first sum is 3 + 8 + 6 + 8 + 3 = 28. The
  // last pixel reads the real 100 and 200: 1 + 8 + 18 + 400 + 200 = 627.
  EXPECT_EQ(filtered(7, 0x83, {1, 2, 3, 100, 200}, 0, 3), (Row{28, 130, 627}));
  EXPECT_EQ(filtered(3, 0x84, {10, 50, 200, 100}, 0, 2), (Row{-230, -470}));
  // A single pixel has no neighbours within its row, so its mirror takes 11 and 13 from the memory
  // to the right: 13 + 44 + 60 + 44 + 13 = 174.
  EXPECT_EQ(filtered(7, 0x83, {10, 11, 13}, 0, 1), Row{174});
  EXPECT_EQ(filtered(7, 0x43, {7, 9, 10}, 2, 1), Row{146});
  // Repeating the edge puts the 10 itself at position 1 and the 9 at position 2: 7 + 36 + 60 + 40
  // + 9 = 152. Without the repeat, as one line up, it is 9 and then 7.
  EXPECT_EQ(filtered(7, 0x44, {7, 9, 10}, 2, 1), Row{152});
}

TEST_P(SobelPasses, ColumnPassesApplyTheirTapsAndWrap) {
  constexpr int kSplitCombine = 7, kAccumulate = 8, kRows = 3;
  const Weights taps[] = {
      {3, 10, 3},           {-1, 0, 1},       {1, 2, 1},           {1, 4, 6, 4, 1}, {-1, -2, 0, 2, 1},
      {1, -2, 1},           {1, 0, -2, 0, 1}, {2, 0, 2},           {1, 4, 6, 4, 1}, {-1, -2, -1},
      {-1, -4, -6, -4, -1}, {-1, -2, -1},     {-1, -4, -6, -4, -1}};
  // Five taps over three output rows need seven input rows. The width of 80 leaves room for the
  // second halves, which start at 40 for 37 pixels.
  Plane<int16_t> ring(80, kRows + 4);
  // Full-range words make the sums overflow, and the expectation wraps with them as it adds up in
  // int16_t.
  for (int16_t& value : ring.values) value = RandomInt(INT16_MIN, INT16_MAX);
  std::vector<const int16_t*> window;
  for (int y = 0; y < ring.height; ++y) window.push_back(&ring.at(0, y));

  for (int pass = 0; pass < 13; ++pass) {
    for (const int width : {1, 8, 37}) {
      const GuardedRows<int16_t> dst(width, kRows);
      // The column passes are the last 13 entries of the table, in the order of taps.
      build.passes.last(13)[pass].column(window.data(), dst.row(0), dst.pitch, width, kRows, nullptr, width % 2);
      for (int y = 0; y < kRows; ++y) {
        // The accumulating pass adds to what dst holds, which is kMark in untouched rows; the
        // others overwrite it.
        Row expected(width, pass == kAccumulate ? dst.kMark : 0);
        for (int x = 0; x < width; ++x) {
          for (size_t j = 0; j < taps[pass].size(); ++j) expected[x] += taps[pass][j] * ring.at(x, y + j);
          // Twice the rows above and below, less the second half of the middle row. With the split
          // row pass this makes a 3 x 3 mask of 2 in the corners and -8 in the centre.
          if (pass == kSplitCombine) expected[x] -= ring.at((width + 7) / 8 * 8 + x, y + 1);
        }
        EXPECT_EQ(dst.contents(y), expected) << "pass " << pass;
      }
    }
  }
  // The tables are equal byte for byte, so what holds for passes holds for dyPasses as well.
  EXPECT_EQ(memcmp(build.passes.data(), build.dyPasses.data(), build.passes.size_bytes()), 0);
}

// Runs run(dst, ringRows) and checks the output and where the ring has got to.
void expectFused(const BorderedImage& image, const Weights& across, const Weights& down,
                 const std::function<void(const GuardedRows<int16_t>&, int16_t**)>& run) {
  // The image has one row more than gets finished, since the last result needs the filtered row
  // below it.
  const int rowCount = image.height - 1;
  const GuardedRows<int16_t> dst(image.width, image.height), ring(image.width, 3);
  // The caller supplies the filtered row above the image in the first ring row; the run has to
  // produce all later ones.
  std::ranges::copy(image.filtered(-1, across), ring.row(0));
  int16_t* ringRows[] = {ring.row(0), ring.row(1), ring.row(2)};
  run(dst, ringRows);
  for (int y = 0; y < rowCount; ++y) EXPECT_EQ(dst.contents(y), image.filtered(y, across, down));
  EXPECT_EQ(dst.contents(rowCount), Row(image.width, dst.kMark));
  for (int i = 0; i < 2; ++i) {
    // The first two pointers move on by one slot per finished row. After two rows they are slots 2
    // and 0 and hold filtered rows 1 and 2, ready for the next call. With no rows the second slot
    // still gets filtered row 0.
    EXPECT_EQ(ringRows[i], ring.row((rowCount + i) % 3));
    EXPECT_EQ(ring.contents((rowCount + i) % 3), image.filtered(rowCount - 1 + i, across));
  }
  // The third pointer stays as it was, so after two rows it names the same slot as the first.
  EXPECT_EQ(ringRows[2], ring.row(2));
}

TEST_P(LaterSobelPasses, FusedPassesAndTheirFiltersFinishRowsAndHandOnTheRing) {
  const Weights smooth = {1, 2, 1}, forward = {-1, 0, 1}, backward = {1, 0, -1}, scharr = {3, 10, 3},
                second = {1, -2, 1};
  const Weights masks[][2] = {{smooth, forward},        {scharr, forward}, {backward, forward}, {backward, smooth},
                              {backward, {-1, -2, -1}}, {smooth, second},  {second, smooth},    {forward, scharr}};
  for (int pass = 11; pass <= 18; ++pass) {
    const Weights &across = masks[pass - 11][0], &down = masks[pass - 11][1];
    // With 0 rows the run only fills the ring.
    for (int rowCount = 0; rowCount <= 3; ++rowCount) {
      SCOPED_TRACE(testing::Message() << "pass " << pass << ", " << rowCount << " rows");
      forEachImage(rowCount + 1, 1, [&](const BorderedImage& image) {
        expectFused(image, across, down, [&](const auto& dst, int16_t** ringRows) {
          build.passes[pass].fused(image.pixels(), image.step, dst.row(0), dst.pitch, ringRows, Guarded<>(6).data(), 1,
                                   image.width, rowCount, image.borderType, image.kBorderValue, 1);
        });
        // The filter counts the rows it reads, one more than it finishes, and takes gaps in bytes
        // instead of steps.
        expectFused(image, across, down, [&](const auto& dst, int16_t** ringRows) {
          (*build.filters)[pass][image.borderType & 15].fused(
              image.pixels(), dst.row(0), ringRows, image.width - 1, rowCount + 1, image.step - image.width,
              2 * (dst.pitch - image.width), 0, image.kBorderValue, flagsAndWrongRule(image));
        });
      });
    }
  }
}

TEST_P(LaterSobelPasses, TheBorderRowHoldsBothEnds) {
  const uint8_t row[] = {10, 20, 30, 40, 50, 60};
  const struct {
    int32_t width, windowLength, radius, borderType, result;
    Bytes ends;
  } cases[] = {
      {4, 3, 1, BorderConst, 3, {5, 10, 20, 30, 40, 5}},
      {3, 3, 1, BorderMirror, 3, {20, 10, 20, 20, 30, 20}},
      {2, 3, 1, BorderWrap, 1, {20, 10, 20, 10}},
      {1, 3, 1, 0x83, 1, {20, 10, 20}},
      {5, 3, 0, BorderMirror, 2, {10, 20, 40, 50, 40, 30}},
      {2, 3, 2, 0x83, 2, {30, 20, 10, 20}},
      {3, 5, 2, BorderMirrorEdge, 2, {20, 10, 10, 20, 30, 30, 20}},
      {6, 5, 2, BorderMirror, 6, {30, 20, 10, 20, 30, 40, 30, 40, 50, 60, 50, 40}},
      {4, 3, 1, 5, 0, {}},
  };
  // The result is the index where the right end's part begins. For four pixels with border value 5
  // the parts are {5, 10, 20} and {30, 40, 5}, and the result is 3. In short rows they overlap:
  // two wrapped pixels give {20, 10, 20, 10} and 1. Rule 5 is unknown, so it yields 0 and writes
  // nothing.
  for (const auto& c : cases) {
    const Guarded<> buffer(c.ends.size());
    EXPECT_EQ(build.borderRow(row, buffer.data(), c.width, c.windowLength, c.radius, c.borderType, 5), c.result);
    EXPECT_EQ(buffer.contents(), c.ends) << "case " << &c - cases;
  }
}

TEST_P(LaterSobelPasses, OnlyShortRowsLeaveTheirEndsInTheBuffer) {
  const Bytes src = RandomBytes(17);
  int16_t row[17], *dst = row;
  for (const int width : {17, 16}) {
    Bytes buffer(6);
    build.passes[2].row(src.data(), &dst, buffer.data(), 0, 1, width, 1, BorderWrap, 0);
    // At 16 pixels the buffer holds the wrapped left and right ends, three bytes each. At 17 it
    // stays zero, so callers can't count on finding the ends there.
    EXPECT_EQ(buffer, width == 17 ? Bytes(6) : (Bytes{src[15], src[0], src[1], src[14], src[15], src[0]}));
  }
}

// clang-format off
#define LATER_TABLES(build)                                                    \
  {#build, Rules::build, gSobelDxPassTable_##build, gSobelDyPassTable_##build, \
   &gSobelRowFilterTable_##build, SobelFusedBorderRow_##build}
// clang-format on
const Tables kSse2 = {"Sse2", Rules::Sse2, gSobelDxPassTable_Sse2, gSobelDyPassTable_Sse2, nullptr, nullptr};
const Tables kSsse3 = LATER_TABLES(Ssse3), kSse41 = LATER_TABLES(Sse41), kAvx = LATER_TABLES(Avx);
INSTANTIATE_TEST_SUITE_P(Build, SobelPasses, testing::Values(kSse2, kSsse3, kSse41, kAvx),
                         testing::PrintToStringParamName());
// SSE2 must stay out of this list, as these tests call filters and borderRow without checking for
// null.
INSTANTIATE_TEST_SUITE_P(Build, LaterSobelPasses, testing::Values(kSsse3, kSse41, kAvx),
                         testing::PrintToStringParamName());

}  // namespace
}  // namespace vantrel
