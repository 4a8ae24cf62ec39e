// The device's vertex stage: transform, light, cull.
#include "platform/graphics/device.h"

#include <algorithm>
#include <cmath>

#include "platform/graphics/rasterizer.h"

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
  const Matrix transform = world * view * projection;
  const auto project = [&](const Vertex& vertex) { return point(vertex.position) * transform; };
  for (int32_t first = 0; first < 3 * triangles; first += 3) {
    const std::span corners(&vertices[first], 3);
    if (!std::ranges::all_of(corners, canBeDrawn, project)) continue;
    Triangle triangle;
    std::ranges::transform(corners, triangle.begin(), [&](const Vertex& vertex) {
      const Vector4 projected = project(vertex);
      return Corner{onScreen(projected, viewport), projected.w, vertex.u, vertex.v, litColor(vertex, world, light)};
    });
    if (TwiceArea(triangle) < 0 && !cullsBackFaces) std::swap(triangle[1], triangle[2]);
    if (TwiceArea(triangle) <= 0) continue;
    FillTriangle(triangle, Shader(triangle, texture, maxAnisotropy), viewport, multisampled, *backBuffer);
  }
}

}  // namespace vantrel::graphics
