// What FilterConvolve is made of: a worker, kernels that form rows of 32-bit sums, and kernels that scale such rows.
// They come in five builds and check nothing. The worker runs the two 8u AC4 kernels, unless it has a shorter way.
#pragma once

#include <cstddef>

#include "primitives/core/build.h"

namespace vantrel {

// Takes FilterConvolve's arguments and 16 x (kernelW x kernelH + width) aligned bytes, or null. Returns 0.
using ConvolveWorkerFunction = int32_t(const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep,
                                       int32_t width, int32_t height, const int32_t* kernel, int32_t kernelW,
                                       int32_t kernelH, int32_t anchorX, int32_t anchorY, int32_t divisor,
                                       void* workBuffer);
PER_BUILD(ConvolveWorkerFunction, ConvolveWorker);

// The weights of two neighbouring taps, four times over: a b a b a b a b. An odd last tap has b = 0.
struct alignas(16) ConvolveWeightBlock {
  int16_t words[8];
};

// Weighs `taps` neighbouring pixels for each of `width` pixels and stores one wrapping sum per element, or, if rowIndex
// is not 0, adds it to the one there.
template <class Element>
using ConvolveRow = void(const Element* srcRow, int32_t* sums, int32_t width, const ConvolveWeightBlock* weights,
                         int32_t taps, int32_t rowIndex);
PER_BUILD(ConvolveRow<uint8_t>, ConvolveRowAccumulate_8u_C1);
PER_BUILD(ConvolveRow<uint8_t>, ConvolveRowAccumulate_8u_C3);
PER_BUILD(ConvolveRow<uint8_t>, ConvolveRowAccumulate_8u_AC4);
PER_BUILD(ConvolveRow<int16_t>, ConvolveRowAccumulate_16s_C1);

// The same with the taps running down. It always stores.
using ConvolveColumn = void(const uint8_t* src, int32_t* sums, int32_t count, const ConvolveWeightBlock* weights,
                            int32_t taps, int32_t rowIndex, int32_t srcStep);
PER_BUILD(ConvolveColumn, ConvolveColumn_8u);

// Two such rows from taps + 1 source rows, the second one rowOffset bytes behind the first; nothing for a count below
// 8. The taps come in groups of four, the last one of two to five, and a group a b c has the blocks 0a ab bc c0.
using ConvolveColumnPair = void(const uint8_t* src, int32_t* sums, int32_t count, const ConvolveWeightBlock* blocks,
                                int32_t taps, int32_t rowIndex, int32_t srcStep, int32_t rowOffset);
PER_BUILD(ConvolveColumnPair, ConvolveColumnPair_8u);

// Stores `count` sums, saturated: sum / 2^shift rounded half to even, or, if the shift is 0, sum x scale in floats,
// rounded by the thread's mode.
template <class Element>
using ConvolveScale = void(const int32_t* sums, ptrdiff_t count, Element* dst, float scale, int32_t shift);
PER_BUILD(ConvolveScale<uint8_t>, ConvolveRowScale_8u);
PER_BUILD(ConvolveScale<uint8_t>, ConvolveRowScale_8u_AC4);  // whole pixels only
PER_BUILD(ConvolveScale<int16_t>, ConvolveRowScale_16s);
ConvolveScale<int16_t> ConvolveRowScale_16s_AC4_Ssse3b;

// Each build's masks and byte shuffles, in rows of 16 bytes. No kernel needs them: they have their constants built in.
extern const uint8_t kConvolveConstantPool_Sse2[224], kConvolveConstantPool_Ssse3[224],
    kConvolveConstantPool_Ssse3b[256], kConvolveConstantPool_Sse41[224], kConvolveConstantPool_Avx[224];

}  // namespace vantrel
