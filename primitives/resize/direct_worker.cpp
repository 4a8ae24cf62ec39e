// The direct worker. It maps each destination column and row to the source once, into the work buffer, and then hands
// the border bands and the interior of each plane to their kernels.
#include "primitives/resize/arithmetic.h"
#include "primitives/resize/direct.h"
#include "primitives/resize/interior/interior.h"
#include "primitives/resize/super/super.h"
#include "primitives/resize/workers.h"

namespace vantrel {
namespace {

// With this, a centre on the border between two source pixels takes the first of them.
constexpr double kNearestBias = -1e-10;

// Hands out the work buffer, array by array.
class Carver {
 public:
  explicit Carver(void* buffer) : next(static_cast<uint8_t*>(buffer)) {}

  template <class T>
  T* take(ptrdiff_t count) {
    T* items = reinterpret_cast<T*>(alignUp(next, kResizeBufferAlignment));
    next = reinterpret_cast<uint8_t*>(items + count);
    return items;
  }

 private:
  uint8_t* next;
};

// One axis of the call.
struct Mapping {
  int32_t dstBegin, dstCount;
  double invFactor, offset;
  int32_t srcCount, pitch;
  bool isRows;

  // The distance in the source from the destination's origin to the centre of the rectangle's pixel i.
  double reach(int32_t i) const { return (double(dstBegin + i) + 0.5) * invFactor; }

