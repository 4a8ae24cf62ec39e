// The remap kernels that no table holds.
#include "primitives/remap/standalone.h"

#include "primitives/remap/cubic.h"
#include "primitives/remap/linear.h"
#include "primitives/remap/pixel_kernels.h"
#include "primitives/remap/walk.h"

namespace vantrel {
namespace {

// What has no nearest integer, such as the NaN and the infinities of a perspective mapping, counts as 0.
template <class Element>
void sampleNearestEven(const SampleSource<Element>& src, float x, float y, PixelView<Element> dst) {
  // Both indices are clamped to 0 and the source's last column or row, so a point off the source
  // takes the nearest edge pixel: x = -3.2 rounds to -3 and reads column 0.
  copyPixel(src, nearestInt(x), nearestInt(y), dst);
}

// Nothing past the bounds is read: as far as these kernels know, the source ends there.
template <class Element, class Layout>
MapRow<Element> rowWithin(MapBounds bounds, REMAP_POINTS_PARAMS) {
  // REMAP_ROW_ARGS refers to its arguments by name, so these bindings and the two below must keep
  // exactly these spellings.
  const auto [xMin, yMin, xMax, yMax] = bounds;
  const int32_t srcMaxX = xMax, srcMaxY = yMax;
  return makeMapRow<Element>(kShapeOf<Layout>, REMAP_ROW_ARGS);
}

// With these limits the clamp in copyPixel still lifts negative indices to 0 but holds nothing
// back at the far end, which is why the caller must keep points from rounding past the last column
// or row.
constexpr MapBounds kNoBounds = {0, 0, INT32_MAX, INT32_MAX};

// Unlike sampleInside, this never tests row.bounds: every destination pixel is written, even for a
// NaN point.
template <class Element, PointSampler<Element>* sample>
[[gnu::noinline]] void sampleEveryPoint(const MapRow<Element>& row) {
  row.forEachPoint([src = row.src](float x, float y, PixelView<Element> dst) { sample(src, x, y, dst); });
}

// The row comes by value because its width is shortened here.
template <class Element>
void sampleEveryPointLinearly(MapRow<Element> row) {
  if constexpr (std::is_same_v<Element, uint8_t>) {
    sampleEveryPoint<Element, sampleLinearBytes>(row);
  } else if (row.width > 0) {
    // The row's last pixel is mixed along y first.
    const MapRow<Element> last = row.from(row.width - 1);
    // `last` has to be taken before this. With width 5 it starts at pixel 4 with width 1, and
    // `row` keeps pixels 0 to 3. A width of 0 must not get here, as `last` would then write one
    // pixel before the row.
    row.width -= 1;
    sampleEveryPoint<Element, sampleLinearFloats<Element>>(row);
    sampleEveryPoint<Element, sampleLinearFloats<Element, true>>(last);
  }
}

// The three running sums of a perspective mapping.
struct Homogeneous {
  double denom, xNumer, yNumer;

