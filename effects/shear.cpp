// The Shear effect. The frame is the warp's source, so the picture is drawn in a scratch image and copied back.
#include "effects/shear.h"

#include <algorithm>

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
  constexpr uint32_t kOpaqueBlack = 0xFF000000;
  if (!shearImage.prepare(frame.width, frame.height)) return;
  std::fill_n(shearImage.data<uint32_t>(), frame.pixelCount(), kOpaqueBlack);

  // Each shift goes by the other axis's factor: the centre stays in place only if the two are equal.
  const double xShift = -frame.height * factorY * 0.5, yShift = -frame.width * factorX * 0.5;
  const ImageRect region = {0, 0, frame.width, frame.height};
  const Status status =
      ShearImage(frame.pixels, frame.size(), frame.step(), region, shearImage.data(), shearImage.step(), region,
                 factorX, factorY, xShift, yShift, InterpolationLinear | InterpolationFlagSmoothEdge);
  // Where there is nothing to draw, as in a frame one pixel wide, the result is the black.
  if (status != StatusNoMemory) memcpy(frame.pixels, shearImage.data(), shearImage.bytes());
}

}  // namespace vantrel
