// Rotate: the frame turned counter-clockwise, scaled to fit and centred on black. The fourth byte becomes 0.
#pragma once

#include "effects/scratch.h"

namespace vantrel {

class Rotate final : public Effect<Rotate> {
 public:
  static constexpr const char* kLogName = "Rotate";

  int32_t SetEffectArgs(const int32_t* args) override { return Effect_SetArgClamp(angle, args, 0, 360); }
  int32_t GetEffectArgs(int32_t* args) override { return Effect_GetFirstArg(angle, args); }
  void ProcessFrame(Frame frame);

 private:
  bool setUp(ImageSize frame);
  void fitInto(ImageSize frame);
  void clearEdges(ImageSize frame);

  int32_t angle = 60;  // in degrees

  // What the rest is set up for. The width is 0 while it isn't.
  int32_t cachedWidth = 0, cachedHeight = 0, cachedAngle = 0;

  ImageSize bound = {};           // of the turned frame; a side of 0 leaves nothing to show
  double xShift = 0, yShift = 0;  // move the turned frame to the origin of boundImage
  double scale = 0;               // from boundImage to the frame
  ImageRect fit = {};             // where the picture starts in the frame, and the pixels it covers whole
  ScratchImage boundImage, resizeBuffer;
};

}  // namespace vantrel
