// The Rotate effect: it turns the frame into an image of its own, and resizes that back into the frame.
#include "effects/rotate.h"

#include "primitives/resize/resize.h"
#include "primitives/warp/warp.h"

namespace vantrel {
namespace {

ImageRect wholeOf(ImageSize size) { return {0, 0, size.width, size.height}; }

// Without gaps between rows, all that lies between two rows of the picture is one run.
void clearAround(Frame frame, ImageRect picture) {
  uint8_t* from = frame.pixels;
  for (int32_t y = picture.y; y < picture.y + picture.height; ++y) {
    uint8_t* left = frame.row(y) + 4 * ptrdiff_t(picture.x);
    memset(from, 0, left - from);
    from = left + 4 * ptrdiff_t(picture.width);
  }
  memset(from, 0, frame.row(frame.height) - from);
}

}  // namespace

void Rotate::fitInto(ImageSize frame) {
  const int64_t wide = int64_t(bound.width) * frame.height, high = int64_t(bound.height) * frame.width;
  const int32_t fitWidth = wide > high ? frame.width : int32_t(wide / bound.height);
  const int32_t fitHeight = wide > high ? int32_t(high / bound.width) : frame.height;
  // The scale always comes from the heights, so the picture can be narrower than the place it is centred as.
  scale = double(fitHeight) / bound.height;
  fit = {(frame.width - fitWidth) / 2, (frame.height - fitHeight) / 2, int32_t(bound.width * scale), fitHeight};
}

// False when there is no room for the turned frame.
bool Rotate::setUp(ImageSize frame) {
  if (frame.width == cachedWidth && frame.height == cachedHeight && angle == cachedAngle) return true;
  cachedWidth = 0;

  // The bound runs from pixel centre to pixel centre: the last column and row of the turned frame are cut off.
  RotateBound corners;
  GetRotateBound(wholeOf(frame), corners, angle, 0, 0);
  const auto width = int64_t(corners[1][0] - corners[0][0]), height = int64_t(corners[1][1] - corners[0][1]);
  xShift = -corners[0][0];
  yShift = -corners[0][1];

  bound = {};
  if (width > 0 && height > 0) {
    if (!boundImage.prepare(width, height)) return false;
    bound = {int32_t(width), int32_t(height)};
    int32_t bufferBytes = 0;
    GetResizeBufferSize(wholeOf(bound), wholeOf(frame), 4, InterpolationLinear, &bufferBytes);
    if (!resizeBuffer.prepareBuffer(bufferBytes)) return false;
    memset(boundImage.data(), 0, boundImage.bytes());
    fitInto(frame);
  }
  cachedWidth = frame.width;
  cachedHeight = frame.height;
  cachedAngle = angle;
  return true;
}

void Rotate::ProcessFrame(Frame frame) {
  if (!setUp(frame.size())) return;
  if (bound.width == 0) return clearAround(frame, {});

  // Slanted edges are blended with what the image holds. An upright picture overwrites the last one instead.
  if (angle % 90 != 0) memset(boundImage.data(), 0, boundImage.bytes());
  const Status turned =
      RotateImage(frame.pixels, frame.size(), frame.step(), wholeOf(frame.size()), boundImage.data(), boundImage.step(),
                  wholeOf(bound), angle, xShift, yShift, InterpolationLinear | InterpolationFlagSmoothEdge);
  if (turned == StatusNoMemory || turned == StatusBadSize) return;

  clearAround(frame, fit);
  ResizeImage(boundImage.data(), bound, boundImage.step(), wholeOf(bound), frame.row(fit.y) + 4 * fit.x, frame.step(),
              wholeOf(frame.size()), scale, scale, 0, 0, InterpolationLinear, resizeBuffer.data());
}

}  // namespace vantrel
