// What the Sobel filters are made of. A row pass filters gray rows across into 16-bit rows, a column pass combines such
// rows down, a fused pass does both for a 3 x 3 mask, and an engine drives passes over an image. None checks anything.
#pragma once

#include "primitives/core/build.h"
#include "primitives/core/status.h"

// The passes, in the order of their indices. They are named after their taps, which sobel_taps.h spells out.
// clang-format off

// Row passes 0 to 9: X(taps, their number). Row pass 10 is Split181.
#define FOR_EACH_SOBEL_ROW_PASS(X)                                                       \
  X(DerivFwd3, 3) X(Scharr3, 3) X(DerivBwd3, 3) X(DerivBwd5, 5) X(SecondDeriv3, 3)       \
  X(SecondDeriv5, 5) X(Smooth3, 3) X(Smooth5, 5) X(Box3, 3) X(Box5, 5)

// Row passes 11 to 18, which SSE2 lacks: X(name, taps across, taps down).
#define FOR_EACH_SOBEL_FUSED_PASS(X)     \
  X(FusedDy3x3, Smooth3, DerivFwd3)      \
  X(FusedScharrDy, Scharr3, DerivFwd3)   \
  X(FusedDxy3x3, DerivBwd3, DerivFwd3)   \
  X(FusedNegDx3x3, DerivBwd3, Smooth3)   \
  X(FusedDx3x3, DerivBwd3, NegSmooth3)   \
  X(FusedDyy3x3, Smooth3, SecondDeriv3)  \
  X(FusedDxx3x3, SecondDeriv3, Smooth3)  \
  X(FusedScharrDx, DerivFwd3, Scharr3)

// Column passes 0 to 10. Column passes 11 and 12 are 9 and 10 again.
#define FOR_EACH_SOBEL_COLUMN_PASS(X)                                                    \
  X(Scharr3) X(DerivFwd3) X(Smooth3) X(Smooth5) X(DerivFwd5) X(SecondDeriv3)             \
  X(SecondDeriv5) X(SplitCombine3) X(Smooth5Accumulate) X(NegSmooth3) X(NegSmooth5)

// The border rules that a row of 3 or of 5 taps can tell apart: with 3, MirrorEdge is Replicate.
#define FOR_EACH_RULE_OF_3(X, ...) \
  X(Const, __VA_ARGS__) X(Replicate, __VA_ARGS__) X(Wrap, __VA_ARGS__) X(Mirror, __VA_ARGS__)
#define FOR_EACH_RULE_OF_5(X, ...) FOR_EACH_RULE_OF_3(X, __VA_ARGS__) X(MirrorEdge, __VA_ARGS__)
// clang-format on

