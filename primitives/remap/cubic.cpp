// Cubic (Lagrange) row and pixel kernels, and their weight table.
#include "primitives/remap/cubic.h"

#include "primitives/remap/pixel_kernels.h"
#include "primitives/remap/walk.h"

namespace vantrel {
namespace {

// Builds both halves of the table: `pairs` for byte rows, and the coefficients of the
// single-precision polynomial. Coefficients are indexed by power, then by tap in reverse, so the 1
// in the first row belongs to tap 1, which takes all the weight at t = 0.
constexpr RemapCubicWeightTable makeWeightTable() {
  RemapCubicWeightTable table = {
      .pairs = {},
      .positionScale = {512, 512, 512, 512},
      .one = {1, 1, 1, 1},
      .coefficients = {{0, 0, 1, 0},
                       {-1.0f / 6, 1, -0.5f, -1.0f / 3},
                       {0, 0.5f, -1, 0.5f},
                       {1.0f / 6, -0.5f, 0.5f, -1.0f / 6}},
  };
  // Only the weights of taps 0 and 1 are stored; cubicTableWeights reads those of taps 3 and 2
  // from the mirrored position. Here s is the distance behind tap 0: at i = 768, s is 1.5 and the
  // pair is -1024 and 9216, which with its mirror image sums to 16384.
  for (int i = 0; i <= table.kLastPosition; ++i) {
    const double s = i / 512.0;
    table.pairs[i][0] = halfAway<int16_t>(16384 * -(s - 1) * (s - 2) * (s - 3) / 6);
    table.pairs[i][1] = halfAway<int16_t>(16384 * s * (s - 2) * (s - 3) / 2);
  }
  return table;
}

// What the pixel kernels compute, in every build.
template <class Element, class Real>
[[gnu::noinline]] void weighPixel(const TapWindow<Element, 4>& window, Real tx, Real ty, PixelView<Element> dst) {
  if constexpr (std::is_same_v<Element, float>) {
    weighCubicByCoefficients(window, tx, ty, dst);
  } else {
    weighCubicInDouble(window, tx, ty, dst);
  }
}

void sampleByTable(const SampleSource<uint8_t>& src, float x, float y, PixelView<uint8_t> dst) {
  // The base is clamped to 1 through max - 2, so an axis needs at least four source pixels. The
  // distance is taken from tap 0, not tap 1: with maxX = 9, x = 8.5 gives base 7 and distance 2.5.
  const int32_t baseX = cubicBase(truncateToInt(x), src.maxX), baseY = cubicBase(truncateToInt(y), src.maxY);
  weighCubicByTable(windowAround<4>(src, baseX, baseY), x - float(baseX - 1), y - float(baseY - 1), dst);
}

template <class Element, auto weigh, class Real = RemapCoordinate<Element>>
void sampleByPolynomial(const SampleSource<Element>& src, Real x, Real y, PixelView<Element> dst) {
  // The fraction counts from tap 1, so it is one less than the table's distance: x = 8.5 with maxX
  // = 9 gives base 7 and fraction 1.5.
  const TapPosition<Real> column = cubicPosition(x, src.maxX), row = cubicPosition(y, src.maxY);
  weigh(windowAround<4>(src, column.base, row.base), column.fraction, row.fraction, dst);
}

template <class Element, class Real = RemapCoordinate<Element>>
void sampleByBuildsRule(const MapRow<Element>& row) {
  // In the SSE2 build rows share the pixel kernels' arithmetic, so the two round alike; the later
  // builds use the factored weights instead.
  if constexpr (kSse2Rules) {
    sampleInside<Element, sampleByPolynomial<Element, weighPixel<Element, Real>>>(row);
  } else {
    sampleInside<Element, sampleByPolynomial<Element, weighCubicInLanes<Element, Real>>>(row);
  }
}

// Without edge smoothing, the weight table serves 8u and 32f in every build, and 16u in the SSE2 build.
template <class Element>
void plainRow(const MapRow<Element>& row) {
  if constexpr (std::is_same_v<Element, uint8_t>) {
    sampleInside<Element, sampleByTable>(row);
  } else if constexpr (std::is_same_v<Element, float> || (std::is_same_v<Element, uint16_t> && kSse2Rules)) {
    sampleInside<Element, sampleByPolynomial<Element, weighCubicByCoefficients<Element>>>(row);
  } else {
    sampleByBuildsRule(row);
  }
}

template <class Element>
void smoothRow(const MapRow<Element>& row) {
  // Bytes take the polynomial here, not the weight table of plainRow, so the two kinds of row can
  // round differently even away from the band.
  sampleByBuildsRule(row);
  blendBand(row);
}

}  // namespace

// Computed at compile time, so kernels may read it during static initialization.
constinit const RemapCubicWeightTable IN_BUILD(kRemapCubicWeightTable) = makeWeightTable();

FOR_EACH_FORMAT(DEFINE_REMAP_ROW, RemapCubicRow, plainRow)
FOR_EACH_FORMAT(DEFINE_REMAP_ROW, RemapSmoothCubicRow, smoothRow)
FOR_EACH_TYPE(DEFINE_PIXEL_KERNELS, DIRECT, RemapCubicPixel, weighPixel, 4)

#define DEFINE_ROWS_OF_ANY_LAYOUT(type)                                                                     \
  void IN_BUILD(RemapCubicRowInterleaved_##type)(REMAP_ROW_PARAMS, int32_t pixelStride, int32_t channels) { \
    plainRow(makeMapRow<Element_##type>({pixelStride, channels, false}, REMAP_ROW_ARGS));                   \
  }                                                                                                         \
  void IN_BUILD(RemapCubicRowPlanar_##type)(REMAP_ROW_PARAMS, int32_t planes) {                             \
    plainRow(makeMapRow<Element_##type>({1, planes, true}, REMAP_ROW_ARGS));                                \
  }
DEFINE_ROWS_OF_ANY_LAYOUT(16u)
DEFINE_ROWS_OF_ANY_LAYOUT(32f)

}  // namespace vantrel
