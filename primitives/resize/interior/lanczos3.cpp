// Lanczos-3: six taps with given weights. Lanczos3Alt is the same filter for a rectangle that may reach the edges of
// the source: a tap beyond an edge takes the pixel on it.
#include "primitives/resize/interior/separable.h"

namespace vantrel {
namespace {

// AVX has orders of its own for images of floats and of doubles.
template <class T>
constexpr bool kAvxOrder = (kRules == Rules::Avx && std::is_floating_point_v<T>);

template <class T>
struct Lanczos3 : PassFormat<T, 6, 6> {
  using Real = Stored<T>;
  static constexpr bool kDoubles = std::is_same_v<T, double>;

  template <int Channels>
  static auto pixelSum(auto p) {
    if constexpr (kPlain || (kDoubles && !kAvxOrder<T>)) return sumInOrder<6>(p);
    if constexpr (kAvxOrder<T> && !kDoubles && Channels == 4) return sumEvenAndOdd<6>(p);
    return sumInPairs<6>(p);
  }

  // One channel: the order depends on the column's place in its group, and on whether it is left over.
  static auto columnSum(auto p, ptrdiff_t column, ptrdiff_t width, const Real* weights) {
    if constexpr (kPlain) {
      return sumInOrder<6>(p);
    } else if constexpr (kDoubles) {
      const bool paired = kAvxOrder<T> && column < (width & -2);
      return paired ? ((p(0) + p(4)) + (p(1) + p(5))) + (p(2) + p(3)) : sumEvenAndOdd<6>(p);
    } else if constexpr (kAvxOrder<T>) {
      if (column >= (width & -4)) return sumEvenAndOdd<6>(p);
      return column % 2 == 0 ? sumInPairs<6>(p) : (p(0) + p(1)) + ((p(2) + p(3)) + (p(4) + p(5)));
    } else {
      // Of a pair, one column has its weights at a multiple of 16 bytes. Which one depends on the left band's width.
      const bool outerFirst = uintptr_t(weights) % 16 == 0 || column >= (width & -2);
      return outerFirst ? ((p(0) + p(4)) + p(2)) + ((p(1) + p(5)) + p(3)) : sumEvenAndOdd<6>(p);
    }
  }

  template <int Channels>
  [[gnu::noinline]] static void filterRow(const T* srcRow, const ResizeInterior& interior, Real* workRow) {
    const Real* xWeights = static_cast<const Real*>(interior.xWeights);
    const ptrdiff_t width = interior.width;
    filterColumns<Lanczos3, Channels, Summed<T>>(srcRow, interior, workRow, [=](ptrdiff_t column, auto tap) {
      const Real* weights = xWeights + 6 * column;
      if constexpr (Channels == 1) return columnSum(productsOf(tap, weights), column, width, weights);
      return pixelSum<Channels>(productsOf(tap, weights));
    });
  }

  template <bool KeepsFourth>
  static void combineRows(T* dstRow, ptrdiff_t count, const Real* rowWeights, const Real* const* rows) {
    constexpr bool kInPairs = !kPlain && !KeepsFourth && (kDoubles || kAvxOrder<T>);
    constexpr bool kFromZero = !kPlain && !kAvxOrder<T> && std::is_same_v<T, float>;  // so that no sum is -0
    combineValues<Lanczos3, KeepsFourth, Summed<T>>(dstRow, 0, count, rows, [=](auto tap) {
      const auto p = productsOf(tap, rowWeights);
      const auto sum = kInPairs ? sumInPairs<6>(p) : sumInOrder<6>(p);
      return roundSum<T>(kFromZero ? 0 + sum : sum);
    });
  }
};

// Lanczos3Alt

// How many of the two taps before a pixel exist, given leftCols or topRows.
constexpr int32_t tapsAvailable(int32_t before) { return before == 0 || before == 1 ? before : 2; }

// The terms of a column at an edge: one for all taps that fall on the edge pixel, and two to four for the others.
template <class Sum>
struct EdgeTerms {
  Sum edge, others[6];
  int count;
  bool atRight;
};

// AVX adds four terms in pairs, and three too in one-channel floats. Otherwise they go in tap order, except that at the
// right edge of a row with nothing left of column 0 the last one comes first.
template <bool AvxFloatColumns, class Sum>
Sum sumEdgeTerms(const EdgeTerms<Sum>& terms, bool nothingLeft) {
  const Sum* t = terms.others;
  if (kRules == Rules::Avx && terms.count == 4) return terms.edge + ((t[0] + t[1]) + (t[2] + t[3]));
  if (AvxFloatColumns && terms.count == 3) {
    return terms.atRight ? (t[0] + t[1]) + (t[2] + terms.edge) : (terms.edge + t[0]) + (t[1] + t[2]);
  }
  const int start = terms.atRight && nothingLeft ? terms.count - 1 : 0;
  Sum sum = t[start];
  for (int i = 1; i < terms.count; ++i) sum += t[(start + i) % terms.count];
  return terms.edge + sum;
}

template <class T>
struct Lanczos3Alt : PassFormat<T, 6, 6> {
  using Sum = Summed<T>;
  template <int Channels>
  static constexpr bool kAvxFloatColumns = (kAvxOrder<T> && Channels == 1);  // again with orders of their own

