// The Wiener filter's row kernels. In every format a pixel is one vector of four lanes, of which some may be idle.
#include <cfloat>

#include "primitives/core/simd.h"
#include "primitives/filters/wiener/wiener.h"

namespace vantrel {
namespace {

using Floats = __m128;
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

// What differs between the element types: the type that their sums have, and the ways in and out of it.
template <class Element>
struct Arithmetic;

template <>
struct Arithmetic<uint8_t> {
  using Sums = Words;
  static Sums widen(__m128i bytes) { return Sums(_mm_unpacklo_epi16(widenLow(bytes), _mm_setzero_si128())); }
  // Right only for what fits 16 signed bits, with b not negative.
  static Sums multiply(Sums a, Sums b) { return Sums(_mm_madd_epi16(__m128i(a), __m128i(b))); }
  static __m128i narrow(Floats values) {
    const __m128i integers = _mm_cvtps_epi32(values), shorts = _mm_packs_epi32(integers, integers);
    return _mm_packus_epi16(shorts, shorts);
  }
};

template <>
struct Arithmetic<int16_t> {
  using Sums = Floats;
  static Sums widen(__m128i shorts) { return _mm_cvtepi32_ps(_mm_srai_epi32(_mm_unpacklo_epi16(shorts, shorts), 16)); }
  static Sums multiply(Sums a, Sums b) { return a * b; }
  static __m128i narrow(Floats values) {
    const __m128i integers = _mm_cvtps_epi32(values);
    return _mm_packs_epi32(integers, integers);
  }
};

template <>
struct Arithmetic<float> {
  using Sums = Floats;
  static Sums widen(__m128i floats) { return Sums(floats); }
  static Sums multiply(Sums a, Sums b) { return a * b; }
  static __m128i narrow(Floats values) { return __m128i(values); }
};

// Only sums of squares reach 2^31 and need the slower conversion of unsigned numbers.
Floats smallToFloats(Words values) { return _mm_cvtepi32_ps(__m128i(values)); }
Floats largeToFloats(Words values) { return __builtin_convertvector(values, Floats); }
Floats smallToFloats(Floats values) { return values; }
Floats largeToFloats(Floats values) { return values; }

template <class Element, class Layout>
class RowKernels {
 public:
  static void localMeanVar(const void* origin, int32_t srcStep, int32_t maskW, int32_t maskH, float* sums,
                           float* squares, ptrdiff_t otherPair, int32_t width, int32_t height, int32_t y, float perArea,
                           Floats floor) {
    const RowPair current = {sums, squares}, next = {rowAt(sums, otherPair, 1), rowAt(squares, otherPair, 1)};
    const auto convert = [=](ptrdiff_t x, Moments window) {
      const Floats sum = smallToFloats(window.sum);
      storeWork(sums, x, sum * perArea);
      storeWork(squares, x, _mm_max_ps(largeToFloats(window.squares) - sum * sum * perArea, floor));
    };

    if (y == 0) sumFirstRow(origin, srcStep, maskW, maskH, current, width);
    if (y == height - 1) {
      for (ptrdiff_t x = 0; x < width; ++x) convert(x, current.at(x));
      return;
    }
    // One row down, the windows lose their top row and gain the row below them.
    const void *leaving = origin, *entering = rowAt(origin, srcStep, maskH);
    const auto columnChange = [=](ptrdiff_t x) { return exchange(pixelAt(entering, x), pixelAt(leaving, x)); };
    slide(maskW, width, columnChange, [=](ptrdiff_t x, Moments change) {
      const Moments window = current.at(x);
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
      const __m128i result = Math::narrow(mean + gain * (smallToFloats(pixelAt(src, x)) - mean));
      storeFirst<Layout::kChannels * sizeof(Element)>(rowAt(dst, kPixelBytes, x), result);
    }
  }

  static Floats floorLanes(float floor) { return Floats{floor}; }
  static Floats floorLanes(const float* floor) { return loadWork<Floats>(floor, 0); }

 private:
  using Math = Arithmetic<Element>;
  using Sums = typename Math::Sums;
  static constexpr int kLanes = Layout::kStride;
  static constexpr ptrdiff_t kPixelBytes = kLanes * sizeof(Element);

  static Sums pixelAt(const void* row, ptrdiff_t x) {
    return Math::widen(loadFirst<kPixelBytes>(rowAt(row, kPixelBytes, x)));
  }

  template <class Vector>
  static Vector loadWork(const float* row, ptrdiff_t x) {
    return Vector(loadFirst<kLanes * sizeof(float)>(row + kLanes * x));
  }

  template <class Vector>
  static void storeWork(float* row, ptrdiff_t x, Vector values) {
    storeFirst<kLanes * sizeof(float)>(row + kLanes * x, __m128i(values));
  }

  // The sum of some values and that of their squares.
  struct Moments {
    Moments operator+(Moments other) const { return {sum + other.sum, squares + other.squares}; }
    Moments operator-(Moments other) const { return {sum - other.sum, squares - other.squares}; }

    Sums sum, squares;
  };

  // How they change when one value replaces another: a^2 - b^2 = (a - b) (a + b).
  static Moments exchange(Sums entering, Sums leaving) {
    return {entering - leaving, Math::multiply(entering - leaving, entering + leaving)};
  }

  struct RowPair {
    Moments at(ptrdiff_t x) const { return {loadWork<Sums>(sums, x), loadWork<Sums>(squares, x)}; }
    void set(ptrdiff_t x, Moments moments) const {
      storeWork(sums, x, moments.sum);
      storeWork(squares, x, moments.squares);
    }

    float *sums, *squares;
  };

  // Calls use(x, column(x) + ... + column(x + maskW - 1)) along a row, at a cost that doesn't grow with maskW.
  template <class Column, class Use>
  static void slide(int32_t maskW, int32_t width, Column column, Use use) {
    Moments window = {};
    for (ptrdiff_t x = 0; x < maskW; ++x) window = window + column(x);
    use(0, window);
    for (ptrdiff_t x = 1; x < width; ++x) {
      window = window + (column(x - 1 + maskW) - column(x - 1));
      use(x, window);
    }
  }

  static void sumFirstRow(const void* origin, int32_t srcStep, int32_t maskW, int32_t maskH, RowPair row,
                          int32_t width) {
    const auto wholeColumn = [=](ptrdiff_t x) {
      Moments column = {};
      for (int32_t y = 0; y < maskH; ++y) column = column + exchange(pixelAt(rowAt(origin, srcStep, y), x), Sums{});
      return column;
    };
    slide(maskW, width, wholeColumn, [=](ptrdiff_t x, Moments window) { row.set(x, window); });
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
