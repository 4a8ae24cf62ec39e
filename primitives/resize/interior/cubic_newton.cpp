// CubicNewton: the cubic through the four taps q0 to q3, from their forward differences and the fraction f past q1:
//   q0 + c1 d1 + c2 d2 + c3 d3   with   c1 = f + 1,   c2 = c1 f / 2,   c3 = c2 (f - 1) / 3.
// Values in whole groups of four and those left over take their operations in different orders.
#include "primitives/resize/interior/separable.h"

namespace vantrel {
namespace {

// Groups multiply by this, one step below the float nearest to a third; single values divide by 3.
constexpr float kThird = 0.33333331f;

// The Plain build forms no groups.
constexpr ptrdiff_t inGroups(ptrdiff_t count) { return kPlain ? 0 : count & -4; }

template <class Real>
struct Coefficients {
  Real c1, c2, c3;
};

template <class Real>
Coefficients<Real> singleCoefficients(Real f) {
  const Real c1 = f + 1, c2 = f / 2 * c1;
  return {c1, c2, (f - 1) * c2 / 3};
}

template <class Real>
Coefficients<Real> groupCoefficients(Real f, bool thirdOfC2 = false) {
  const Real c1 = f + 1, c2 = f / 2 * c1;
  return {c1, c2, thirdOfC2 ? (f - 1) * (c2 * kThird) : (f - 1) * kThird * c2};
}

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

template <class T>
struct CubicNewton : PassFormat<T, 4, 1> {
  using Sum = Summed<T>;
  static constexpr bool kFloats = std::is_same_v<T, float>;

  template <int Channels>
  static void filterRow(const T* srcRow, const ResizeInterior& interior, float* workRow) {
    const float* fractions = static_cast<const float*>(interior.xWeights);
    const ptrdiff_t grouped = inGroups(interior.width);
    filterColumns<CubicNewton, Channels, Sum>(srcRow, interior, workRow, [=](ptrdiff_t column, auto tap) {
      const Sum f = fractions[column];
      if constexpr (Channels == 1) {
        return column < grouped ? evaluate<Form::RowGroup>(groupCoefficients(f, kFloats), tap)
                                : evaluate<Form::RowSingleInFloat>(singleCoefficients(f), tap);
      } else if constexpr (kPlain) {
        return evaluate<Form::RowSingle>(singleCoefficients(f), tap);
      } else {
        return evaluate<Form::RowGroup>(groupCoefficients(f), tap);  // the channels of a pixel are a group
      }
    });
  }

  template <bool KeepsFourth>
  static void combineRows(T* dstRow, ptrdiff_t count, const float* fraction, const float* const* rows) {
    constexpr Form kSingleForm = KeepsFourth && (kFloats || kPlain) ? Form::CombineAC4 : Form::CombineSingle;
    const ptrdiff_t grouped = kSingleForm == Form::CombineAC4 ? 0 : inGroups(count);
    const auto group = groupCoefficients(*fraction);
    combineValues<CubicNewton, KeepsFourth, float>(
        dstRow, 0, grouped, rows, [=](auto tap) { return roundInFloat<T>(evaluate<Form::CombineGroup>(group, tap)); });

    // Even the Plain build keeps its coefficients as floats, except for whole rows of floats.
    auto single = singleCoefficients<Sum>(*fraction);
    if constexpr (KeepsFourth || !kFloats) single = {float(single.c1), float(single.c2), float(single.c3)};
    combineValues<CubicNewton, KeepsFourth, Sum>(
        dstRow, grouped, count, rows, [=](auto tap) { return roundInDouble<T>(evaluate<kSingleForm>(single, tap)); });
  }
};

}  // namespace

DEFINE_FAMILY(CubicNewton, CombineRows, 8u)
DEFINE_FAMILY(CubicNewton, CombineRows, 16u)
DEFINE_FAMILY(CubicNewton, CombineRows, 32f)

}  // namespace vantrel
