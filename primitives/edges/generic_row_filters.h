// Row filters with the caller's own taps, in the SSSE3, SSE4.1 and AVX builds. Each declaration gives one filter's
// names in these three. They check nothing; `inCache` and `streamStores` are hints that never change a value.
#pragma once

#include <cstdint>

namespace vantrel {

// A kernel is an array of these rows, each filled with one tap, scale or factor; only its first lane is read. Tap j is
// row j unless a filter says otherwise. N is the number of taps.
union alignas(16) GenericRowKernel {
  int16_t words[8];
  float floats[4];
};

// Integers, one row, no border: output pixel i comes from source pixels i to i + N - 1, channel by channel.
template <class Source>
using GenericRowFilter = void(const Source* src, int16_t* dst, const GenericRowKernel* kernel, int32_t count);
template <class Source>
using GenericRowFilterN = void(const Source* src, int16_t* dst, const GenericRowKernel* kernel, int32_t count,
                               int32_t tapCount);

// The sum, saturated.
GenericRowFilter<uint8_t> SobelRowFilterGeneric8uC1Tap3_Ssse3, SobelRowFilterKernel3_8u16s_Sat_Sse41,
    SobelRowFilterGeneric3_8u16s_C1_Avx;

// The 32-bit sum times a float scale in row 5, rounded to nearest and saturated.
GenericRowFilter<uint8_t> SobelRowFilterGeneric8uC1Tap3Scaled_Ssse3, SobelRowFilterKernel3_8u16s_Scale_Sse41,
    SobelRowFilterGeneric3Scaled_8u16s_C1_Avx;
GenericRowFilter<uint8_t> SobelRowFilterGeneric8uC1Tap5Scaled_Ssse3, SobelRowFilterKernel5_8u16s_Scale_Sse41,
    SobelRowFilterGeneric5Scaled_8u16s_C1_Avx;
GenericRowFilter<int16_t> SobelRowFilterGeneric16sC1Tap3Scaled_Ssse3, SobelRowFilterKernel3_16s_Scale_Sse41,
    SobelRowFilterGeneric3Scaled_16s_C1_Avx;
GenericRowFilter<int16_t> SobelRowFilterGeneric16sC1Tap5Scaled_Ssse3, SobelRowFilterKernel5_16s_Scale_Sse41,
    SobelRowFilterGeneric5Scaled_16s_C1_Avx;
// The same with the scale in row -1. The sum of 16-bit pixels is formed in float.
GenericRowFilterN<uint8_t> SobelRowFilterGeneric8uC1TapNScaled_Ssse3, SobelRowFilterKernelN_8u16s_Scale_Sse41,
    SobelRowFilterGenericNScaled_8u16s_C1_Avx;
GenericRowFilterN<int16_t> SobelRowFilterGeneric16sC1TapNScaled_Ssse3, SobelRowFilterKernelN_16s_Scale_Sse41,
    SobelRowFilterGenericNScaled_16s_C1_Avx;
// The same for three channels, with tap j in row 2 j, and the scale in row 7 for three taps and in row 10 for five.
GenericRowFilter<uint8_t> SobelRowFilterGeneric8uC3Tap3Scaled_Ssse3, SobelRowFilterKernel3_8u16s_C3_Scale_Sse41,
    SobelRowFilterGeneric3Scaled_8u16s_C3_Avx;
GenericRowFilter<uint8_t> SobelRowFilterGeneric8uC3Tap5Scaled_Ssse3, SobelRowFilterKernel5_8u16s_C3_Scale_Sse41,
    SobelRowFilterGeneric5Scaled_8u16s_C3_Avx;

// The sum modulo 2^16.
GenericRowFilter<int16_t> SobelRowFilterGeneric16sC1Tap3_Ssse3, SobelRowFilterKernel3_16s_Sse41,
    SobelRowFilterGeneric3Unscaled_16s_C1_Avx;
// The same with the taps of rows 0, 1, 0; in SSSE3 only of rows 0 and 1.
GenericRowFilter<int16_t> SobelRowFilterGeneric16sC1Tap2_Ssse3, SobelRowFilterSymKernel3_16s_Sse41,
    SobelRowFilterGenericSym3Unscaled_16s_C1_Avx;

// The sum modulo 2^16 times a factor in 16384ths in row N, rounded down and saturated.
GenericRowFilter<int16_t> SobelRowFilterGeneric16sC1Tap3Q14_Ssse3, SobelRowFilterKernel3_16s_Q14_Sse41,
    SobelRowFilterGeneric3Q14_16s_C1_Avx;
GenericRowFilter<int16_t> SobelRowFilterGeneric16sC1Tap5Q14_Ssse3, SobelRowFilterKernel5_16s_Q14_Sse41,
    SobelRowFilterGeneric5Q14_16s_C1_Avx;
GenericRowFilter<int16_t> SobelRowFilterGeneric16sC3Tap3Q14_Ssse3, SobelRowFilterKernel3_16s_C3_Q14_Sse41,
    SobelRowFilterGeneric3Q14_16s_C3_Avx;
GenericRowFilter<int16_t> SobelRowFilterGeneric16sC3Tap5Q14_Ssse3, SobelRowFilterKernel5_16s_C3_Q14_Sse41,
    SobelRowFilterGeneric5Q14_16s_C3_Avx;
GenericRowFilterN<int16_t> SobelRowFilterGeneric16sC3TapNQ14_Ssse3, SobelRowFilterKernelN_16s_C3_Q14_Sse41,
    SobelRowFilterGenericNQ14_16s_C3_Avx;
// The same with the taps of rows 0, 1, 0.
GenericRowFilter<int16_t> SobelRowFilterGeneric16sC1Tap3SymQ14_Ssse3, SobelRowFilterSymKernel3_16s_Q14_Sse41,
    SobelRowFilterGenericSym3Q14_16s_C1_Avx;
// The same with the factor in row -2.
GenericRowFilterN<int16_t> SobelRowFilterGeneric16sC1TapNQ14_Ssse3, SobelRowFilterKernelN_16s_Q14_Sse41,
    SobelRowFilterGenericNQ14_16s_C1_Avx;

// Floats, one row, no border.
using GenericRowFilter32f = void(const float* src, float* dst, int32_t count, const float* taps, int32_t inCache);
using GenericRowFilter32fC3 = void(const float* src, float* dst, int32_t count, const GenericRowKernel* kernel,
                                   int32_t inCache);
using GenericRowFilter32fN = void(const float* src, float* dst, int32_t count, const GenericRowKernel* kernel,
                                  int32_t tapCount);
GenericRowFilter32f SobelRowFilterGeneric32fC1Tap3_Ssse3, SobelRowFilterKernel3_32f_Sse41,
    SobelRowFilterGeneric3_32f_C1_Avx;
GenericRowFilter32fC3 SobelRowFilterGeneric32fC3Tap3_Ssse3, SobelRowFilterKernel3_32f_C3_Sse41,
    SobelRowFilterGeneric3_32f_C3_Avx;
GenericRowFilter32fN SobelRowFilterGeneric32fC1TapN_Ssse3, SobelRowFilterKernelN_32f_Sse41,
    SobelRowFilterGenericN_32f_C1_Avx;

// Several rows, with centred taps and a border. `count` is the width less the radius, `srcGap` the bytes from the end
// of one row to the start of the next.

// The taps of rows 1, 2, 3, 2, 1, and the sum divided by 16. Returns 0, or stops with 1 at a null entry of dstRows.
using GenericRowsFilter16s = int32_t(const int16_t* src, int16_t* const* dstRows, int32_t count, int32_t rowCount,
                                     int32_t srcGap, const GenericRowKernel* kernel, int32_t streamStores);
GenericRowsFilter16s SobelRowFilterGenericRows16sTap5Replicate_Ssse3, SobelRowFilterSmooth5Replicate_16s_Sse41,
    SobelRowFilterGenericSym5Replicate_16s_C1_Avx;

using GenericRowsFilter32f = void(const float* src, float* const* dstRows, int32_t count, int32_t rowCount,
                                  int32_t srcGap, float borderValue, const float* taps, int32_t inCache);
GenericRowsFilter32f SobelRowFilterGenericRows32fTap3Const_Ssse3, SobelRowFilterKernel3Const_32f_Sse41,
    SobelRowFilterGeneric3Const_32f_C1_Avx;
GenericRowsFilter32f SobelRowFilterGenericRows32fTap3Replicate_Ssse3, SobelRowFilterKernel3Replicate_32f_Sse41,
    SobelRowFilterGeneric3Replicate_32f_C1_Avx;
GenericRowsFilter32f SobelRowFilterGenericRows32fTap3Wrap_Ssse3, SobelRowFilterKernel3Wrap_32f_Sse41,
    SobelRowFilterGeneric3Wrap_32f_C1_Avx;
GenericRowsFilter32f SobelRowFilterGenericRows32fTap3Mirror_Ssse3, SobelRowFilterKernel3Mirror_32f_Sse41,
    SobelRowFilterGeneric3Mirror_32f_C1_Avx;

}  // namespace vantrel
