// A fixed-function 3D device in software: lit, textured triangles with smooth edges. It has no depth buffer, and it
// leaves out a triangle that reaches past the near or far plane, or far beyond the viewport, instead of cutting it.
// Pixel centres lie at whole screen coordinates.
#pragma once

#include "platform/graphics/resources.h"

namespace vantrel::graphics {

struct Color {
  float red, green, blue;
};

// Lights a vertex by diffuse x cos(angle of incidence) / attenuation, if it is within range.
struct PointLight {
  Vector3 position;
  Color diffuse;
  float range, attenuation;
};

class Device {
 public:
  static bool SupportsMultisampling(int32_t samples) { return samples == BackBuffer::kSamples; }
  // `samples` is a supported number, or 0. Null when memory is short.
  static std::unique_ptr<Device> Create(ImageSize size, int32_t samples);

  // The world transform may turn and move, but not scale.
  void SetWorld(const Matrix& matrix) { world = matrix; }
  void SetView(const Matrix& matrix) { view = matrix; }
  void SetProjection(const Matrix& matrix) { projection = matrix; }
  // It must lie within the back buffer.
  void SetViewport(ImageRect rect) { viewport = rect; }
  // Whether triangles whose corners run counter-clockwise on the screen are left out.
  void SetBackFaceCulling(bool on) { cullsBackFaces = on; }
  // A pixel that covers a long patch of the texture takes up to so many bilinear samples along it, 4 at most. The
  // patch is measured once per triangle, which suits a mild perspective.
  void SetMaxAnisotropy(int32_t samples) { maxAnisotropy = samples; }
  // The only light there is; without it everything is black.
  void SetLight(const PointLight& point) { light = point; }

  void Clear(uint32_t color) { backBuffer->Clear(color); }
  // Each pixel is the texture's colour, clamped at its edges, times the lit diffuse colour.
  void DrawTriangleList(const VertexBuffer& vertices, int32_t triangles, const Surface& texture);

  // Targets have the back buffer's size, and hold the picture until the next Clear.
  void Resolve(Surface& target) { target.Show(backBuffer->Resolve()); }
  void ReadBack(const Surface& resolved, Surface& target) const { target.Show(resolved); }

 private:
  Device() = default;

  std::unique_ptr<BackBuffer> backBuffer;
  bool multisampled = false, cullsBackFaces = false;
  Matrix world, view, projection;
  ImageRect viewport = {};
  int32_t maxAnisotropy = 1;
  PointLight light = {};
};

}  // namespace vantrel::graphics
