// What the filtering families of the interior stage share. A row pass filters one source row into a work row; a combine
// pass makes one destination row of the work rows under its taps. For per-build sources.
//
// A family is a class template over the element type. It derives from a PassFormat and has two static functions:
//   filterRow<Channels>(srcRow, interior, workRow)
//   combineRows<KeepsFourth>(dstRow, count, rowWeights, rows)
// `count` is that of the values in a work row, so for AC4 three for each pixel.
// The macros at the end give them their names and build the family's interior functions from them.
#pragma once

#include "primitives/core/simd.h"
#include "primitives/resize/arithmetic.h"
#include "primitives/resize/interior/interior.h"

namespace vantrel {
namespace {

constexpr bool kPlain = BUILD_IS(Plain);

// The precision in which weights and work rows are stored, and the one in which they are summed.
template <class T>
using Stored = std::conditional_t<std::is_same_v<T, double>, double, float>;
template <class T>
using Summed = std::conditional_t<kPlain, double, Stored<T>>;

// Halves go away from zero, by an addition in the sum's own precision.
template <class T, class Sum>
T roundSum(Sum sum) {
  if constexpr (std::is_same_v<Sum, float>) return roundInFloat<T>(sum);
  return roundInDouble<T>(sum);
}

template <class T, int Taps, int RowWeights, class WorkType = Stored<T>, class WeightType = Stored<T>>
struct PassFormat {
  using Element = T;
  using Work = WorkType;
  using Weight = WeightType;
  using RowPass = void(const T* srcRow, const ResizeInterior& interior, Work* workRow);
  using CombinePass = void(T* dstRow, ptrdiff_t count, const Weight* rowWeights, const Work* const* rows);

  static constexpr int kTaps = Taps;
  static constexpr int kFirstTap = 1 - Taps / 2;
  static constexpr int kRowWeights = RowWeights;  // how many each destination row has

  // A family may hide the next two functions with its own.

  // Where the source row under a tap of destination row y starts.
  static ptrdiff_t tapRow(const ResizeInterior& interior, ptrdiff_t y, int tap) {
    return interior.yIndex[y] + ptrdiff_t(kFirstTap + tap) * interior.srcStep;
  }

  // Writes the whole interior without the passes, if there is a shorter way to the same pixels.
  static bool tookShortcut(const ResizeInterior&, int32_t /* stride */, int32_t /* channels */) { return false; }
};

// Row passes

// The four elements of a pixel, one in each lane.
template <class T>
__m128 loadLanes(const T* pixel) {
  if constexpr (std::is_same_v<T, float>) {
    return _mm_loadu_ps(pixel);
  } else if constexpr (std::is_same_v<T, int16_t>) {
    return shortsAsFloats(load8(pixel));
  } else if constexpr (std::is_same_v<T, uint16_t>) {
    return _mm_cvtepi32_ps(_mm_unpacklo_epi16(load8(pixel), _mm_setzero_si128()));
  } else {
    return pixelAsFloats(pixel);
  }
}

// Fills a work row from column `first` on with formula(column, tap), where tap(k) is the source under tap k as a Sum.
// Four float channels are computed at once: tap(k) is then a vector.
template <class Family, int Channels, class Sum, class Formula>
void filterColumns(const typename Family::Element* srcRow, const ResizeInterior& interior,
                   typename Family::Work* __restrict workRow, Formula formula, ptrdiff_t first = 0) {
  const ptrdiff_t pitch = strideOf<Channels>(interior.stride), width = interior.width;
  const int32_t* xIndex = interior.xIndex;
  for (ptrdiff_t column = first; column < width; ++column) {
    const auto* taps = srcRow + (xIndex[column] + Family::kFirstTap * pitch);
    auto* values = workRow + Channels * column;
    if constexpr (Channels == 4 && std::is_same_v<Sum, float>) {
      _mm_storeu_ps(values, formula(column, [=](int k) { return loadLanes(taps + k * pitch); }));
    } else {
      for (int c = 0; c < Channels; ++c) values[c] = formula(column, [=](int k) { return Sum(taps[k * pitch + c]); });
    }
  }
}

// Combine passes

// Stores formula(tap) for the values from `first` to `end`, where tap(k) is that value of work row k as a Sum.
template <class Family, bool KeepsFourth, class Sum, class Formula>
void combineValues(typename Family::Element* dstRow, ptrdiff_t first, ptrdiff_t end,
                   const typename Family::Work* const* workRows, Formula formula) {
  const typename Family::Work* rows[Family::kTaps];  // a copy that no store can change, so that the loop vectorises
  for (int k = 0; k < Family::kTaps; ++k) rows[k] = workRows[k];
#ifndef __clang__
#pragma GCC ivdep
#endif
  for (ptrdiff_t i = first; i < end; ++i) {
    dstRow[KeepsFourth ? i + i / 3 : i] = formula([&](int k) { return Sum(rows[k][i]); });
  }
}

// Weighted sums. Each pass adds its products in an order of its own, which decides the last bit.

template <class Tap, class Weight>
auto productsOf(Tap tap, const Weight* weights) {
  return [=](int k) { return tap(k) * weights[k]; };
}

template <int Taps, class Products>
auto sumInOrder(Products p) {
  const auto four = ((p(0) + p(1)) + p(2)) + p(3);
  return Taps == 4 ? four : (four + p(4)) + p(5);
}

template <int Taps, class Products>
auto sumInPairs(Products p) {
  const auto four = (p(0) + p(1)) + (p(2) + p(3));
  return Taps == 4 ? four : four + (p(4) + p(5));
}

template <int Taps, class Products>
auto sumEvenAndOdd(Products p) {
  const auto even = p(0) + p(2), odd = p(1) + p(3);
  return Taps == 4 ? even + odd : (even + p(4)) + (odd + p(5));
}

// The walk down the destination

// The source rows filtered last, one in each work row. Taps only move on, so the oldest is always the one to give up.
template <class Family>
class RowRing {
 public:
  using Work = typename Family::Work;

