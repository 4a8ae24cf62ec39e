// The Cube effect.
#include "effects/cube.h"

namespace vantrel {
namespace {

using graphics::Vector3;
using graphics::Vertex;

// About 14.6 from the centre of the cube, whose corners lie within 1.8 of it, so the whole cube
// stays between the near and far planes at any angle.
constexpr Vector3 kCamera = {0, 4, -14};
constexpr float kFieldOfView = 0.20943952f;  // 12 degrees
constexpr float kAspect = 1;                 // whatever the frame's shape: the cube stretches with it
constexpr float kNearPlane = 1, kFarPlane = 1000;
// A full turn takes 2 pi times this, about 18850 ms. The cube benchmark has that number as a
// constant of its own, which must change along with this one.
constexpr double kMillisecondsPerRadian = 3000;

constexpr Vector3 kFront = {0, 0, -1}, kRight = {1, 0, 0}, kBack = {0, 0, 1}, kLeft = {-1, 0, 0}, kTop = {0, 1, 0};

constexpr Vertex corner(Vector3 position, Vector3 normal, float u, float v) {
  return {position, normal, 0xFFFFFFFF, u, v};
}

// Two triangles a face, each face showing the whole frame; the camera never sees a bottom. Left and right show it
// reversed, so that the picture runs on around every upright edge.
// clang-format off
constexpr Vertex kVertices[] = {
    corner({-1,  1, -1}, kFront, 0, 0), corner({ 1,  1, -1}, kFront, 1, 0), corner({ 1, -1, -1}, kFront, 1, 1),
    corner({-1,  1, -1}, kFront, 0, 0), corner({ 1, -1, -1}, kFront, 1, 1), corner({-1, -1, -1}, kFront, 0, 1),
    corner({ 1,  1, -1}, kRight, 1, 0), corner({ 1,  1,  1}, kRight, 0, 0), corner({ 1, -1,  1}, kRight, 0, 1),
    corner({ 1,  1, -1}, kRight, 1, 0), corner({ 1, -1,  1}, kRight, 0, 1), corner({ 1, -1, -1}, kRight, 1, 1),
    corner({ 1,  1,  1}, kBack, 0, 0), corner({-1,  1,  1}, kBack, 1, 0), corner({-1, -1,  1}, kBack, 1, 1),
    corner({ 1,  1,  1}, kBack, 0, 0), corner({-1, -1,  1}, kBack, 1, 1), corner({ 1, -1,  1}, kBack, 0, 1),
    corner({-1,  1,  1}, kLeft, 1, 0), corner({-1,  1, -1}, kLeft, 0, 0), corner({-1, -1, -1}, kLeft, 0, 1),
    corner({-1,  1,  1}, kLeft, 1, 0), corner({-1, -1, -1}, kLeft, 0, 1), corner({-1, -1,  1}, kLeft, 1, 1),
    corner({-1,  1,  1}, kTop, 0, 0), corner({ 1,  1,  1}, kTop, 1, 0), corner({ 1,  1, -1}, kTop, 1, 1),
    corner({-1,  1,  1}, kTop, 0, 0), corner({ 1,  1, -1}, kTop, 1, 1), corner({-1,  1, -1}, kTop, 0, 1),
};
// clang-format on

void copyRows(const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, ImageSize size) {
  // Row by row, because a surface's pitch may be larger than 4 * width. A single copy of the whole
  // block would then shift every row after the first.
  for (int32_t y = 0; y < size.height; ++y) {
    memcpy(rowAt(dst, dstStep, y), rowAt(src, srcStep, y), 4 * size_t(size.width));
  }
}

int32_t mostSamples() {
  // Tries the highest count first and takes the first one supported. If even 2 is not, the answer
  // is 0.
  for (int32_t samples = 16; samples >= 2; --samples) {
    if (graphics::Device::SupportsMultisampling(samples)) return samples;
  }
  return 0;
}

}  // namespace

// Reads size, which the caller must set first. It stops at the first object that can't be made and
// leaves the earlier ones in place, so the caller has to call ReleaseAll on failure.
bool CCube::Init() {
  if (!(device = graphics::Device::Create(size, mostSamples()))) return false;
  if (!(renderSurface = graphics::Surface::CreateTarget(size))) return false;
  if (!(readbackSurface = graphics::Surface::CreateTarget(size))) return false;
  if (!(frameTexture = graphics::Surface::Create(size))) return false;
  if (!(vertexBuffer = graphics::VertexBuffer::Create(kVertices))) return false;

  device->SetView(graphics::LookAt(kCamera, {0, 0, 0}, {0, 1, 0}));
  device->SetProjection(graphics::Perspective(kFieldOfView, kAspect, kNearPlane, kFarPlane));
  device->SetViewport({0, 0, size.width, size.height});
  device->SetBackFaceCulling(true);
  device->SetMaxAnisotropy(4);
  SetupLight();
  // Taken last, so the time spent on the set-up doesn't count as turning. Each new frame size
  // starts again from angle 0.
  startTime = clock();
  return true;
}

void CCube::SetupLight() {
  device->SetLight({.position = kCamera, .diffuse = {1, 1, 1}, .range = 1000, .attenuation = 0.4f});
}

void CCube::UpdateWorldTransform() {
  // Unsigned subtraction stays right when the millisecond counter wraps: from 0xFFFFFFF0 to 0x10
  // it gives 32. After 3000 ms the angle is 1 radian.
  const uint32_t elapsed = clock() - startTime;
  device->SetWorld(graphics::RotationY(float(elapsed / kMillisecondsPerRadian)));
}

// The reverse of the order of making, with the device last, after everything that was made for use
// with it.
void CCube::ReleaseAll() {
  vertexBuffer.reset();
  frameTexture.reset();
  readbackSurface.reset();
  renderSurface.reset();
  device.reset();
}

void CCube::ProcessFrame(Frame frame) {
  // One attempt per frame size.
  if (frame.width != size.width || frame.height != size.height) {
    ReleaseAll();
    // Stored before Init, which reads it, and kept even when Init fails. Later frames of the same
    // size then skip the set-up instead of repeating a failing one at every frame. The initial 0 x
    // 0 matches no real frame, so the first one always gets here.
    size = frame.size();
    if (!Init()) ReleaseAll();
  }
  // The device stands for all the objects, since a failed set-up released every one. The frame
  // then stays as it was.
  if (!device) return;

  const auto texture = frameTexture->Lock();
  copyRows(frame.pixels, frame.step(), texture.pixels, texture.pitch, size);
  frameTexture->Unlock();

  device->Clear(0xFF000000);
  UpdateWorldTransform();
  // 30 vertices make 10 triangles, two for each of the five faces.
  device->DrawTriangleList(*vertexBuffer, std::size(kVertices) / 3, *frameTexture);
  device->Resolve(*renderSurface);
  // Each step needs the one before: the drawing is resolved into renderSurface, then copied to the
  // surface that is locked and read below.
  device->ReadBack(*renderSurface, *readbackSurface);

  const auto picture = readbackSurface->Lock();
  copyRows(picture.pixels, picture.pitch, frame.pixels, frame.step(), size);
  readbackSurface->Unlock();
}

}  // namespace vantrel
