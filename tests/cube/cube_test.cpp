// The cube against a ray tracer, and the device's rules at edges.
#include "effects/cube.h"

#include <algorithm>
#include <cfenv>
#include <cmath>
#include <optional>

#include "tests/support/support.h"

namespace vantrel {
namespace {

// The clock that the cubes read, global because their clock function captures nothing.
uint32_t gNow;

// The first call starts the cube's time at angle 0, and the second draws it turned by milliseconds
// / 3000 radians. Proc draws over the frame it reads, so each call gets a fresh copy.
TestFrame cubeAfter(uint32_t milliseconds, const TestFrame& frame) {
  CCube cube([] { return gNow; });
  TestFrame first = frame, second = frame;
  gNow = UINT32_MAX - 100;  // the clock wraps on the way
  cube.Proc(first.pixels[0].data(), frame.width, frame.height);
  gNow += milliseconds;
  cube.Proc(second.pixels[0].data(), frame.width, frame.height);
  return second;
}

using Point = std::array<double, 3>;

struct Hit {
  int axis;  // of the face's normal
  double u, v, light;
};

// What the camera sees at a screen position given as fractions of the frame.
std::optional<Hit> trace(double right, double down, double angle) {
  // Turns the camera instead of the cube, whose faces thus stay on the planes at -1 and 1 of each
  // axis.
  const auto inCubeSpace = [&](double x, double y, double z) {
    return Point{x * cos(angle) - z * sin(angle), y, x * sin(angle) + z * cos(angle)};
  };
  // Half the field of view is 6 degrees both ways, whatever the frame's shape, and the tilt points
  // the camera from (0, 4, -14) at the centre.
  const double x = (2 * right - 1) * tan(M_PI / 30), y = (1 - 2 * down) * tan(M_PI / 30), tilt = atan2(4, 14);
  const Point eye = inCubeSpace(0, 4, -14), ray = inCubeSpace(x, y * cos(tilt) - sin(tilt), y * sin(tilt) + cos(tilt));
  for (int axis = 0; axis < 3; ++axis) {
    // Only the face on the eye's side can be seen, and none if the eye lies between the two
    // planes. Visible faces of a convex body never cover each other, so the first hit is the
    // answer.
    const double side = eye[axis] > 0 ? 1 : -1, t = (side - eye[axis]) / ray[axis];
    const Point p = {eye[0] + t * ray[0], eye[1] + t * ray[1], eye[2] + t * ray[2]};
    if (std::abs(eye[axis]) <= 1 || std::abs(p[(axis + 1) % 3]) > 1 || std::abs(p[(axis + 2) % 3]) > 1) continue;
    double light = 0;  // worked out at the face's corners, and blended
    for (const auto& [a, b] : {std::pair{-1, -1}, {-1, 1}, {1, -1}, {1, 1}}) {
      // The light sits at the eye. At angle 0 the top face has height 3 and its near corners are
      // 13.4 away: 3 / 13.4 / 0.4 = 0.56. The front face exceeds 1 and is cut to full light. The
      // four weights add up to 1.
      const double height = std::abs(eye[axis]) - 1;
      const double distance = std::hypot(height, a - eye[(axis + 1) % 3], b - eye[(axis + 2) % 3]);
      light += std::min(height / distance / 0.4, 1.0) * (1 + a * p[(axis + 1) % 3]) * (1 + b * p[(axis + 2) % 3]) / 4;
    }
    // On the sides, 2 - axis is the other horizontal axis, and its sense changes with the side. On
    // top, the picture's upper edge lies at z = 1.
    const double across = axis == 1 ? p[0] : -side * p[2 - axis], up = axis == 1 ? p[2] : p[1];
    return Hit{axis, (1 + across) / 2, (1 - up) / 2, light};
  }
  return std::nullopt;
}

TEST(Cube, ShowsWhatARayTracerSees) {
  constexpr int kWidth = 253, kHeight = 131;
  TestFrame frame(kWidth, kHeight);  // blue and green give the position in the frame
  for (int y = 0; y < kHeight; ++y) {
    for (int x = 0; x < kWidth; ++x)
      frame.at(x, y) = {uint8_t(255 * (x + 0.5) / kWidth + 0.5), uint8_t(255 * (y + 0.5) / kHeight + 0.5), 200, 7};
  }
  // 2356 ms is an eighth of a turn, with two sides equally in view, and 4712 ms a quarter.
  for (const uint32_t time : {0, 700, 2356, 4712, 8000, 13000, 17500}) {
    const TestFrame picture = cubeAfter(time, frame);
    for (int y = 0; y < kHeight; ++y) {
      for (int x = 0; x < kWidth; ++x) {
        const auto at = [&](double dx, double dy) {
          // Pixel centres lie at whole numbers on the screen, but at halves in the frame's own
          // pixels, as in the fill above.
          return trace((x + dx) / kWidth, (y + dy) / kHeight, time / 3000.0);
        };
        const auto face = [&](double dx, double dy) { return at(dx, dy) ? at(dx, dy)->axis : -1; };
        // Where a neighbour shows another face or the background, edge smoothing mixes colours, so
        // only the fourth byte is checked. Elsewhere a miss gives an empty Hit, whose zero light
        // demands exact black.
        bool onEdge = false;
        for (int i = 0; i < 9; ++i) onEdge |= face(i % 3 - 1, i / 3 - 1) != face(0, 0);
        const Hit hit = at(0, 0).value_or(Hit{});
        const double expected[] = {255 * hit.u * hit.light, 255 * hit.v * hit.light, 200 * hit.light};
        for (int c = 0; c < 3 && !onEdge; ++c) {
          ASSERT_NEAR(picture.at(x, y)[c], expected[c], hit.light > 0 ? 2 : 0)
              << time << " ms, pixel " << x << ", " << y;
        }
        ASSERT_EQ(picture.at(x, y)[3], 255);
      }
    }
  }
}

TEST(Cube, HasSmoothEdges) {
  const TestFrame picture = cubeAfter(2356, TestFrame(200, 200, {240, 240, 240, 0}));
  for (int y = 100; y < 200; ++y) {  // down here both faces are fully lit
    for (int x = 0; x < 200; ++x) {
      double covered = 0;
      for (int i = 0; i < 64; ++i) {
        // Counts the 8 x 8 points of a pixel that meet the cube. The tolerance is wide at partly
        // covered pixels, since the device need not sample the same points.
        covered += trace((x + (i % 8 - 3.5) / 8) / 200, (y + (i / 8 - 3.5) / 8) / 200, 2356 / 3000.0) ? 1 / 64.0 : 0;
      }
      ASSERT_NEAR(picture.at(x, y)[0], 240 * covered, covered == 1 ? 10 : 50) << x << ", " << y;
    }
  }
}

TEST(Cube, AveragesTheRowsThatItsTopFaceSqueezesTogether) {
  TestFrame stripes(240, 240);
  for (int y = 0; y < 240; ++y) std::fill_n(&stripes.at(0, y), 240, y % 4 < 2 ? Pixel{200} : Pixel{0});
  const TestFrame picture = cubeAfter(0, stripes), even = cubeAfter(0, TestFrame(240, 240, {100}));
  // The top face squeezes about seven frame rows into each of these. Their mean is 100, so the
  // even frame shows the same brightness with the same light; a single row would give twice that
  // or nothing.
  for (int y = 32; y < 56; ++y) EXPECT_NEAR(picture.at(120, y)[0], even.at(120, y)[0], 16) << y;
}

// Stripes one pixel wide keep their full contrast where a pixel takes one tap, and lose it where it takes two. Along a
// row of the picture that must not happen at a stroke, wherever the angle puts the change.
TEST(Cube, FiltersAFaceWithoutSeams) {
  constexpr int kWidth = 960, kHeight = 540, kWindow = 24;
  TestFrame stripes(kWidth, kHeight);
  // The even width keeps the stripes upright; with an odd one they would shift by a pixel from row
  // to row.
  for (size_t i = 0; i < stripes.pixels.size(); i += 2) stripes.pixels[i] = {255};
  for (const uint32_t time : {2400, 2460, 2520}) {
    const TestFrame picture = cubeAfter(time, stripes);
    const auto contrast = [&](int x, int y) {
      double sum = 0;
      // Full stripes give 127.5 and even grey gives 0, so neighbouring windows may differ by about
      // a sixth of the range.
      for (const Pixel& pixel : std::span(&picture.at(x, y), kWindow)) sum += std::abs(pixel[0] - 127.5);
      return sum / kWindow;
    };
    for (int y = 180; y < 420; ++y) {
      for (int x = 70; x < 250; ++x)
        ASSERT_NEAR(contrast(x, y), contrast(x + kWindow, y), 20) << time << " ms, " << x << ", " << y;
    }
  }
}

// Faces seen edge-on are slivers, and in a tiny frame every pixel lies on an edge.
TEST(Cube, IsNeverBrighterThanItsFrameAtAnyAngleAndSize) {
  // 4800 ms is just over a quarter turn, after which the sides repeat. Even times make the frame
  // at most 4 wide, and multiples of 3 at most 4 high.
  for (uint32_t time = 0; time < 4800; time += 7) {
    const TestFrame frame(RandomInt(1, time % 2 ? 60 : 4), RandomInt(1, time % 3 ? 60 : 4), {200, 100, 0, 0});
    const TestFrame picture = cubeAfter(time, frame);
    for (const auto [blue, green, red, fourth] : picture.pixels) {
      // Light and smoothing scale all colours alike, so blue stays twice green up to rounding.
      ASSERT_TRUE(blue <= 200 && std::abs(blue - 2 * green) <= 2 && red == 0 && fourth == 255) << time << " ms";
    }
    ASSERT_GT(picture.at(frame.width / 2, frame.height / 2)[0], 0) << time << " ms";
  }
}

TEST(Cube, IgnoresTheHostsRoundingMode) {
  const TestFrame frame = RandomFrame(333, 211), expected = cubeAfter(1000, frame);
  // The cube is created inside cubeAfter, so its set-up runs in this mode too, not just the
  // drawing.
  fesetround(FE_UPWARD);
  const TestFrame picture = cubeAfter(1000, frame);
  fesetround(FE_TONEAREST);
  EXPECT_TRUE(SameFrame(picture, expected));
}

TEST(Cube, SetsUpOncePerFrameSize) {
  gNow = 0;
  CCube cube([] { return gNow; });
  const auto run = [&](TestFrame frame) { return cube.Proc(frame.pixels[0].data(), frame.width, frame.height), frame; };
  const TestFrame small = RandomFrame(9, 7), large = RandomFrame(40, 33);
  // Set-up fails after three allocations. The frame must stay as it was and the blocks be given
  // back. The same size is not tried again even when memory is there; a new size is.
  AllocationWatch watch(3);
  EXPECT_TRUE(SameFrame(run(small), small));
  EXPECT_EQ(watch.liveBlocks, 0);
  watch.granted = SIZE_MAX;
  EXPECT_TRUE(SameFrame(run(small), small));
  const TestFrame drawn = run(large);
  EXPECT_TRUE(SameFrame(drawn, cubeAfter(0, large)));
}

// A square over pixel centres 2 to 6, from a front-facing and a back-facing triangle.
TEST(Device, OwnsTopAndLeftEdgesAndCullsOnRequest) {
  using namespace graphics;
  const auto vertex = [](float x, float y) { return Vertex{{x, y, 0.5f}, {0, 0, -1}, 0xFF8040FF, 0, 0}; };
  const Vertex square[] = {vertex(-.5, .5), vertex(.5, .5),   vertex(.5, -.5),
                           vertex(-.5, .5), vertex(-.5, -.5), vertex(.5, -.5)};
  const auto device = Device::Create({8, 8}, 0);
  const auto texture = Surface::Create({1, 1}), picture = Surface::CreateTarget({8, 8});
  texture->row(0)[0] = 0xFFFF80;
  device->SetViewport({0, 0, 8, 8});
  device->SetLight({{0, 0, -1000}, {1, 1, 1}, 2000, 1});
  for (const bool cull : {false, true}) {
    device->SetBackFaceCulling(cull);
    device->Clear(0);
    device->DrawTriangleList(*VertexBuffer::Create(square), 2, *texture);
    device->Resolve(*picture);
    for (int i = 0; i < 64; ++i) {
      // Corners at -.5 and .5 map to 2 and 6, and centres on the right and bottom edges stay out.
      // With culling only the upper right triangle remains, which owns the diagonal as its left
      // edge.
      const int x = i % 8, y = i / 8;
      const bool inside = x >= 2 && x < 6 && y >= 2 && y < 6 && (!cull || x >= y);
      // Vertex colour times texture: 80 x FF, 40 x FF and FF x 80 give 80, 40 and 80.
      EXPECT_EQ(picture->row(y)[x], inside ? 0xFF804080 : 0xFF000000) << x << ", " << y;
    }
  }
}

}  // namespace
}  // namespace vantrel
