// The two public primitives: what a call must look like, which pixels it writes, and how much memory it works in.
#include "primitives/core/checks.h"
#include "primitives/core/memory.h"
#include "primitives/resize/antialias/antialias.h"
#include "primitives/resize/arithmetic.h"
#include "primitives/resize/direct.h"
#include "primitives/resize/resize.h"
#include "primitives/resize/super/super.h"

namespace vantrel {
namespace {

constexpr int32_t kFlagBits = InterpolationFlagSmoothEdge | InterpolationFlagFadeEdge | InterpolationFlagAntialias;
constexpr int32_t kChannels = 4;  // of ResizeImage's pixels

int32_t modeOf(int32_t interpolation) { return interpolation & ~kFlagBits; }

bool isMapping(double factor, double shift) {
  return factor > 0 && __builtin_isfinite(factor) && __builtin_isfinite(shift);
}

// A known mode with at most one flag.
bool isInterpolation(int32_t interpolation) {
  const int32_t mode = modeOf(interpolation);
  const bool known = mode == InterpolationNearest || mode == InterpolationSuper || filterRadius(mode) > 0;
  return known && __builtin_popcount(interpolation & kFlagBits) <= 1;
}

// Nearest and the area average have no filter to widen.
bool ignoresAntialias(int32_t interpolation) {
  return (interpolation & InterpolationFlagAntialias) && filterRadius(modeOf(interpolation)) == 0;
}

bool usesAntialias(int32_t interpolation) {
  return (interpolation & InterpolationFlagAntialias) && !ignoresAntialias(interpolation);
}

// The check

// A filter gives way to a smaller one while the image has fewer columns or rows than it has taps.
int32_t modeThatFits(int32_t mode, ImageSize image) {
  const int32_t side = minOf(image.width, image.height);
  if (side < 6 && mode == InterpolationLanczos3) mode = InterpolationCubic;
  if (side < 4 && filterRadius(mode) > 1) mode = InterpolationLinear;
  return mode;
}

// Where one axis of the source region lands in the destination region. All of it is still double, since it can lie
// anywhere.
struct Landing {
  double min, max;    // the exact edges
  double begin, end;  // the pixels to write
};

Landing land(int32_t srcBegin, int32_t srcCount, double factor, double shift, int32_t dstBegin, int32_t dstCount,
             bool wholePixelsOnly) {
  const double min = maxOf<double>(srcBegin * factor + shift, dstBegin);
  const double max = minOf((srcBegin + srcCount) * factor + shift, double(dstBegin) + dstCount);
  if (wholePixelsOnly) return {min, max, wholePixelsBegin(min), wholePixelsEnd(max)};
  // The pixels whose centres lie between the edges or on one.
  return {min, max, __builtin_trunc(min + 0.4999999999), __builtin_trunc(max + 0.5000000001)};
}

// The work buffer. Its size is a formula in the regions alone, with room to spare for the direct worker's alignment.

// Indices, fractions, weights and work rows, four bytes each.
int64_t directBytes(int32_t mode, int64_t width, int64_t height, int32_t channels) {
  const int64_t indices = roundUp(width, 16) + roundUp(height, 16);
  const int64_t fractions = roundUp(width, 32) + roundUp(height, 32);
  switch (filterRadius(mode)) {
    case 0: return 4 * indices;
    case 1: return 4 * (indices + roundUp(width, 64) + roundUp(height, 64) + roundUp(2 * width + 64, 64) * channels);
    case 2:
      return 4 * (indices + fractions + roundUp(4 * width + 96, 32) + roundUp(4 * height + 96, 32) +
                  roundUp(4 * width + 192, 64) * channels);
    default:
      return 4 * (indices + fractions + roundUp(6 * width + 160, 32) * (channels + 1) + roundUp(6 * height + 160, 32));
  }
}

// An index and a weight for each tap of one axis.
int64_t antialiasTapBytes(int32_t mode, int32_t srcCount, int32_t dstCount) {
  const double support = filterRadius(mode) * maxOf(1.0, double(srcCount) / dstCount);
  return 8 * roundUp((2 * int64_t(__builtin_ceil(support)) + 2) * dstCount, 16);
}

int64_t antialiasBytes(int32_t mode, ImageRect src, ImageRect dst, int32_t channels) {
  // Limited, so that a size that is refused anyway can't overflow.
  const int64_t filteredPixels = minOf<int64_t>(int64_t(dst.width) * src.height, INT32_MAX);
  return antialiasTapBytes(mode, src.width, dst.width) + antialiasTapBytes(mode, src.height, dst.height) +
         8 * roundUp(filteredPixels * channels, 16) + 4 * roundUp(int64_t(dst.width) * channels, 16);
}

int64_t reportedBytes(ImageRect src, ImageRect dst, int32_t channels, int32_t interpolation) {
  const int32_t mode = modeOf(interpolation);
  if (usesAntialias(interpolation)) return kResizeBufferAlignment + antialiasBytes(mode, src, dst, channels);
  if (mode == InterpolationSuper) return kResizeBufferAlignment + 8 * roundUp<int64_t>(src.width, 16) * channels;
  return kResizeBufferAlignment + directBytes(mode, dst.width, dst.height, channels);
}

// What the worker of a checked call really needs. The size of a requested mode also holds the mode it is lowered to.
int64_t neededBytes(ImageSize srcSize, const ResizeContext& context, int32_t interpolation) {
  const int32_t mode = modeOf(interpolation);
  if (usesAntialias(interpolation)) return IN_BUILD(ResizeAntialiasBufferNeed)(srcSize, context, kChannels, Resize_8u);
  if (mode == InterpolationSuper) return IN_BUILD(ResizeSuperBufferNeed)(srcSize, context, kChannels);
  return kResizeBufferAlignment + directBytes(mode, context.dstWidth, context.dstHeight, kChannels);
}

}  // namespace

Status IN_BUILD(GetResizeBufferSize)(ImageRect srcRoi, ImageRect dstRoi, int32_t channels, int32_t interpolation,
                                     int32_t* size) {
  if (!size) return StatusNullPointer;
  if (!isRegion(srcRoi) || !isRegion(dstRoi)) return StatusBadSize;
  if (channels != 1 && channels != 3 && channels != 4) return StatusBadChannels;
  if (!isInterpolation(interpolation)) return StatusBadInterpolation;

  if (const Status status = reportSize(reportedBytes(srcRoi, dstRoi, channels, interpolation), size)) return status;
  return ignoresAntialias(interpolation) ? StatusFlagIgnored : StatusOk;
}

Status IN_BUILD(ResizeCheckAndClip)(const void* src, ImageSize srcSize, ImageRect srcRoi, const void* dst,
                                    ImageRect dstRoi, double xFactor, double yFactor, double xShift, double yShift,
                                    int32_t interpolation, const void* buffer, ResizeContext* context) {
  if (!src || !dst || !buffer) return StatusNullPointer;
  if (srcSize.width < 1 || srcSize.height < 1 || !isRegion(srcRoi) || !isRegion(dstRoi)) return StatusBadSize;
  if (!isMapping(xFactor, xShift) || !isMapping(yFactor, yShift)) return StatusBadResizeFactor;
  if (!isInterpolation(interpolation)) return StatusBadInterpolation;
  const int32_t mode = modeOf(interpolation);
  if (mode == InterpolationSuper && (xFactor > 1 || yFactor > 1)) return StatusBadResizeFactor;
  if (startsOutside(srcRoi, srcSize)) return StatusRoiOutside;

  const ImageRect roi = cutToImage(srcRoi, srcSize);
  const bool wholePixelsOnly = interpolation & (InterpolationFlagSmoothEdge | InterpolationFlagFadeEdge);
  const Landing x = land(roi.x, roi.width, xFactor, xShift, dstRoi.x, dstRoi.width, wholePixelsOnly);
  const Landing y = land(roi.y, roi.height, yFactor, yShift, dstRoi.y, dstRoi.height, wholePixelsOnly);
  if (x.begin >= x.end || y.begin >= y.end) return StatusEmptyDestination;
  if (x.end > INT32_MAX || y.end > INT32_MAX) return StatusBadSize;

  *context = {.dstX = int32_t(x.begin),
              .dstY = int32_t(y.begin),
              .dstWidth = int32_t(x.end - x.begin),
              .dstHeight = int32_t(y.end - y.begin),
              .xInvFactor = 1 / xFactor,
              .yInvFactor = 1 / yFactor,
              .xOffset = 0 - xShift / xFactor,
              .yOffset = 0 - yShift / yFactor,
              .pixelArea = mode == InterpolationSuper ? xFactor * yFactor : 0,
              .xMin = x.min,
              .xMax = x.max,
              .yMin = y.min,
              .yMax = y.max,
              .mode = modeThatFits(mode, srcSize),
              .smoothEdge = uint32_t(interpolation & InterpolationFlagSmoothEdge),
              .fadeEdge = uint32_t(interpolation & InterpolationFlagFadeEdge),
              .antialias = uint32_t(interpolation & InterpolationFlagAntialias)};
  return StatusOk;
}

Status IN_BUILD(ResizeImage)(const uint8_t* src, ImageSize srcSize, int32_t srcStep, ImageRect srcRoi, uint8_t* dst,
                             int32_t dstStep, ImageRect dstRoi, double xFactor, double yFactor, double xShift,
                             double yShift, int32_t interpolation, void* buffer) {
  ResizeContext c;
  const Status checked = IN_BUILD(ResizeCheckAndClip)(src, srcSize, srcRoi, dst, dstRoi, xFactor, yFactor, xShift,
                                                      yShift, interpolation, buffer, &c);
  if (checked != StatusOk) return checked;
  // The workers keep offsets into the source in 32 bits.
  const int64_t srcBytes = maxOf(__builtin_labs(srcStep) * srcSize.height, int64_t(kChannels) * srcSize.width);
  if (!fitsInt32(srcBytes)) return StatusBadSize;

  // The size query knows neither image nor factors. Where it fell short or refused, the call brings its own buffer.
  const int64_t reported = reportedBytes(srcRoi, dstRoi, kChannels, interpolation);
  const int64_t needed = neededBytes(srcSize, c, interpolation);
  WorkMemory ownBuffer;
  if (needed > reported || !fitsInt32(reported)) buffer = ownBuffer.take(needed);
  if (!buffer) return StatusNoMemory;

  const Status worked =
      usesAntialias(interpolation)
          ? IN_BUILD(ResizeAntialiasWorker)(src, srcSize.width, srcSize.height, srcStep, dst, dstStep, c.dstX, c.dstY,
                                            c.dstWidth, c.dstHeight, c.xInvFactor, c.yInvFactor, c.xOffset, c.yOffset,
                                            c.mode, buffer, kChannels, kChannels, Resize_8u, false)
          : IN_BUILD(ResizeDirectWorker)(src, srcSize.width, srcSize.height, srcStep, dst, dstStep, c.dstX, c.dstY,
                                         c.dstWidth, c.dstHeight, c.xInvFactor, c.yInvFactor, c.xOffset, c.yOffset,
                                         c.pixelArea, c.mode, buffer, kChannels, kChannels, Resize_8u, false);
  if (worked != StatusOk) return worked;

  if (c.smoothEdge || c.fadeEdge) {
    ResizeEdgePass* pass = c.smoothEdge ? IN_BUILD(ResizeEdgeBlend_8u_C4) : IN_BUILD(ResizeEdgeFade_8u_C4);
    uint8_t* rect = rowAt(dst, dstStep, c.dstY) + ptrdiff_t(kChannels) * c.dstX;
    pass(rect, dstStep, c.dstWidth, c.dstHeight, c.xMin, c.xMax, c.yMin, c.yMax);
  }
  return ignoresAntialias(interpolation) ? StatusFlagIgnored : StatusOk;
}

}  // namespace vantrel
