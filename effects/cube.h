// Cube: the frame on the faces of a lit cube that turns about its vertical axis, on black.
#pragma once

#include "effects/effect.h"
#include "platform/clock.h"
#include "platform/graphics/device.h"

namespace vantrel {

class CCube final : public Effect<CCube> {
 public:
  using Clock = uint32_t();  // in milliseconds
  explicit CCube(Clock* clock = TickCount) : clock(clock) {}

  void ProcessFrame(Frame frame);

 private:
  bool Init();
  void SetupLight();
  void UpdateWorldTransform();
  void ReleaseAll();

  Clock* clock;
  uint32_t startTime = 0;
  ImageSize size = {0, 0};  // of the last set-up

  // In the order of their making. Either all exist or none.
  std::unique_ptr<graphics::Device> device;
  std::unique_ptr<graphics::Surface> renderSurface, readbackSurface, frameTexture;
  std::unique_ptr<graphics::VertexBuffer> vertexBuffer;
};

}  // namespace vantrel
