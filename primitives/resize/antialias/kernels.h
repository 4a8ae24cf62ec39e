// The kernels of the filter path and their passes. A kernel filters source rows horizontally as they come to be needed,
// keeps the last few in a ring, and makes each destination row as a weighted sum of those.
//
// Columns and rows in a table's bands follow their slots one by one. Those between the bands have consecutive taps and
// go to a row filter and a column filter, which round differently; the SSE2 build has neither and treats all as bands.
#pragma once

#include <type_traits>

#include "primitives/core/pixels.h"
#include "primitives/resize/antialias/taps.h"

namespace vantrel {

// The precision of weights, filtered rows and their sums.
template <class Element>
using AntialiasReal = std::conditional_t<std::is_same_v<Element, double>, double, float>;

// One image or plane as a kernel sees it. Steps are in bytes; the images need no alignment.
template <class Real>
struct AntialiasJob {
  const void* src;  // the image's origin
  void* dst;        // the first pixel to write
  int32_t srcStep, dstStep;
  int32_t dstWidth, dstHeight;
  int32_t stride;                // 1 for C1, 4 for C4, 3 or 4 for C3
  AntialiasTapTable<Real> x, y;  // the indices of x count elements, those of y rows
  ptrdiff_t xWeightsPlace;       // where x.weights begins in the work buffer, counted in weights
  // Rows of dstWidth x stride values.
  Real* accumRow;    // zeros between two destination rows
  Real* firstRow;    // filtered row 0, which unused slots name at any time; the ring's own if that holds the image
  Real* ring;        // filtered row r is its row r mod ringRows
  int32_t ringRows;  // y.taps, or the image's height if that is less
};

template <class Real>
using AntialiasKernel = void(const AntialiasJob<Real>& job);

// Filters `count` columns of a source row. Of each column's `taps` slots it reads all weights, but only the first
// index. At a stride of 4, C3 filters the fourth element too.
template <class Element, class Real = AntialiasReal<Element>>
using AntialiasRowFilter = void(const Element* src, Real* dst, int32_t taps, int32_t count, const int32_t* index,
                                const Real* weights, int32_t stride);

// Makes a destination row from a ring of `taps` filtered rows, the first of which is its row `first`.
template <class Element, class Real = AntialiasReal<Element>>
using AntialiasColumnFilter = void(const Real* ring, Element* dst, int32_t taps, int32_t width, int32_t first,
                                   const Real* weights, int32_t stride);

// Stores the channels of the accumulator row as a destination row, and clears them.
template <class Element, class Real = AntialiasReal<Element>>
using AntialiasFlushRow = void(Real* accumRow, Element* dst, int32_t width, int32_t stride);

#define FOR_EACH_ANTIALIAS_LAYOUT(X, type) X(type, C1) X(type, C3) X(type, C4)
#define FOR_EACH_ANTIALIAS_FORMAT(X) FOR_EACH_TYPE(FOR_EACH_ANTIALIAS_LAYOUT, X)

#define DECLARE(type, layout)                                                                      \
  PER_BUILD(AntialiasKernel<AntialiasReal<Element_##type>>, ResizeAntialias_##type##_##layout);    \
  PER_BUILD(AntialiasRowFilter<Element_##type>, ResizeAntialiasRowFilter_##type##_##layout);       \
  PER_BUILD(AntialiasColumnFilter<Element_##type>, ResizeAntialiasColumnFilter_##type##_##layout); \
  PER_BUILD(AntialiasFlushRow<Element_##type>, ResizeAntialiasFlushRow_##type##_##layout);
FOR_EACH_ANTIALIAS_FORMAT(DECLARE)
#undef DECLARE

}  // namespace vantrel
