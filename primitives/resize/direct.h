// The parts of the direct worker besides interior/: the weight builders, and the kernels of the border bands, which
// write the destination pixels that have a tap outside the source. None of them checks anything.
#pragma once

#include "primitives/core/build.h"
#include "primitives/core/lanczos3_table.h"

namespace vantrel {

#ifdef BUILD
// The worker starts its arrays at multiples of this, and the size of every work buffer allows for it.
constexpr int32_t kResizeBufferAlignment = kRules == Rules::Avx ? 32 : 16;
#endif

// A builder turns the fraction f of each position, 0 to 1, into the weights of its taps: four, at the distances -1 - f
// to 2 - f, or for Lanczos-3 six, at -2 - f to 3 - f. Only those six are scaled to add up to 1.
using ResizeCubicWeightBuilder = void(const float* fractions, int32_t count, float* weights);
PER_BUILD(ResizeCubicWeightBuilder, ResizeCubicWeights);
PER_BUILD(ResizeCubicWeightBuilder, ResizeBSplineWeights);
PER_BUILD(ResizeCubicWeightBuilder, ResizeCatmullRomWeights);
PER_BUILD(ResizeCubicWeightBuilder, ResizeCubicBCWeights);

using ResizeLanczos3WeightBuilder = void(const float* fractions, int32_t count, float* weights, const float* table);
PER_BUILD(ResizeLanczos3WeightBuilder, ResizeLanczos3Weights);
constexpr const float* kResizeLanczos3Table = kLanczos3Table;

// How the columns, or the rows, of the destination rectangle lie in the source.
struct ResizeAxis {
  int32_t count;        // destination columns
  int32_t pitch;        // elements from one source column to the next
  int32_t* index;       // for each: the source column at or before its position, -1 at least, times the pitch
  const void* weights;  // for each: as the interior stage takes them
  int32_t weightBytes;  // from the weights of one to those of the next

  // Entry k counts the first columns, which have more than k taps before the source, and the last ones, which have
  // more than k behind it. So entry 0 is the width of a band.
  int32_t leading[3], trailing[3];
};

// The work of one border kernel. The top and bottom bands span the rectangle; the left and right ones lie between them.
struct ResizeBorder {
  const void* pSrc;  // the origin of the source image or plane
  void* pDst;        // the rectangle's first pixel, from which columns are x.pitch elements apart
  int32_t dstStep;   // in elements
  int32_t channels;  // 3 or 4 for Cn kernels, 1 for C1
  ResizeAxis x, y;
};

// Cn serves C3, AC4 and C4; C1 serves one-channel images and planes. The source must be as wide and high as the taps,
// but for linear kernels one pixel will do.
using ResizeBorderKernel = void(const ResizeBorder& border);

// The element types of the direct worker, in the order of their ResizeDataType.
#define FOR_EACH_DIRECT_TYPE(X, family) X(family, 8u) X(family, 16u) X(family, 32f) X(family, 16s)

#define DECLARE_BORDER(family, type)                                 \
  PER_BUILD(ResizeBorderKernel, Resize##family##Border_##type##_Cn); \
  PER_BUILD(ResizeBorderKernel, Resize##family##Border_##type##_C1);
FOR_EACH_DIRECT_TYPE(DECLARE_BORDER, Linear)
FOR_EACH_DIRECT_TYPE(DECLARE_BORDER, Cubic)
FOR_EACH_DIRECT_TYPE(DECLARE_BORDER, Lanczos3)
#undef DECLARE_BORDER

}  // namespace vantrel