  // The check's tolerance is one of destination pixels, so a position can lie a little outside the source, and with a
  // tiny factor anywhere. The limits come first, which also takes care of NaN.
  int32_t limited(double position, int32_t lowest) const {
    return int32_t(minOf<double>(maxOf<double>(lowest, position), srcCount - 1));
  }
};

ResizeAxis emptyAxis(const Mapping& mapping, Carver& work) {
  return {mapping.dstCount, mapping.pitch, work.take<int32_t>(mapping.dstCount), nullptr, 0, {}, {}};
}

// Whether kNearestBias is added to the offset first, which shows once the offset is large enough to absorb it. The SSE2
// and SSE4.1 builds do that for all columns, and for the rows that whole groups of four leave over.
bool biasesOffset(const Mapping& mapping, int32_t i) {
  if (kRules != Rules::Sse2 && kRules != Rules::Sse41) return false;
  return !mapping.isRows || i >= mapping.dstCount / 4 * 4;
}

ResizeAxis mapNearest(const Mapping& mapping, Carver& work) {
  const ResizeAxis axis = emptyAxis(mapping, work);
  for (int32_t i = 0; i < axis.count; ++i) {
    const double position = biasesOffset(mapping, i) ? mapping.reach(i) + (mapping.offset + kNearestBias)
                                                     : (mapping.reach(i) + mapping.offset) + kNearestBias;
    axis.index[i] = mapping.limited(position, 0) * axis.pitch;
  }
  return axis;
}

// Fills the indices and the band counts for a filter of this radius, and calls keep(i, fraction) for each position.
template <class Keep>
ResizeAxis mapPositions(const Mapping& mapping, int32_t radius, Carver& work, Keep keep) {
  ResizeAxis axis = emptyAxis(mapping, work);
  for (int32_t i = 0; i < axis.count; ++i) {
    const double position = mapping.reach(i) + (mapping.offset - 0.5), whole = __builtin_floor(position);
    const int32_t pixel = mapping.limited(whole, -1);
    axis.index[i] = pixel * axis.pitch;
    keep(i, maxOf(0.0, position - whole));  // 0 for a position that isn't finite

    const int32_t tapsBefore = radius - 1 - pixel, tapsBehind = radius - (mapping.srcCount - 1 - pixel);
    for (int32_t k = 0; k < tapsBefore; ++k) ++axis.leading[k];
    for (int32_t k = 0; k < tapsBehind; ++k) ++axis.trailing[k];
  }
  return axis;
}

// Linear 8u: a row has the weight of its second tap, a column those of both.
ResizeAxis mapWithIntegerWeights(const Mapping& mapping, Carver& work) {
  const bool bothTaps = !mapping.isRows;
  uint16_t* next = work.take<uint16_t>(ptrdiff_t(mapping.dstCount) * (bothTaps ? 2 : 1));
  const uint16_t* weights = next;
  ResizeAxis axis = mapPositions(mapping, 1, work, [&](int32_t, double fraction) {
    const auto weight = uint16_t(fraction * kWeightOne + 1e-7);
    if (bothTaps) *next++ = uint16_t(kWeightOne - weight);
    *next++ = weight;
  });
  axis.weights = weights;
  axis.weightBytes = bothTaps ? 4 : 2;
  return axis;
}

void buildWeights(int32_t mode, const float* fractions, int32_t count, float* weights) {
  switch (mode) {
    case InterpolationCubic: return IN_BUILD(ResizeCubicWeights)(fractions, count, weights);
    case InterpolationBSpline: return IN_BUILD(ResizeBSplineWeights)(fractions, count, weights);
    case InterpolationCatmullRom: return IN_BUILD(ResizeCatmullRomWeights)(fractions, count, weights);
    case InterpolationCubicBC: return IN_BUILD(ResizeCubicBCWeights)(fractions, count, weights);
    default: return IN_BUILD(ResizeLanczos3Weights)(fractions, count, weights, kResizeLanczos3Table);
  }
}

ResizeAxis mapWithFloatWeights(const Mapping& mapping, int32_t mode, Carver& work) {
  const int32_t radius = filterRadius(mode);
  float* fractions = work.take<float>(mapping.dstCount);
  ResizeAxis axis = mapPositions(mapping, radius, work, [=](int32_t i, double f) { fractions[i] = float(f); });
  axis.weights = fractions;
  axis.weightBytes = sizeof(float);
  if (mode != InterpolationLinear) {
    float* weights = work.take<float>(ptrdiff_t(axis.count) * 2 * radius);
    buildWeights(mode, fractions, axis.count, weights);
    axis.weights = weights;
    axis.weightBytes *= 2 * radius;
  }
  return axis;
}

ResizeAxis mapAxis(const Mapping& mapping, int32_t mode, int32_t dataType, Carver& work) {
  if (mode == InterpolationNearest) return mapNearest(mapping, work);
  if (mode == InterpolationLinear && dataType == Resize_8u) return mapWithIntegerWeights(mapping, work);
  return mapWithFloatWeights(mapping, mode, work);
}

// By the filter's radius less 1, by ResizeDataType, and by whether pixels have one channel.
#define BORDER_PAIR(family, type) \
  {IN_BUILD(Resize##family##Border_##type##_Cn), IN_BUILD(Resize##family##Border_##type##_C1)},
constexpr ResizeBorderKernel* kBorderKernels[3][4][2] = {{FOR_EACH_DIRECT_TYPE(BORDER_PAIR, Linear)},
                                                         {FOR_EACH_DIRECT_TYPE(BORDER_PAIR, Cubic)},
                                                         {FOR_EACH_DIRECT_TYPE(BORDER_PAIR, Lanczos3)}};

ResizeInteriorFunction* interiorFunction(int32_t radius, int32_t channels, int32_t dataType) {
  constexpr ResizeInteriorEntry kBlocks[4][2] = {{InteriorNearest_C3, InteriorNearest_C1},
                                                 {InteriorLinear_Cn, InteriorLinear_C1},
                                                 {InteriorCubic_Cn, InteriorCubic_C1},
                                                 {InteriorLanczos3_Cn, InteriorLanczos3_C1}};
  const int32_t block = radius == 0 && channels == 4 ? InteriorNearest_C4 : kBlocks[radius][channels == 1];
  return IN_BUILD(gResizeInteriorTable)[block + dataType];
}

// The weights of the first position behind the leading band.
const void* interiorWeights(const ResizeAxis& axis) {
  return static_cast<const uint8_t*>(axis.weights) + ptrdiff_t(axis.leading[0]) * axis.weightBytes;
}

// What the bands leave of the rectangle.
ResizeInterior interiorOf(const ResizeBorder& border, int32_t elementBytes) {
  const ResizeAxis &x = border.x, &y = border.y;
  const ptrdiff_t corner = ptrdiff_t(y.leading[0]) * border.dstStep + ptrdiff_t(x.leading[0]) * x.pitch;
  return {.pSrc = border.pSrc,
          .pDst = static_cast<uint8_t*>(border.pDst) + corner * elementBytes,
          .srcStep = y.pitch,
          .dstStep = border.dstStep,
          .width = x.count - x.leading[0] - x.trailing[0],
          .height = y.count - y.leading[0] - y.trailing[0],
          .yIndex = y.index + y.leading[0],
          .xIndex = x.index + x.leading[0],
          .yWeights = interiorWeights(y),
          .xWeights = interiorWeights(x),
          .stride = x.pitch,
          .channels = border.channels};
}

// An interleaved image, or one plane. What is left of the buffer becomes the interior's work rows.
void resizePlane(const ResizeBorder& border, int32_t radius, int32_t dataType, Carver work) {
  if (radius > 0) kBorderKernels[radius - 1][dataType][border.channels == 1](border);

  ResizeInterior interior = interiorOf(border, elementBytesOf(dataType));
  if (interior.width < 1 || interior.height < 1) return;
  for (int32_t tap = 0; tap < 2 * radius; ++tap) {
    interior.workRows[tap] = work.take<float>(ptrdiff_t(interior.width) * interior.channels);
  }
  interiorFunction(radius, border.channels, dataType)(interior);
}

void resizePlanes(const Planes& planes, ImageSize srcSize, int32_t srcStep, int32_t dstStep, const ResizeContext& c,
                  int32_t dataType, Carver work) {
  const int32_t rowPitch = srcStep / planes.elementBytes;
  const Mapping columns = {c.dstX, c.dstWidth, c.xInvFactor, c.xOffset, srcSize.width, planes.stride, /*isRows=*/false};
  const Mapping rows = {c.dstY, c.dstHeight, c.yInvFactor, c.yOffset, srcSize.height, rowPitch, /*isRows=*/true};
  ResizeBorder border{};
  border.dstStep = dstStep / planes.elementBytes;
  border.channels = planes.channels;
  border.x = mapAxis(columns, c.mode, dataType, work);
  border.y = mapAxis(rows, c.mode, dataType, work);
  for (int32_t i = 0; i < planes.count; ++i) {
    border.pSrc = planes.srcPixel(i, srcStep, 0, 0);
    border.pDst = planes.dstPixel(i, dstStep, c.dstX, c.dstY);
    resizePlane(border, filterRadius(c.mode), dataType, work);
  }
}

}  // namespace

Status IN_BUILD(ResizeDirectWorker)(const void* src, int32_t srcWidth, int32_t srcHeight, int32_t srcStep, void* dst,
                                    int32_t dstStep, int32_t dstX, int32_t dstY, int32_t dstWidth, int32_t dstHeight,
                                    double xInvFactor, double yInvFactor, double xOffset, double yOffset,
                                    double pixelArea, int32_t mode, void* buffer, int32_t stride, int32_t channels,
                                    int32_t dataType, int32_t planar) {
  const ImageSize srcSize = {srcWidth, srcHeight};
  ResizeContext context = contextOf({dstX, dstY, dstWidth, dstHeight}, xInvFactor, yInvFactor, xOffset, yOffset, mode);
  context.pixelArea = pixelArea;
  if (mode == InterpolationSuper) {
    IN_BUILD(ResizeSuper)(src, srcSize, srcStep, dst, dstStep, context, buffer, stride, channels, dataType, planar);
  } else if (mode == InterpolationNearest || filterRadius(mode) > 0) {
    const Planes planes(src, dst, stride, channels, dataType, planar);
    resizePlanes(planes, srcSize, srcStep, dstStep, context, dataType, Carver(buffer));
  }
  return StatusOk;
}

}  // namespace vantrel