  static ptrdiff_t tapRow(const ResizeInterior& interior, ptrdiff_t y, int tap) {
    const ptrdiff_t step = interior.srcStep, top = interior.yIndex[0] - tapsAvailable(interior.topRows) * step;
    const ptrdiff_t bottom = (interior.srcHeight - 1) * step;
    return clamp(Lanczos3<T>::tapRow(interior, y, tap), minOf(top, bottom), maxOf(top, bottom));
  }

  // One channel of the column around source pixel x. The weights of the taps on the edge pixel are added first.
  static EdgeTerms<Sum> edgeTerms(const T* channel, ptrdiff_t pitch, ptrdiff_t x, const float* weights,
                                  const ResizeInterior& interior) {
    const ptrdiff_t first = -tapsAvailable(interior.leftCols), last = interior.srcWidth - 1;
    EdgeTerms<Sum> terms = {.edge = 0, .others = {}, .count = 0, .atRight = x - 2 >= first};
    const ptrdiff_t edge = terms.atRight ? last : first;
    for (int k = 0; k < 6; ++k) {
      const ptrdiff_t pixel = clamp(x - 2 + k, first, last);
      if (pixel == edge) {
        terms.edge += weights[k];
      } else {
        terms.others[terms.count++] = Sum(channel[pixel * pitch]) * weights[k];
      }
    }
    terms.edge *= channel[edge * pitch];
    return terms;
  }

  template <int Channels>
  [[gnu::noinline]] static void filterEdge(const T* srcRow, const ResizeInterior& interior, ptrdiff_t begin,
                                           ptrdiff_t end, float* workRow) {
    const ptrdiff_t pitch = pixelPitch<Channels>(interior);
    for (ptrdiff_t i = Channels * begin; i < Channels * end; ++i) {
      const ptrdiff_t column = i / Channels, x = interior.xIndex[column] / pitch;
      if (x >= interior.srcWidth) return;
      const float* weights = static_cast<const float*>(interior.xWeights) + 6 * column;
      const auto terms = edgeTerms(srcRow + i % Channels, pitch, x, weights, interior);
      workRow[i] = sumEdgeTerms<kAvxFloatColumns<Channels>>(terms, interior.leftCols == 0);
    }
  }

  template <int Channels>
  static void filterInside(const T* srcRow, ResizeInterior inside, ptrdiff_t begin, ptrdiff_t end, float* workRow) {
    const float* weights = static_cast<const float*>(inside.xWeights) + 6 * begin;
    inside.xWeights = weights;
    inside.xIndex += begin;
    inside.width = int32_t(end - begin);
    if constexpr (kAvxFloatColumns<Channels>) {
      filterColumns<Lanczos3Alt, 1, Sum>(srcRow, inside, workRow + begin, [=](ptrdiff_t column, auto tap) {
        const auto p = productsOf(tap, weights + 6 * column);
        return (sumInPairs<4>(p) + p(4)) + p(5);
      });
    } else {
      Lanczos3<T>::template filterRow<Channels>(srcRow, inside, workRow + Channels * begin);
    }
  }

  template <int Channels>
  static void filterRow(const T* srcRow, const ResizeInterior& interior, float* workRow) {
    const ptrdiff_t pitch = pixelPitch<Channels>(interior), width = interior.width;
    const ptrdiff_t low = (2 - tapsAvailable(interior.leftCols)) * pitch, high = (interior.srcWidth - 4) * pitch;
    ptrdiff_t begin = 0;
    while (begin < width && interior.xIndex[begin] < low) ++begin;
    ptrdiff_t end = begin;
    while (end < width && interior.xIndex[end] >= low && interior.xIndex[end] <= high) ++end;
    filterEdge<Channels>(srcRow, interior, 0, begin, workRow);
    filterInside<Channels>(srcRow, interior, begin, end, workRow);
    filterEdge<Channels>(srcRow, interior, end, width, workRow);
  }
};

}  // namespace

FOR_EACH_TYPE(DEFINE_FAMILY, Lanczos3, CombineRows)

DEFINE_INTERIORS(Lanczos3Alt, ResizeLanczos3CombineRows, 8u)
DEFINE_INTERIORS(Lanczos3Alt, ResizeLanczos3CombineRows, 16u)
DEFINE_INTERIORS(Lanczos3Alt, ResizeLanczos3CombineRows, 32f)

}  // namespace vantrel