  RowRing(const ResizeInterior& interior, typename Family::RowPass* rowPass) : interior(interior), rowPass(rowPass) {
    for (ptrdiff_t& offset : held) offset = PTRDIFF_MIN;
  }

  const Work* filtered(ptrdiff_t offset) {
    for (int slot = 0; slot < Family::kTaps; ++slot) {
      if (held[slot] == offset) return workRow(slot);
    }
    newest = (newest + 1) % Family::kTaps;
    held[newest] = offset;
    rowPass(static_cast<const typename Family::Element*>(interior.pSrc) + offset, interior, workRow(newest));
    return workRow(newest);
  }

 private:
  Work* workRow(int slot) const { return static_cast<Work*>(interior.workRows[slot]); }

  const ResizeInterior& interior;
  typename Family::RowPass* rowPass;
  ptrdiff_t held[Family::kTaps];
  int newest = 0;
};

template <class Family>
[[gnu::noinline]] void runPasses(const ResizeInterior& interior, ptrdiff_t channels, typename Family::RowPass* rowPass,
                                 typename Family::CombinePass* combinePass) {
  auto* dst = static_cast<typename Family::Element*>(interior.pDst);
  const auto* yWeights = static_cast<const typename Family::Weight*>(interior.yWeights);
  RowRing<Family> ring(interior, rowPass);
  for (ptrdiff_t y = 0; y < interior.height; ++y) {
    const typename Family::Work* rows[Family::kTaps];
    for (int k = 0; k < Family::kTaps; ++k) rows[k] = ring.filtered(Family::tapRow(interior, y, k));
    combinePass(dst + y * interior.dstStep, channels * interior.width, yWeights + Family::kRowWeights * y, rows);
  }
}

template <class Family>
void fillInterior(const ResizeInterior& interior, int32_t stride, int32_t channels, typename Family::RowPass* rowPass,
                  typename Family::CombinePass* combinePass) {
  if (!Family::tookShortcut(interior, stride, channels)) runPasses<Family>(interior, channels, rowPass, combinePass);
}

}  // namespace
}  // namespace vantrel

// One pass of a family under its name.
#define DEFINE_ROW_PASS(name, Family, channels)                                                               \
  void IN_BUILD(name)(const Family::Element* srcRow, const ResizeInterior& interior, Family::Work* workRow) { \
    Family::filterRow<channels>(srcRow, interior, workRow);                                                   \
  }

// clang-format off
#define DEFINE_COMBINE_PASS(name, Family, keepsFourth)                                            \
  void IN_BUILD(name)(Family::Element* dstRow, ptrdiff_t count, const Family::Weight* rowWeights, \
                      const Family::Work* const* rows) {                                          \
    Family::combineRows<keepsFourth>(dstRow, count, rowWeights, rows);                            \
  }
// clang-format on

// DEFINE_COMBINE_PASSES(Cubic, CombineRows, 8u): ResizeCubicCombineRows_8u and ResizeCubicCombineRows_8u_AC4.
#define DEFINE_COMBINE_PASSES(Family, Role, type)                                   \
  DEFINE_COMBINE_PASS(Resize##Family##Role##_##type, Family<Element_##type>, false) \
  DEFINE_COMBINE_PASS(Resize##Family##Role##_##type##_AC4, Family<Element_##type>, true)

// DEFINE_INTERIORS(Cubic, ResizeCubicCombineRows, 8u): ResizeCubicRow_8u_C1, _C3 and _C4, and over them and the combine
// passes named, ResizeCubicInterior_8u_C1 and _Cn.
#define DEFINE_INTERIORS(Family, Combine, type)                                                                \
  DEFINE_ROW_PASS(Resize##Family##Row_##type##_C1, Family<Element_##type>, 1)                                  \
  DEFINE_ROW_PASS(Resize##Family##Row_##type##_C3, Family<Element_##type>, 3)                                  \
  DEFINE_ROW_PASS(Resize##Family##Row_##type##_C4, Family<Element_##type>, 4)                                  \
  void IN_BUILD(Resize##Family##Interior_##type##_C1)(const ResizeInterior& interior) {                        \
    fillInterior<Family<Element_##type>>(interior, 1, 1, IN_BUILD(Resize##Family##Row_##type##_C1),            \
                                         IN_BUILD(Combine##_##type));                                          \
  }                                                                                                            \
  void IN_BUILD(Resize##Family##Interior_##type##_Cn)(const ResizeInterior& interior) {                        \
    fillInterior<Family<Element_##type>>(                                                                      \
        interior, interior.stride, interior.channels,                                                          \
        interior.channels == 3 ? IN_BUILD(Resize##Family##Row_##type##_C3)                                     \
                               : IN_BUILD(Resize##Family##Row_##type##_C4),                                    \
        interior.channels == interior.stride ? IN_BUILD(Combine##_##type) : IN_BUILD(Combine##_##type##_AC4)); \
  }

// Both together: all functions of a family for one type.
#define DEFINE_FAMILY(Family, Role, type)   \
  DEFINE_COMBINE_PASSES(Family, Role, type) \
  DEFINE_INTERIORS(Family, Resize##Family##Role, type)
