// The Wiener filter's row kernels. In every format a pixel is one vector of four lanes, of which some may be idle.
#include <cfloat>
#include <type_traits>

#include "primitives/core/simd.h"
#include "primitives/filters/wiener/wiener.h"

namespace vantrel {
namespace {

using Floats [[gnu::vector_size(16)]] = float;
using Words [[gnu::vector_size(16)]] = uint32_t;

// The first bytes of a vector, at any address. The sizes that the effect meets never pass through the stack.
template <int Bytes>
__m128i loadFirst(const void* from) {
  if constexpr (Bytes == 4) return load4(from);
  __m128i vector = {};
  memcpy(&vector, from, Bytes);
  return vector;
}

template <int Bytes>
void storeFirst(void* to, __m128i vector) {
  if constexpr (Bytes == 3) {
    const uint32_t word = _mm_cvtsi128_si32(vector);
    store(to, uint16_t(word));
    store(static_cast<uint8_t*>(to) + 2, uint8_t(word >> 16));
  } else {
    memcpy(to, &vector, Bytes);
  }
}

// The sum of some values, and that of their squares.
template <class Sums>
struct Moments {
  Moments operator+(Moments other) const { return {sum + other.sum, squares + other.squares}; }

  Sums sum, squares;
};

// Pixels as they lie in memory. One that is left out is 0.
struct TwoPixels {
  __m128i first, second = {};
};

// What differs between the element types: the ways to floats and back, the type of their sums, and how these change
// when some values replace others.
template <class Element>
struct Arithmetic {
  using Sums = Floats;

  static Floats toFloats(__m128i pixel) {
    if constexpr (std::is_same_v<Element, float>) return Floats(pixel);
    return _mm_cvtepi32_ps(_mm_srai_epi32(_mm_unpacklo_epi16(pixel, pixel), 16));
  }

  static __m128i toPixel(Floats values) {
    if constexpr (std::is_same_v<Element, float>) return __m128i(values);
    const __m128i integers = _mm_cvtps_epi32(values);
    return _mm_packs_epi32(integers, integers);
  }

  static Moments<Sums> exchange(TwoPixels entering, TwoPixels leaving) {
    const auto change = [](Floats a, Floats b) { return Moments<Sums>{a - b, a * a - b * b}; };
    return change(toFloats(entering.first), toFloats(leaving.first)) +
           change(toFloats(entering.second), toFloats(leaving.second));
  }

  static Moments<Floats> inFloats(Moments<Sums> moments) { return moments; }
};

// Bytes have exact sums.
template <>
struct Arithmetic<uint8_t> {
  using Sums = Words;

  static Floats toFloats(__m128i pixel) { return _mm_cvtepi32_ps(_mm_unpacklo_epi16(widenLow(pixel), __m128i{})); }

  static __m128i toPixel(Floats values) {
    const __m128i shorts = Arithmetic<int16_t>::toPixel(values);
    return _mm_packus_epi16(shorts, shorts);
  }

  // Each lane takes its channel of both pixels, in 16 bits each, and a multiply-add joins the two. The squares change
  // by a^2 - b^2 = (a - b) (a + b).
  static Moments<Sums> exchange(TwoPixels entering, TwoPixels leaving) {
    const __m128i a = widenLow(_mm_unpacklo_epi8(entering.first, entering.second));
    const __m128i b = widenLow(_mm_unpacklo_epi8(leaving.first, leaving.second));
    const __m128i difference = _mm_sub_epi16(a, b);
    return {Sums(_mm_madd_epi16(difference, _mm_set1_epi16(1))), Sums(_mm_madd_epi16(difference, _mm_add_epi16(a, b)))};
  }

  // Only the squares reach 2^31 and need the slower conversion of unsigned numbers.
  static Moments<Floats> inFloats(Moments<Sums> moments) {
    return {_mm_cvtepi32_ps(__m128i(moments.sum)), __builtin_convertvector(moments.squares, Floats)};
  }
};

template <class Element, class Layout>
class RowKernels {
  using Math = Arithmetic<Element>;
  using Sums = typename Math::Sums;
  using Totals = Moments<Sums>;

 public:
  static void localMeanVar(const void* origin, int32_t srcStep, int32_t maskW, int32_t maskH, float* sums,
                           float* squares, ptrdiff_t otherPair, int32_t width, int32_t height, int32_t y, float perArea,
                           Floats floor) {
    const RowPair current = {sums, squares}, next = {rowAt(sums, otherPair, 1), rowAt(squares, otherPair, 1)};
    const auto convert = [=](ptrdiff_t x, Totals window) {
      const auto [sum, sumOfSquares] = Math::inFloats(window);
      storeWork(sums, x, sum * perArea);
      storeWork(squares, x, _mm_max_ps(sumOfSquares - sum * sum * perArea, floor));
    };

    if (y == 0) sumFirstRow(origin, srcStep, maskW, maskH, current, width);
    if (y == height - 1) {
      for (ptrdiff_t x = 0; x < width; ++x) convert(x, current.at(x));
      return;
    }
    // One row down, the windows lose their top row and gain the row below them.
    const void *lost = origin, *gained = rowAt(origin, srcStep, maskH);
    const auto swapColumns = [=](ptrdiff_t in, auto out) {
      return Math::exchange({pixelAt(gained, in), pixelAt(lost, out)}, {pixelAt(gained, out), pixelAt(lost, in)});
    };
    slide(maskW, width, swapColumns, [=](ptrdiff_t x, Totals change) {
      const Totals window = current.at(x);
      next.set(x, window + change);
      convert(x, window);
    });
  }

