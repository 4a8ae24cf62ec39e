// The Canny detector's row kernels: magnitudes eight pixels at a time, suppression four at a time.
#include "primitives/core/numbers.h"
#include "primitives/core/simd.h"
#include "primitives/edges/canny_peaks.h"

namespace vantrel {

const CannyConstants IN_BUILD(kCannyConstants) = {{float(kTan22), float(kTan22), float(kTan22), float(kTan22)},
                                                  {float(kTan67), float(kTan67), float(kTan67), float(kTan67)},
                                                  {INT32_MAX, INT32_MAX, INT32_MAX, INT32_MAX}};

namespace {

Ints fourMagnitudes(const int32_t* magnitudes) { return load<Ints>(magnitudes); }
Floats fourMagnitudes(const float* magnitudes) { return load<Floats>(magnitudes); }

Floats fourDerivatives(const float* derivatives) { return load<Floats>(derivatives); }
Floats fourDerivatives(const int16_t* derivatives) { return shortsAsFloats(load8(derivatives)); }

// A bit per lane of a comparison.
uint64_t laneBits(Ints mask) { return _mm_movemask_ps(__m128(mask)); }

// A byte per lane.
__m128i laneBytes(Ints mask) {
  const __m128i words = _mm_packs_epi32(__m128i(mask), __m128i(mask));
  return _mm_packs_epi16(words, words);
}

Sector<Ints> sectorsOf(Floats dx, Floats dy) {
  const CannyConstants& constants = IN_BUILD(kCannyConstants);
  const Ints allButSign = load<Ints>(constants.allButSign);
  const Floats sizeX = Floats(Ints(dx) & allButSign), sizeY = Floats(Ints(dy) & allButSign);
  return {.vertical = sizeY > sizeX * load<Floats>(constants.tan67),
          .horizontal = sizeY < sizeX * load<Floats>(constants.tan22),
          .oppositeSigns = (Ints(dx) ^ Ints(dy)) < 0};
}

// Marks the candidates among four pixels, and returns a bit for each that is strong.
template <class Row>
uint64_t suppressGroup(const Row& row, ptrdiff_t x) {
  auto magnitudes = fourMagnitudes(row.centre + x);
  if (!laneBits(magnitudes != 0)) return 0;
  const Sector<Ints> sectors = sectorsOf(fourDerivatives(row.dx + x), fourDerivatives(row.dy + x));
  const Ints peaks = row.template isPeak<decltype(magnitudes)>(x, sectors);
  store4(row.map + x, laneBytes(peaks) & _mm_set1_epi8(char(kCannyCandidate)));
  return laneBits((peaks ? magnitudes : 0) > row.high);
}

// Strong pixels are gathered 64 columns at a time: on a busy picture, a branch per group couldn't be predicted.
template <class Row>
void suppressGroups(const Row row, ptrdiff_t end) {
  for (ptrdiff_t first = 0; first < end; first += 64) {
    uint64_t strong = 0;
    for (ptrdiff_t i = 0; i < minOf<ptrdiff_t>(64, end - first); i += 4) strong |= suppressGroup(row, first + i) << i;
    row.addEdges(first, strong);
  }
}

// A null `above` or `below` is the next row of the ring.
template <class Derivative, class Magnitude, class Coordinate>
[[gnu::noinline]] void suppressRow(SuppressedRow<Derivative, Magnitude, Coordinate> row, int32_t extent) {
  constexpr bool kIsFloat = std::is_same_v<Magnitude, float>;
  const ptrdiff_t width = kIsFloat ? extent : ptrdiff_t(extent) + 4;
  if (!row.above) row.above = row.centre - (width + 2);
  if (!row.below) row.below = row.centre + (width + 2);

  const ptrdiff_t groupsEnd = kIsFloat && width < 8 ? 0 : width / 4 * 4;
  suppressGroups(row, groupsEnd);
  if constexpr (kIsFloat) {
    for (ptrdiff_t x = groupsEnd; x < width; ++x) row.template suppressPixel<float>(x);
  }
}

// As unsigned lanes, so that -32768 has a size too.
__m128i absoluteWords(__m128i words) { return _mm_max_epi16(words, _mm_sub_epi16(_mm_setzero_si128(), words)); }

}  // namespace

void IN_BUILD(CannyMagnitudeRow_16s)(const int16_t* dx, const int16_t* dy, int32_t* magnitudes, const int32_t* low,
                                     int32_t last) {
  const __m128i zero = _mm_setzero_si128(), threshold = load16(low);
  const auto aboveLow = [=](__m128i sums) { return sums & _mm_cmpgt_epi32(sums, threshold); };
  for (ptrdiff_t x = 0; x <= last; x += 8) {
    const __m128i sums = _mm_adds_epu16(absoluteWords(load16(dx + x)), absoluteWords(load16(dy + x)));
    store16(magnitudes + x, aboveLow(_mm_unpacklo_epi16(sums, zero)));
    store16(magnitudes + x + 4, aboveLow(_mm_unpackhi_epi16(sums, zero)));
  }
}

void IN_BUILD(CannyMagnitudeRow_32f)(const float* dx, const float* dy, float* magnitudes, const float* low,
                                     int32_t width) {
  const float threshold = *low;
  for (int32_t x = 0; x < width; ++x) {
    const float sum = __builtin_fabsf(dx[x]) + __builtin_fabsf(dy[x]);
    magnitudes[x] = sum < threshold ? 0 : sum;
  }
}

// One suppression kernel. A last argument declares its parameter `wrapped`, under the name of the row that it brings.
#define DEFINE_LAYOUT(name, Derivative, Magnitude, Coordinate, above, below, ...)                 \
  void IN_BUILD(name)(const Derivative* dx, const Derivative* dy, const Magnitude* magnitudes,    \
                      __VA_ARGS__ __VA_OPT__(, ) uint8_t* map, Coordinate* stack, int32_t* count, \
                      const Magnitude* high, uint8_t* dst, int32_t extent, int32_t y) {           \
    suppressRow<Derivative, Magnitude, Coordinate>(                                               \
        {dx, dy, above, magnitudes, below, map, stack, count, *high, dst, y}, extent);            \
  }
#define DEFINE_LAYOUTS(name, Derivative, Magnitude, Coordinate)                                     \
  DEFINE_LAYOUT(name##A, Derivative, Magnitude, Coordinate, nullptr, nullptr)                       \
  DEFINE_LAYOUT(name##B, Derivative, Magnitude, Coordinate, above, nullptr, const Magnitude* above) \
  DEFINE_LAYOUT(name##C, Derivative, Magnitude, Coordinate, nullptr, below, const Magnitude* below)
FOR_EACH_CANNY_NON_MAX_ROW(DEFINE_LAYOUTS)

}  // namespace vantrel
