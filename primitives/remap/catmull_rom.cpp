// Catmull-Rom row and pixel kernels.
#include "primitives/remap/catmull_rom.h"

#include "primitives/remap/pixel_kernels.h"
#include "primitives/remap/walk.h"

namespace vantrel {
namespace {

template <class Element, class Real = RemapCoordinate<Element>>
void sample(const SampleSource<Element>& src, Real x, Real y, PixelView<Element> dst) {
  using Sum = BuildPrecision<Real>;
  // Both coordinates are nudged in the build's precision before they are split into base and
  // fraction; the bases then decide whether the later builds may use lanes or must fall back to
  // double precision.
  sampleCatmullRomAt(src, nudgedPosition<Sum>(x), nudgedPosition<Sum>(y), dst);
}

template <class Element>
void plainRow(const MapRow<Element>& row) {
  sampleInside<Element, sample<Element>>(row);
  // Only the SSE2 build skips a point that is not a number.
  if constexpr (!kSse2Rules) markUndefinedPoints(row);
}

template <class Element>
void smoothRow(const MapRow<Element>& row) {
  // The row is sampled before its band is blended. Unlike plainRow, no build calls
  // markUndefinedPoints here.
  sampleInside<Element, sample<Element>>(row);
  blendBand(row);
}

}  // namespace

FOR_EACH_FORMAT(DEFINE_REMAP_ROW, RemapCatmullRomRow, plainRow)
FOR_EACH_FORMAT(DEFINE_REMAP_ROW, RemapSmoothCatmullRomRow, smoothRow)
FOR_EACH_TYPE(DEFINE_PIXEL_KERNELS, DIRECT, RemapCatmullRomPixel, weighCatmullRomInDouble, 4)
FOR_EACH_TYPE(DEFINE_PIXEL_KERNELS, CLAMPED, RemapCatmullRomPixelClamped, weighCatmullRomInDouble, 4)

void IN_BUILD(RemapClampIndices4)(double coord, int32_t size, int32_t* taps) {
  // The limit passed is the last index, size - 1, and the base is nudged in double precision
  // whatever the map's type.
  store(taps, tapsAround<4>(nudgedPosition<double>(coord).base, size - 1));
}

}  // namespace vantrel
