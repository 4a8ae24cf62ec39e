// The Rotate effect: it turns the frame into an image of its own, and resizes that back into the frame.
#include "effects/rotate.h"

#include <algorithm>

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

struct Point {
  double x, y;
};

// Clears at least the pixels that lie within one pixel of a line that is not horizontal.
void clearAlong(Frame image, Point a, Point b) {
  const double top = std::min(a.y, b.y), bottom = std::max(a.y, b.y), slope = (b.x - a.x) / (b.y - a.y);
  const auto xAt = [=](double y) { return a.x + (clamp(y, top, bottom) - a.y) * slope; };
  const int32_t lastRow = std::min(int32_t(bottom) + 2, image.height - 1);
  for (int32_t y = std::max(int32_t(top) - 1, 0); y <= lastRow; ++y) {
    const double xAbove = xAt(y - 1), xBelow = xAt(y + 1);
    const int32_t left = std::max(int32_t(std::min(xAbove, xBelow)) - 1, 0);
    const int32_t right = std::min(int32_t(std::max(xAbove, xBelow)) + 2, image.width - 1);
    if (left <= right) memset(image.row(y) + 4 * left, 0, 4 * (right - left + 1));
  }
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

// A picture overwrites the one before, except along slanted edges: there it is blended with what the image holds.
void Rotate::clearEdges(ImageSize frame) {
  if (angle % 90 == 0 || frame.width < 2 || frame.height < 2) return;
  const auto turned = [&](int32_t x, int32_t y) {
    RotateBound pixel;
    GetRotateBound({x, y, 1, 1}, pixel, angle, xShift, yShift);
    return Point{pixel[0][0], pixel[0][1]};
  };
  const int32_t right = frame.width - 1, bottom = frame.height - 1;
  const Point corners[] = {turned(0, 0), turned(right, 0), turned(right, bottom), turned(0, bottom)};
  const Frame image = {boundImage.data(), bound.width, bound.height};
  for (int i = 0; i < 4; ++i) clearAlong(image, corners[i], corners[(i + 1) % 4]);
}

void Rotate::ProcessFrame(Frame frame) {
  if (frame.step() == 0 || !setUp(frame.size())) return;
  if (bound.width == 0) return clearAround(frame, {});

  clearEdges(frame.size());
  const Status turned =
      RotateImage(frame.pixels, frame.size(), frame.step(), wholeOf(frame.size()), boundImage.data(), boundImage.step(),
                  wholeOf(bound), angle, xShift, yShift, InterpolationLinear | InterpolationFlagSmoothEdge);
  if (turned == StatusNoMemory) return;

  clearAround(frame, fit);
  ResizeImage(boundImage.data(), bound, boundImage.step(), wholeOf(bound), frame.row(fit.y) + 4 * fit.x, frame.step(),
              wholeOf(frame.size()), scale, scale, 0, 0, InterpolationLinear, resizeBuffer.data());
}

}  // namespace vantrel
