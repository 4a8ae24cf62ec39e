// The 3D device's rules at edges. The Cube effect's tests cover the rest.
#include "platform/graphics/device.h"

#include "tests/support/support.h"

namespace vantrel {
namespace {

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
      const int x = i % 8, y = i / 8;
      const bool inside = x >= 2 && x < 6 && y >= 2 && y < 6 && (!cull || x >= y);
      EXPECT_EQ(picture->row(y)[x], inside ? 0xFF804080 : 0xFF000000) << x << ", " << y;
    }
  }
}

}  // namespace
}  // namespace vantrel
