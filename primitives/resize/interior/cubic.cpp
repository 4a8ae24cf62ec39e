// The cubic modes: four taps with given weights. Unlike all other families they round halves to even.
#include "primitives/resize/interior/separable.h"

namespace vantrel {
namespace {

template <class T>
struct Cubic : PassFormat<T, 4, 4> {
  using Real = Stored<T>;
  static constexpr bool kDoubles = std::is_same_v<T, double>;

  template <int Channels>
  static auto rowSum(auto p, ptrdiff_t column, ptrdiff_t width) {
    if constexpr (kPlain || (kDoubles && Channels > 1)) {
      return sumInOrder<4>(p);
    } else if constexpr (Channels == 1) {
      // Whole groups of columns differ from the rest. SSE2 forms no groups of doubles.
      const ptrdiff_t grouped = !kDoubles ? width & -4 : kRules == Rules::Sse2 ? 0 : width & -2;
      return column < grouped ? sumInPairs<4>(p) : sumEvenAndOdd<4>(p);
    } else if constexpr (kRules == Rules::Avx && std::is_same_v<T, float> && Channels == 4) {
      return sumEvenAndOdd<4>(p);  // AVX has its own order for this one format
    } else {
      return (p(0) + p(3)) + (p(1) + p(2));
    }
  }

  template <int Channels>
  static void filterRow(const T* srcRow, const ResizeInterior& interior, Real* workRow) {
    const Real* weights = static_cast<const Real*>(interior.xWeights);
    const ptrdiff_t width = interior.width;
    filterColumns<Cubic, Channels, Summed<T>>(srcRow, interior, workRow, [=](ptrdiff_t column, auto tap) {
      return rowSum<Channels>(productsOf(tap, weights + 4 * column), column, width);
    });
  }

  template <bool KeepsFourth>
  static void combineRows(T* dstRow, ptrdiff_t count, const Real* rowWeights, const Real* const* rows) {
    combineValues<Cubic, KeepsFourth, Summed<T>>(dstRow, 0, count, rows, [=](auto tap) {
      const auto p = productsOf(tap, rowWeights);
      if constexpr (kPlain) return roundSum<T>(sumInOrder<4>(p));
      return nearestEven<T>(kDoubles && KeepsFourth ? sumInOrder<4>(p) : sumInPairs<4>(p));
    });
  }
};

}  // namespace

FOR_EACH_TYPE(DEFINE_FAMILY, Cubic, CombineRows)

}  // namespace vantrel
