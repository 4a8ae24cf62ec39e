// The device's vertex stage: transform, light, cull.
#include "platform/graphics/device.h"

#include <algorithm>
#include <cmath>

#include "platform/graphics/rasterizer.h"
#include "primitives/core/float_modes.h"

namespace vantrel::graphics {
namespace {

Vector4 point(Vector3 v) { return {v.x, v.y, v.z, 1}; }
Vector4 direction(Vector3 v) { return {v.x, v.y, v.z, 0}; }

Color litColor(const Vertex& vertex, const Matrix& world, const PointLight& light) {
  const Vector3 toLight = light.position - (point(vertex.position) * world).xyz();
  const float distance = Length(toLight), cosine = Dot((direction(vertex.normal) * world).xyz(), toLight) / distance;
  const float strength = distance <= light.range && cosine > 0 ? cosine / light.attenuation : 0;
  const auto channel = [&](float lightLevel, int shift) {
    return std::min(float(vertex.diffuse >> shift & 0xFF) / 255 * lightLevel * strength, 1.0f);
  };
  return {channel(light.diffuse.red, 16), channel(light.diffuse.green, 8), channel(light.diffuse.blue, 0)};
}

bool canBeDrawn(Vector4 projected) {
  const float reach = 16 * projected.w;
  return projected.w > 0 && projected.z >= 0 && projected.z <= projected.w && std::abs(projected.x) <= reach &&
         std::abs(projected.y) <= reach;
}

ScreenPoint onScreen(Vector4 projected, ImageRect viewport) {
  const double x = viewport.x + (1 + double(projected.x) / projected.w) * viewport.width / 2;
  const double y = viewport.y + (1 - double(projected.y) / projected.w) * viewport.height / 2;
  return {std::llround(x * kSubpixels), std::llround(y * kSubpixels)};
}

}  // namespace

std::unique_ptr<Device> Device::Create(ImageSize size, int32_t samples) {
  std::unique_ptr<Device> device(new (std::nothrow) Device);
  if (!device || !(device->backBuffer = BackBuffer::Create(size))) return nullptr;
  device->multisampled = samples != 0;
  return device;
}

void Device::DrawTriangleList(const VertexBuffer& vertices, int32_t triangles, const Surface& texture) {
  const RoundToNearestScope rounding;
  const Matrix transform = world * view * projection;
  for (int32_t first = 0; first < 3 * triangles; first += 3) {
    Triangle triangle;
    bool visible = true;
    for (int i = 0; i < 3 && visible; ++i) {
      const Vertex& vertex = vertices[first + i];
      const Vector4 projected = point(vertex.position) * transform;
      visible = canBeDrawn(projected);
      if (visible)
        triangle[i] = {onScreen(projected, viewport), projected.w, vertex.u, vertex.v, litColor(vertex, world, light)};
    }
    if (!visible) continue;
    if (TwiceArea(triangle) < 0 && !cullsBackFaces) std::swap(triangle[1], triangle[2]);
    if (TwiceArea(triangle) > 0)
      FillTriangle(triangle, Shader(triangle, texture, maxAnisotropy), viewport, multisampled, *backBuffer);
  }
}

}  // namespace vantrel::graphics