  static void outputRow(const void* src, const float* means, const float* variances, void* dst, Floats floor,
                        int32_t width) {
    for (ptrdiff_t x = 0; x < width; ++x) {
      const Floats mean = loadWork<Floats>(means, x), variance = loadWork<Floats>(variances, x);
      // A flat window under a floor of 0 gets the gain 0, not 0 / 0.
      const Floats gain = (variance - floor) / _mm_max_ps(variance, _mm_set1_ps(FLT_MIN));
      const __m128i result = Math::toPixel(mean + gain * (Math::toFloats(pixelAt(src, x)) - mean));
      storeFirst<Layout::kChannels * sizeof(Element)>(rowAt(dst, kPixelBytes, x), result);
    }
  }

  static Floats floorLanes(float floor) { return Floats{floor}; }
  static Floats floorLanes(const float* floor) { return loadWork<Floats>(floor, 0); }

 private:
  static constexpr int kLanes = Layout::kStride;
  static constexpr ptrdiff_t kPixelBytes = kLanes * sizeof(Element);

  static __m128i pixelAt(const void* row, ptrdiff_t x) { return loadFirst<kPixelBytes>(rowAt(row, kPixelBytes, x)); }

  // What a column replaces while the first window fills.
  struct NoColumn {};
  static __m128i pixelAt(const void* /*row*/, NoColumn) { return __m128i{}; }

  template <class Vector>
  static Vector loadWork(const float* row, ptrdiff_t x) {
    return Vector(loadFirst<kLanes * sizeof(float)>(row + kLanes * x));
  }

  template <class Vector>
  static void storeWork(float* row, ptrdiff_t x, Vector values) {
    storeFirst<kLanes * sizeof(float)>(row + kLanes * x, __m128i(values));
  }

  struct RowPair {
    Totals at(ptrdiff_t x) const { return {loadWork<Sums>(sums, x), loadWork<Sums>(squares, x)}; }
    void set(ptrdiff_t x, Totals totals) const {
      storeWork(sums, x, totals.sum);
      storeWork(squares, x, totals.squares);
    }

    float *sums, *squares;
  };

  // Calls use(x, totals of columns x to x + maskW - 1) along a row, at a cost that doesn't grow with maskW.
  // swapColumns(in, out) says how totals change when one column replaces another.
  template <class SwapColumns, class Use>
  static void slide(int32_t maskW, int32_t width, SwapColumns swapColumns, Use use) {
    Totals totals = {};
    for (ptrdiff_t x = 0; x < maskW; ++x) totals = totals + swapColumns(x, NoColumn{});
    use(0, totals);
    for (ptrdiff_t x = 1; x < width; ++x) {
      totals = totals + swapColumns(x - 1 + maskW, x - 1);
      use(x, totals);
    }
  }

  static void sumFirstRow(const void* origin, int32_t srcStep, int32_t maskW, int32_t maskH, RowPair pair,
                          int32_t width) {
    const auto swapColumns = [=](ptrdiff_t in, auto out) {
      Totals change = {};
      for (int32_t y = 0; y < maskH; ++y) {
        const void* row = rowAt(origin, srcStep, y);
        change = change + Math::exchange({pixelAt(row, in)}, {pixelAt(row, out)});
      }
      return change;
    };
    slide(maskW, width, swapColumns, [=](ptrdiff_t x, Totals window) { pair.set(x, window); });
  }
};

}  // namespace

#define DEFINE_KERNELS(type, layout)                                                                              \
  void IN_BUILD(WienerLocalMeanVar_##type##_##layout)(                                                            \
      const void* origin, int32_t srcStep, int32_t maskW, int32_t maskH, float* sums, float* squares,             \
      ptrdiff_t otherPair, int32_t width, int32_t height, int32_t y, float perArea, WienerFloor_##layout floor) { \
    using Kernels = RowKernels<Element_##type, layout>;                                                           \
    Kernels::localMeanVar(origin, srcStep, maskW, maskH, sums, squares, otherPair, width, height, y, perArea,     \
                          Kernels::floorLanes(floor));                                                            \
  }                                                                                                               \
  void IN_BUILD(WienerOutputRow_##type##_##layout)(const void* src, const float* means, const float* variances,   \
                                                   void* dst, WienerFloor_##layout floor, int32_t width) {        \
    using Kernels = RowKernels<Element_##type, layout>;                                                           \
    Kernels::outputRow(src, means, variances, dst, Kernels::floorLanes(floor), width);                            \
  }
FOR_EACH_WIENER_FORMAT(DEFINE_KERNELS)

}  // namespace vantrel
