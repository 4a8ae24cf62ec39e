// The passes that the row functions of the fixed filters are made of, for an image of Ts. For per-build sources.
#pragma once

#include "primitives/filters/taps.h"

namespace vantrel {
namespace {

// What a work row holds.
template <class T>
using WorkOf = std::conditional_t<kIsFloat<T>, float, std::conditional_t<sizeof(T) == 1, int16_t, int32_t>>;

// Many work rows count a 16s element as itself + 32768, which makes it unsigned.
template <class T>
constexpr int32_t kUnsignedOffset = std::is_same_v<T, int16_t> ? 32768 : 0;

// Adding 0 would cost a float its negative zero.
template <int32_t Offset, class Number>
Number withOffset(Number value) {
  if constexpr (Offset == 0) {
    return value;
  } else {
    return value + Offset;
  }
}

// Work rows start at a multiple of 16, which saves SSE2 code an instruction per load.
template <class Item>
const Item* alignedRow(const void* workRow) {
  return static_cast<const Item*>(__builtin_assume_aligned(workRow, 16));
}

// From source rows to a work row, with the taps running down. A float row's last group of four is filled up with 0.
template <class T, class Formula>
void passDown(const void* srcTop, void* workRow, ptrdiff_t count, int32_t srcStep, Formula formula) {
  auto* work = static_cast<WorkOf<T>*>(workRow);
  applyTaps<T, C1>(static_cast<const T*>(srcTop), srcStep, work, count, formula);
  if constexpr (kIsFloat<T>) {
    for (ptrdiff_t i = count; i > 0 && i % 4 != 0; ++i) store<float>(work + i, 0);
  }
}

// From a work row to a row of results, with the taps one pixel apart.
template <class T, class L, class Out = T, class Formula>
void passAcross(const void* workRow, void* dstRow, ptrdiff_t count, Formula formula) {
  const auto* work = alignedRow<WorkOf<T>>(workRow);
  applyTaps<T, L>(work, L::kStride * sizeof *work, static_cast<Out*>(dstRow), count, formula);
}

// The same as Taps for five rows that lie anywhere.
template <class In, class Position>
struct RowTaps {
  const void* const* rows;
  Position at;

  auto operator[](int k) const { return at.read(alignedRow<In>(rows[k])); }
};

// From five work rows to a row of results.
template <class T, class L, class In, class Out, class Formula>
void passOverRows(const void* const (&rows)[5], void* dstRow, ptrdiff_t count, Formula formula) {
  alongRow<T>(count, [&](auto at) {
    at.write(L(), static_cast<Out*>(dstRow), formula(RowTaps<In, decltype(at)>{rows, at}));
  });
}

// The two ways to the mean of Cells 16-bit elements. They agree while the thread rounds to nearest.

template <int Cells>
int32_t meanByFactor(int32_t sum) {
  constexpr float kFactor = 1.0f / Cells;
  return nearestInt(float(sum) * kFactor);
}

template <int Cells>
int32_t meanByDivision(uint32_t sum) {
  return int32_t((sum + Cells / 2) / Cells);
}

}  // namespace
}  // namespace vantrel

// Definitions of the named functions: `name` does what the rest of the arguments does.
#define DEFINE_LOADER(name, ...)                                                   \
  void name(const void* srcTop, void* workRow, ptrdiff_t count, int32_t srcStep) { \
    __VA_ARGS__(srcTop, workRow, count, srcStep);                                  \
  }
#define DEFINE_KERNEL(name, ...) \
  void name(const void* from, void* dstRow, ptrdiff_t count) { __VA_ARGS__(from, dstRow, count); }
#define DEFINE_CENTRE_KERNEL(name, ...)                                                  \
  void name(const void* centreRow, const void* workRow, void* dstRow, ptrdiff_t count) { \
    __VA_ARGS__(centreRow, workRow, dstRow, count);                                      \
  }
#define DEFINE_FIVE_ROW_KERNEL(name, ...)                                                                           \
  void name(const void* row0, const void* row1, const void* row2, const void* row3, const void* row4, void* dstRow, \
            ptrdiff_t count) {                                                                                      \
    __VA_ARGS__({row0, row1, row2, row3, row4}, dstRow, count);                                                     \
  }

// The same for FOR_EACH_FIXED_TYPE and FOR_EACH_FIXED_FORMAT, from a template over the type, or type and layout.
#define DEFINE_FOR_TYPE(DEFINE, stem, body, type) DEFINE(IN_BUILD(FixedFilter##stem##_##type), body<Element_##type>)
#define DEFINE_FOR_FORMAT(DEFINE, stem, body, type, layout) \
  DEFINE(IN_BUILD(FixedFilter##stem##_##type##_##layout), body<Element_##type, layout>)
#define DEFINE_LOWPASS_ROW(size, body, type, layout) \
  DEFINE_KERNEL(OWN_NAME(LOWPASS_ROW(size, type, layout)), body<Element_##type, layout>)
