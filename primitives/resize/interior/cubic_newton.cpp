// CubicNewton: the cubic through the four taps q0 to q3, from their forward differences and the fraction f past q1:
//   q0 + c1 d1 + c2 d2 + c3 d3   with   c1 = f + 1,   c2 = c1 f / 2,   c3 = c2 (f - 1) / 3.
// Values in whole groups of four and those left over take their operations in different orders.
#include "primitives/resize/interior/separable.h"

namespace vantrel {
namespace {

// Groups multiply by this, one step below the float nearest to a third; single values divide by 3.
constexpr float kThird = 0.33333331f;

template <class Real>
struct Coefficients {
  Real c1, c2, c3;
};

template <class Real>
Coefficients<Real> singleCoefficients(Real f) {
  const Real c1 = f + 1, c2 = f / 2 * c1;
  return {c1, c2, (f - 1) * c2 / 3};
}

// One-channel floats apply the third to the other factor of c3.
Coefficients<float> groupCoefficients(float f, bool thirdOfC2 = false) {
  const float c1 = f + 1, c2 = f / 2 * c1;
  return {c1, c2, thirdOfC2 ? (f - 1) * (c2 * kThird) : (f - 1) * kThird * c2};
}

// The orders. RowSingleInFloat is RowSingle with one difference rounded to a float, which only Plain can tell.
enum class Form { RowGroup, RowSingle, RowSingleInFloat, CombineGroup, CombineSingle, CombineAC4 };

template <Form Order, class Real>
auto evaluate(Coefficients<Real> c, auto tap) {
  const auto q0 = tap(0), q1 = tap(1), q2 = tap(2), q3 = tap(3);
  const auto d1 = q1 - q0, d2 = Order == Form::CombineAC4 ? (q2 - d1) - q1 : (q2 - q1) - d1;
  const auto inPairs = [&](auto d3) { return (q0 + c.c1 * d1) + (c.c2 * d2 + c.c3 * d3); };
  const auto inOrder = [&](auto d3) { return ((q0 + c.c1 * d1) + c.c2 * d2) + c.c3 * d3; };

  if constexpr (Order == Form::RowGroup) {
    return inPairs(((q3 - q2) - q2) + (q1 - d2));
  } else if constexpr (Order == Form::RowSingle) {
    return inOrder((q3 - ((q2 - q1) + q2)) - d2);
  } else if constexpr (Order == Form::RowSingleInFloat) {
    return inOrder((q3 - (float(q2 - q1) + q2)) - d2);
  } else if constexpr (Order == Form::CombineGroup) {
    return inPairs((q3 - d2) + ((q1 - q2) - q2));
  } else if constexpr (Order == Form::CombineSingle) {
    return inOrder((((q3 - q2) - q2) + q1) - d2);
  } else {
    return ((c.c1 * d1 + c.c2 * d2) + q0) + c.c3 * ((((q3 - d2) - q2) - q2) + q1);
  }
}

// The passes for whole groups: four columns, four values of a row, or the channels of one pixel.
template <class T>
struct CubicNewtonCore : PassFormat<T, 4, 1> {
  template <int Channels>
  static void filterRow(const T* srcRow, const ResizeInterior& interior, float* workRow) {
    constexpr bool kThirdOfC2 = std::is_same_v<T, float> && Channels == 1;
    const float* fractions = static_cast<const float*>(interior.xWeights);
    filterColumns<CubicNewtonCore, Channels, float>(srcRow, interior, workRow, [=](ptrdiff_t column, auto tap) {
      return evaluate<Form::RowGroup>(groupCoefficients(fractions[column], kThirdOfC2), tap);
    });
  }