  // Also doubles a step, as projectRow needs to advance by two pixels.
  Homogeneous operator+(Homogeneous step) const {
    return {denom + step.denom, xNumer + step.xNumer, yNumer + step.yNumer};
  }
};

// Pixels go in pairs that share one division: 1 / a = b / (a b).
void projectRow(float* xRow, int32_t width, Homogeneous start, Homogeneous step) {
  // The y values start right behind the x values, at index `width`, so the buffer must hold 2 *
  // width floats. Narrowing to float comes last, after the multiplication in double precision.
  const auto project = [=](ptrdiff_t i, Homogeneous point, double reciprocal) {
    xRow[i] = float(point.xNumer * reciprocal);
    xRow[width + i] = float(point.yNumer * reciprocal);
  };
  Homogeneous even = start, odd = start + step;
  ptrdiff_t i = 0;
  // An odd width leaves one pixel over: width 5 makes pairs at 0 and 2 and ends with i = 4.
  for (; i + 1 < width; i += 2) {
    // Denominators 2 and 4 give 1 / 8; times 4 that is 1 / 2 for the even pixel, times 2 it is 1 /
    // 4 for the odd one. With 2 and 0 it is infinite, and infinity times 0 makes the even pixel
    // NaN.
    const double shared = 1 / (even.denom * odd.denom);
    project(i, even, shared * odd.denom);
    project(i + 1, odd, shared * even.denom);
    // Each sum runs on its own by double steps, so rounding errors add up along the row, and
    // another way of stepping could change the last bits.
    even = even + (step + step);
    odd = odd + (step + step);
  }
  // The leftover pixel has a division to itself, so no partner's zero denominator can spoil it.
  if (i < width) project(i, even, 1 / even.denom);
}

}  // namespace

#define POINTS_ARGS src, srcStep, dstRow, xRow, yRow, width

// The three row kernels of one format, under the stems that this build has for them.
#define DEFINE_ROWS(nearest, boundedNearest, linear, type, layout)                                                 \
  void IN_BUILD(nearest##_##type##_##layout)(REMAP_POINTS_PARAMS) {                                                \
    const auto row = rowWithin<Element_##type, layout>(kNoBounds, POINTS_ARGS);                                    \
    sampleEveryPoint<Element_##type, sampleNearestEven>(row);                                                      \
  }                                                                                                                \
  void IN_BUILD(boundedNearest##_##type##_##layout)(REMAP_POINTS_PARAMS, int32_t xMin, int32_t yMin, int32_t xMax, \
                                                    int32_t yMax) {                                                \
    const auto row = rowWithin<Element_##type, layout>({xMin, yMin, xMax, yMax}, POINTS_ARGS);                     \
    sampleInside<Element_##type, sampleNearestEven>(row);                                                          \
  }                                                                                                                \
  void IN_BUILD(linear##_##type##_##layout)(REMAP_POINTS_PARAMS, int32_t xMax, int32_t yMax) {                     \
    sampleEveryPointLinearly(rowWithin<Element_##type, layout>({0, 0, xMax, yMax}, POINTS_ARGS));                  \
  }

#define DEFINE_TABLE_PIXELS(stem) \
  DEFINE_DIRECT_PIXEL_KERNELS(IN_BUILD(stem##_8u), IN_BUILD(stem##Planar_8u), weighCubicByTable, 4, uint8_t, double)

// Start and step alternate in the parameters and are regrouped here in the field order of
// Homogeneous. All are doubles, so a swapped pair would still compile.
#define DEFINE_PROJECTIVE_ROW(stem)                                                                     \
  void IN_BUILD(stem)(float* coordRows, int32_t width, double denom0, double denomStep, double xNumer0, \
                      double xNumerStep, double yNumer0, double yNumerStep) {                           \
    projectRow(coordRows, width, {denom0, xNumer0, yNumer0}, {denomStep, xNumerStep, yNumerStep});      \
  }

#if BUILD_IS(Sse2) || BUILD_IS(Avx)
// The stems go to DEFINE_ROWS by position: nearest, bounded nearest, linear. They must match the
// header's declarations for the build; the bodies are the same under either set of names.
FOR_EACH_STANDALONE_FORMAT(DEFINE_ROWS, RemapNearestRowUnbounded, RemapNearestRowBounded, RemapLinearRowUnbounded)
#else
FOR_EACH_STANDALONE_FORMAT(DEFINE_ROWS, RemapNearestRowUnchecked, RemapNearestRow, RemapLinearRowUnchecked)
#endif

#if BUILD_IS(Sse2)
DEFINE_TABLE_PIXELS(RemapCubicPixelTable)
DEFINE_PROJECTIVE_ROW(RemapProjectiveMapRow_32f)
#elif BUILD_IS(Ssse3)
DEFINE_TABLE_PIXELS(RemapCubicPixelFixed)
DEFINE_PROJECTIVE_ROW(RemapProjectiveCoordRows)
#elif BUILD_IS(Sse41)
DEFINE_TABLE_PIXELS(RemapCubicQ14Pixel)
DEFINE_PROJECTIVE_ROW(RemapProjectiveRowCoords)
#else
DEFINE_TABLE_PIXELS(RemapCubicTablePixel)
DEFINE_PROJECTIVE_ROW(RemapProjectiveRowCoords)
#endif

}  // namespace vantrel