namespace vantrel {

// Passes. `inCache` is a hint that the output will be read soon; it never changes a value.

// Filters source row i into dstRows[i]. `buffer` holds 6 x radius bytes. Split181 writes two results per pixel: the sum
// of its neighbours, and, the width rounded up to 8 elements further on, eight times the pixel.
using SobelRowPass = Status(const uint8_t* src, int16_t* const* dstRows, uint8_t* buffer, int32_t srcStep,
                            int32_t radius, int32_t width, int32_t rowCount, int32_t borderType, uint8_t borderValue);

// Makes `rowCount` finished rows from source rows 0 to rowCount. Of the three distinct ringRows, the first brings the
// row above `src`, filtered across. On return the first two are the last two source rows, filtered across; the third
// pointer is as it was, and may now equal one of them.
using SobelFusedPass = Status(const uint8_t* src, int32_t srcStep, int16_t* dst, int32_t dstStepElems,
                              int16_t** ringRows, uint8_t* buffer, int32_t radius, int32_t width, int32_t rowCount,
                              int32_t borderType, uint8_t borderValue, int32_t inCache);

// Makes output row i from the three or five rows from window[i] on, modulo 2^16. It has no use for `work`.
using SobelColumnPass = void(const int16_t* const* window, int16_t* dst, int32_t dstStepElems, int32_t width,
                             int32_t rowCount, uint8_t* work, int32_t inCache);

// Copies what the windows at both ends of a row need to `buffer`: the `radius` pixels before the row, its first and its
// last windowLength - 1 pixels (or a shorter row once, whole), and the pixels after it. Returns where the last pixels
// begin; for an unknown rule it writes nothing and returns 0.
using SobelBorderRow = int32_t(const uint8_t* src, uint8_t* buffer, int32_t width, int32_t windowLength, int32_t radius,
                               int32_t borderType, uint8_t borderValue);
PER_BUILD(SobelBorderRow, SobelFusedBorderRow);

// Row filters, which SSE2 lacks: a row pass for one border rule, without a buffer. `count` is the width less the
// radius; gaps are the bytes from the end of one row to the start of the next.

using SobelRowFilter = Status(const uint8_t* src, int16_t* const* dstRows, int32_t count, int32_t rowCount,
                              int32_t srcGap, uint8_t borderValue, int32_t borderType);
using SobelSplitFilter = Status(const uint8_t* src, int16_t* const* dstRows, int32_t count, int32_t rowCount,
                                int32_t srcGap, int32_t secondOffset, uint8_t borderValue, int32_t borderType);
using SobelFusedFilter = Status(const uint8_t* src, int16_t* dst, int16_t** ringRows, int32_t count, int32_t srcRows,
                                int32_t srcGap, int32_t dstGap, int32_t inCache, uint8_t borderValue,
                                int32_t borderType);

// Their names: SobelRowPassSmooth5_Avx, SobelRowFilterSmooth5Wrap_Avx, SobelColPassSmooth5_Avx, ...
#define DECLARE_FILTER(rule, Signature, name) PER_BUILD(Signature, SobelRowFilter##name##rule);
#define DECLARE_ROW_PASS(name, length)         \
  PER_BUILD(SobelRowPass, SobelRowPass##name); \
  FOR_EACH_RULE_OF_##length(DECLARE_FILTER, SobelRowFilter, name)
#define DECLARE_FUSED_PASS(name, ...)            \
  PER_BUILD(SobelFusedPass, SobelRowPass##name); \
  FOR_EACH_RULE_OF_3(DECLARE_FILTER, SobelFusedFilter, name)
#define DECLARE_COLUMN_PASS(name) PER_BUILD(SobelColumnPass, SobelColPass##name);
FOR_EACH_SOBEL_ROW_PASS(DECLARE_ROW_PASS)
PER_BUILD(SobelRowPass, SobelRowPassSplit181);
FOR_EACH_RULE_OF_3(DECLARE_FILTER, SobelSplitFilter, Split181)
FOR_EACH_SOBEL_FUSED_PASS(DECLARE_FUSED_PASS)
FOR_EACH_SOBEL_COLUMN_PASS(DECLARE_COLUMN_PASS)
#undef DECLARE_FILTER
#undef DECLARE_ROW_PASS
#undef DECLARE_FUSED_PASS
#undef DECLARE_COLUMN_PASS

// Tables. The index of an entry tells which member it holds.

// The row passes, then the 13 column passes. A build's Dx and Dy tables are equal.
union SobelPassEntry {
  SobelRowPass* row;
  SobelFusedPass* fused;
  SobelColumnPass* column;
};
template <int RowPasses>
using SobelPassTable = SobelPassEntry[RowPasses + 13];
extern const SobelPassTable<11> gSobelDxPassTable_Sse2, gSobelDyPassTable_Sse2;
extern const SobelPassTable<19> gSobelDxPassTable_Ssse3, gSobelDyPassTable_Ssse3, gSobelDxPassTable_Sse41,
    gSobelDyPassTable_Sse41, gSobelDxPassTable_Avx, gSobelDyPassTable_Avx;

// The passes that the two filters are made of, by index.
struct SobelPassPair {
  int32_t row, column;
};
constexpr SobelPassPair kSobelDx3x3 = {2, 11};  // DerivBwd3, NegSmooth3
constexpr SobelPassPair kSobelDx5x5 = {3, 12};  // DerivBwd5, NegSmooth5
constexpr SobelPassPair kSobelDy3x3 = {6, 1};   // Smooth3, DerivFwd3
constexpr SobelPassPair kSobelDy5x5 = {7, 4};   // Smooth5, DerivFwd5
constexpr int32_t kSobelSplitPass = 10, kSobelFusedDyPass = 11, kSobelFusedDxPass = 15;

// The row filters, by row pass and border rule.
union SobelFilterEntry {
  SobelRowFilter* row;
  SobelSplitFilter* split;
  SobelFusedFilter* fused;
};
using SobelRowFilterTable = SobelFilterEntry[19][5];
extern const SobelRowFilterTable gSobelRowFilterTable_Ssse3, gSobelRowFilterTable_Sse41, gSobelRowFilterTable_Avx;

// The taps of each filter, end to end: down and across for 5 x 5, then down and across for 3 x 3.
extern const int16_t gSobelDxKernels[16], gSobelDyKernels[16];

// The taps of row passes 7, 3, 5 and 9, a vector each. No kernel needs them: the passes have their taps built in.
extern const int16_t kSobelRowFilterKernels5_Ssse3[4][8], kSobelRowTaps5_Sse41[4][8];

// Engines. The passes have their taps built in: of the kernels an engine reads the lengths, and the row kernel's sum
// for the rows of BorderConst.

// clang-format off
#define SOBEL_ENGINE_PARAMS                                                                                           \
  const uint8_t* src, int32_t srcStep, int16_t* dst, int32_t dstStep, int32_t width, int32_t height,                  \
  const int16_t* rowKernel, int32_t rowLength, const int16_t* columnKernel, int32_t columnLength, int32_t borderType, \
  uint8_t borderValue, uint8_t* buffer
#define SOBEL_ENGINE_ARGS                                                                                  \
  src, srcStep, dst, dstStep, width, height, rowKernel, rowLength, columnKernel, columnLength, borderType, \
  borderValue, buffer
// clang-format on
using SobelEngine = Status(SOBEL_ENGINE_PARAMS, int32_t rowPass, int32_t columnPass);
PER_BUILD(SobelEngine, SobelDxEngine);
SobelEngine SobelDyEngine_Sse2;

// The later builds' engines with fixed passes. They read nothing after `buffer`.
using SobelEngine3x3 = Status(SOBEL_ENGINE_PARAMS, int32_t rowPass, int32_t columnPass, int32_t reserved);
PER_BUILD(SobelEngine, SobelDyEngine5x5);
PER_BUILD(SobelEngine3x3, SobelDxEngine3x3);
PER_BUILD(SobelEngine3x3, SobelDyEngine3x3);

// The work buffer starts with a kernel part, which row passes get, and a row part, which column passes get. Their sizes
// exist for SSE2 and SSSE3; the cores check nothing and leave out 32 bytes of slack.
using SobelPartSize = Status(int32_t width, int32_t height, int32_t kernelLength, int32_t* size);
using SobelPartSizeCore = int64_t(int32_t width, int32_t height, int32_t kernelLength);
PER_BUILD(SobelPartSize, SobelKernelPartSize);
PER_BUILD(SobelPartSize, SobelRowPartSize);
PER_BUILD(SobelPartSizeCore, SobelKernelPartSizeCore);
PER_BUILD(SobelPartSizeCore, SobelRowPartSizeCore);

}  // namespace vantrel
