// The Shear effect. The frame is the warp's source, so the picture is drawn in a scratch image and copied back.
#include "effects/shear.h"

#include "primitives/warp/warp.h"

namespace vantrel {

int32_t CShear::SetEffectArgs(const int32_t* args) {
  shearX = clamp(args[0], -50, 50);
  shearY = clamp(args[1], -50, 50);
  UpdateFactors();
  return 0;
}

void CShear::UpdateFactors() {
  const RoundToNearestScope rounding;
  factorX = shearX / 100.0;
  factorY = shearY / 100.0;
}

void CShear::ProcessFrame(Frame frame) {
  if (!shearImage.prepare(frame.width, frame.height)) return;
  shearImage.fill(kOpaqueBlack);

  // Each shift goes by the other axis's factor: the centre stays in place only if the two are equal.
  const double xShift = -frame.height * factorY * 0.5, yShift = -frame.width * factorX * 0.5;
  const Status status =
      ShearImage(frame.pixels, frame.size(), frame.step(), frame.rect(), shearImage.data(), shearImage.step(),
                 frame.rect(), factorX, factorY, xShift, yShift, InterpolationLinear | InterpolationFlagSmoothEdge);
  // Where there is nothing to draw, as in a frame one pixel wide, the result is the black.
  if (status != StatusNoMemory) memcpy(frame.pixels, shearImage.data(), shearImage.bytes());
}

}  // namespace vantrel
