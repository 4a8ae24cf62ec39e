// Quads, spans and edge smoothing.
#include "primitives/warp/polygon.h"

#include "primitives/core/memory.h"
#include "tests/warp/images.h"

namespace vantrel {
namespace {

// Checks how quads are classified, turned into row spans and smoothed along their edges, and how
// one edge pixel is blended. The tests run through all builds of a function and compare with
// results written out by hand. rectangle lists its corners clockwise as seen with y pointing down,
// and reversed turns that order round, so one shape can serve for both orientations.
WarpQuad rectangle(double left, double top, double right, double bottom) {
  return {{{left, top}, {right, top}, {right, bottom}, {left, bottom}}};
}

// The shape stays the same, but the corners run the other way, so the orientation passed along
// with the quad must change too.
WarpQuad reversed(const WarpQuad& quad) { return {{quad.p[3], quad.p[2], quad.p[1], quad.p[0]}}; }

TEST(WarpQuads, HaveAnOrientationOnlyIfConvex) {
  // The third quad crosses itself, the fourth has all corners on one line, and the fifth repeats a
  // corner.
  const std::pair<WarpQuad, WarpOrientation> cases[] = {
      {rectangle(0, 0, 9, 9), WarpClockwise},
      {reversed(rectangle(0, 0, 9, 9)), WarpCounterClockwise},
      {{{{0, 0}, {9, 0}, {0, 9}, {9, 9}}}, WarpNotConvex},
      {{{{0, 0}, {1, 1}, {2, 2}, {3, 3}}}, WarpDegenerate},
      {{{{0, 0}, {9, 0}, {9, 0}, {0, 9}}}, WarpDegenerate},
  };
  for (const auto& build : ALL_BUILDS(WarpCheckQuad)) {
    for (const auto& [quad, orientation] : cases) EXPECT_EQ(build.call(&quad), orientation);
  }
}

TEST(WarpSpans, CoverThePixelsInTheQuadAndTheBox) {
  using Spans = std::vector<std::pair<int32_t, int32_t>>;
  const WarpQuad diamond = {{{3, 0}, {6, 3}, {3, 6}, {0, 3}}};
  const WarpBox roomy = {0, 0, 20, 20};
  // Both ends of a span are inclusive, and so are the edges of the box. A column missed by 1e-14
  // still counts and one missed by 1e-12 does not, but a row missed by 1e-14 is already dropped.
  // The last two quads lie between rows or between columns and give no spans.
  const struct {
    WarpQuad quad;
    WarpBox box;
    int32_t firstRow;
    Spans spans;
  } cases[] = {
      {rectangle(0, 0, 9, 9), {0, 0, 9, 9}, 0, Spans(10, {0, 9})},
      {rectangle(0, 0, 9, 9), {9, 0, 20, 20}, 0, Spans(10, {9, 9})},
      {rectangle(0, -10, 9, 0), roomy, 0, {{0, 9}}},
      {rectangle(-10, -10, 0, 0), roomy, 0, {{0, 0}}},
      {rectangle(0.5, 0.5, 9.5, 9.5), roomy, 1, Spans(9, {1, 9})},
      {rectangle(2 + 1e-14, 1, 7 - 1e-14, 2), roomy, 1, Spans(2, {2, 7})},
      {rectangle(2 + 1e-12, 1 + 1e-14, 7 - 1e-12, 2), roomy, 2, {{3, 6}}},
      {diamond, roomy, 0, {{3, 3}, {2, 4}, {1, 5}, {0, 6}, {1, 5}, {2, 4}, {3, 3}}},
      {diamond, {1, 1, 5, 5}, 1, {{2, 4}, {1, 5}, {1, 5}, {1, 5}, {2, 4}}},
      {diamond, {5, 5, 9, 9}, 0, {}},
      {rectangle(4.9, 2.2, 5.3, 2.8), roomy, 0, {}},
      {rectangle(4.2, 1, 4.8, 5), roomy, 0, {}},
  };
  for (const auto& build : ALL_BUILDS(WarpBuildSpans)) {
    for (const auto& test : cases) {
      for (const auto& [quad, orientation] :
           {std::pair{test.quad, WarpClockwise}, {reversed(test.quad), WarpCounterClockwise}}) {
        SCOPED_TRACE(testing::Message() << build.name << ", case " << &test - cases << ", orientation " << orientation);
        // On StatusOk the block belongs to the caller, who has to release it with MemFreeAligned.
        // Its element 0 is the span of firstRow, not of row 0.
        WarpRowSpan* block = nullptr;
        int32_t firstRow = 0, lastRow = 0;
        const Status status = build.call(&quad, test.box, orientation, &block, &firstRow, &lastRow);
        ASSERT_EQ(status, test.spans.empty() ? StatusNoRows : StatusOk);
        if (status != StatusOk) continue;
        Spans spans;
        for (int32_t i = 0; i <= lastRow - firstRow; ++i) spans.emplace_back(block[i].xFirst, block[i].xLast);
        MemFreeAligned(block);
        EXPECT_EQ(firstRow, test.firstRow);
        EXPECT_EQ(spans, test.spans);
      }
    }
  }
}

// The only slanted edge runs from (2, 0) to (4.5, 10), or is that edge transposed. Inside is 255, outside 0.
TEST(WarpSmoothEdges, GiveTheOuterPixelItsShareOfTheInnerOne) {
  // In row 1 the edge is at 2.25, so the pixel in column 3 gets a quarter of 255, 63.75, which
  // rounds to 64. Row 2 gives 127.5 and 128, row 3 gives 191.25 and 191, and in row 4 the edge is
  // on a pixel again.
  const int outer[] = {0, 64, 128, 191};  // the edge moves a quarter pixel per row
  for (const auto& build : ALL_BUILDS(WarpSmoothEdges)) {
    for (const bool flat : {false, true}) {
      for (const bool backwards : {false, true}) {
        WarpQuad quad = {{{0, 0}, {2, 0}, {4.5, 10}, {0, 10}}};
        for (WarpVertex& vertex : quad.p) vertex = flat ? WarpVertex{vertex.y, vertex.x} : vertex;
        if (backwards) quad = reversed(quad);

        WarpImage image(WarpLayout_AC4, 11, 11);
        // How many pixels a point lies past the last inner one. The integer division is wanted:
        // rows 0 to 3 share the inner column 2, rows 4 to 7 column 3.
        const auto beyond = [=](int x, int y) { return flat ? y - (2 + x / 4) : x - (2 + y / 4); };
        image.forEachElement([&](int x, int y, int c) { image.set(x, y, c, beyond(x, y) > 0 ? 0 : 255); });
        // Swapping x and y mirrors the quad and so flips its orientation, and reversing the
        // corners flips it again. It is clockwise if neither or both were done.
        build.call(image.data(), image.step, WarpLayout_AC4, &quad, {0, 0, 10, 10},
                   flat == backwards ? WarpClockwise : WarpCounterClockwise);
        image.forEachElement([&](int x, int y, int c) {
          ASSERT_EQ(image.get(x, y, c), beyond(x, y) < 1    ? 255
                                        : beyond(x, y) == 1 ? outer[(flat ? x : y) % 4]
                                                            : 0)
              << x << ", " << y;
        });
      }
    }
  }
}

TEST(WarpBlendEdgePixel, ChangesEveryElementOfOnePixel) {
  for (const auto& build : ALL_BUILDS(WarpBlendEdgePixel)) {
    for (const int32_t code : AllFormatCodes()) {
      WarpImage image(code, 3, 3, 1);
      std::vector<double> expected = image.values();
      for (int c = 0; c < image.elements(); ++c) {
        // The pixel at (2, 1) keeps a quarter of itself and takes three quarters of the pixel at
        // (1, 2).
        const double value = image.get(2, 1, c) * 0.25 + image.get(1, 2, c) * 0.75;
        expected[image.indexOf(2, 1, c)] = image.integral()             ? int(value + 0.5)
                                           : image.type == WarpType_32f ? float(value)
                                                                        : value;
      }
      build.call(image.data(), image.step, code, 2, 1, 1, 2, 0.25, 0.75);
      EXPECT_EQ(image.values(), expected) << code;
    }
    int16_t signedPixels[] = {-3, -4};
    // The blend is -3.5 and must become -4. Adding 0.5 and cutting off the fraction, as for the
    // unsigned formats above, would give -3.
    build.call(signedPixels, 4, WarpType_16s, 0, 0, 1, 0, 0.5, 0.5);
    EXPECT_EQ(signedPixels[0], -4);
  }
}

}  // namespace
}  // namespace vantrel