  template <bool KeepsFourth>
  static void combineRows(T* dstRow, ptrdiff_t count, const float* fraction, const float* const* rows) {
    const auto c = groupCoefficients(*fraction);
    combineValues<CubicNewtonCore, KeepsFourth, float>(
        dstRow, 0, count, rows, [=](auto tap) { return roundInFloat<T>(evaluate<Form::CombineGroup>(c, tap)); });
  }
};

// Hands the whole groups to the core, and takes what is left one by one. The Plain build forms no groups.
template <class T>
struct CubicNewton : PassFormat<T, 4, 1> {
  using Sum = Summed<T>;
  static constexpr bool kFloats = std::is_same_v<T, float>;

  template <int Channels>
  static void filterRow(const T* srcRow, const ResizeInterior& interior, float* workRow) {
    ResizeInterior groups = interior;
    groups.width = kPlain ? 0 : Channels == 1 ? inWholeGroups<4>(interior.width) : interior.width;
    CubicNewtonCore<T>::template filterRow<Channels>(srcRow, groups, workRow);

    constexpr Form kForm = Channels == 1 ? Form::RowSingleInFloat : Form::RowSingle;
    const float* fractions = static_cast<const float*>(interior.xWeights);
    const auto single = [=](ptrdiff_t column, auto tap) {
      return evaluate<kForm>(singleCoefficients<Sum>(fractions[column]), tap);
    };
    filterColumns<CubicNewton, Channels, Sum>(srcRow, interior, workRow, single, groups.width);
  }

  template <bool KeepsFourth>
  static void combineRows(T* dstRow, ptrdiff_t count, const float* fraction, const float* const* rows) {
    constexpr bool kFormsGroups = !kPlain && !(kFloats && KeepsFourth);
    const ptrdiff_t grouped = kFormsGroups ? inWholeGroups<4>(count) : 0;
    CubicNewtonCore<T>::template combineRows<KeepsFourth>(dstRow, grouped, fraction, rows);

    // Even the Plain build keeps its coefficients as floats, except for whole rows of floats.
    auto c = singleCoefficients<Sum>(*fraction);
    if constexpr (KeepsFourth || !kFloats) c = {float(c.c1), float(c.c2), float(c.c3)};
    constexpr Form kForm = KeepsFourth && !kFormsGroups ? Form::CombineAC4 : Form::CombineSingle;
    combineValues<CubicNewton, KeepsFourth, Sum>(dstRow, grouped, count, rows,
                                                 [=](auto tap) { return roundInDouble<T>(evaluate<kForm>(c, tap)); });
  }
};

}  // namespace

DEFINE_FAMILY(CubicNewton, CombineRows, 8u)
DEFINE_FAMILY(CubicNewton, CombineRows, 16u)
DEFINE_FAMILY(CubicNewton, CombineRows, 32f)

// The cores on their own, for widths and counts that are multiples of four.
#if !BUILD_IS(Plain)
DEFINE_ROW_PASS(ResizeCubicNewtonRowCore_8u_C1, CubicNewtonCore<uint8_t>, 1)
DEFINE_ROW_PASS(ResizeCubicNewtonRowCore_16u_C1, CubicNewtonCore<uint16_t>, 1)
DEFINE_ROW_PASS(ResizeCubicNewtonRowCore_32f_C1, CubicNewtonCore<float>, 1)
DEFINE_COMBINE_PASS(ResizeCubicNewtonCombineRowsCore_8u, CubicNewtonCore<uint8_t>, false)
DEFINE_COMBINE_PASS(ResizeCubicNewtonCombineRowsCore_16u, CubicNewtonCore<uint16_t>, false)
DEFINE_COMBINE_PASS(ResizeCubicNewtonCombineRowsCore_32f, CubicNewtonCore<float>, false)
DEFINE_COMBINE_PASS(ResizeCubicNewtonCombineRowsCore_8u_AC4, CubicNewtonCore<uint8_t>, true)
DEFINE_COMBINE_PASS(ResizeCubicNewtonCombineRowsCore_16u_AC4, CubicNewtonCore<uint16_t>, true)
#endif

}  // namespace vantrel
