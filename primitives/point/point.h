// Point, colour and copy primitives: a bordered copy, gray, mirror, colour matrix, gamma, constants and Gaussian noise.
// Pixels are four bytes, of which the fourth is never written; steps are in bytes.
//
// Each primitive is followed here by its kernels. Levels, dither and uniform noise are in dither.h.
#pragma once

#include <cstddef>

#include "primitives/core/build.h"
#include "primitives/core/status.h"

namespace vantrel {

// Copies the source to (left, top) of a larger image and fills the rest of it with the nearest source pixel.
PRIMITIVE(CopyReplicateBorder,
          Status(const uint8_t* src, int32_t srcStep, int32_t srcWidth, int32_t srcHeight, uint8_t* dst,
                 int32_t dstStep, int32_t dstWidth, int32_t dstHeight, int32_t top, int32_t left));

// One gray byte per pixel: 0.299 x byte 0 + 0.587 x byte 1 + 0.114 x byte 2. The last width mod 8 columns are rounded
// by a finer rule than the others. Steps are not checked.
PRIMITIVE(ColorToGray,
          Status(const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, int32_t width, int32_t height));

constexpr uint16_t kGrayWeights[3] = {1225, 2404, 467};  // in 4096ths

// Its row driver: three weights of the caller's or null for those above, and pixels of 4 bytes, else 3.
using ColorToGrayDriver = void(const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, int32_t width,
                               int32_t height, const float* weights, int32_t pixelBytes);
PER_BUILD(ColorToGrayDriver, ColorToGrayRows);

// Its row kernels. Their three weights are in 4096ths.
using ColorToGrayKernel = void(const uint8_t* src, uint8_t* dst, int32_t width, int32_t pixelBytes,
                               const uint16_t* weights);
using ColorToGrayKernelAC4 = void(const uint8_t* src, uint8_t* dst, int32_t width, const uint16_t* weights);
PER_BUILD(ColorToGrayKernel, ColorToGrayRow);
PER_BUILD(ColorToGrayKernelAC4, ColorToGrayRow_8u_AC4);

// Flips the colour bytes in place. A side that is flipped must be at least 2; the step is not checked.
enum MirrorAxis : int32_t { MirrorTopToBottom, MirrorLeftToRight, MirrorBothWays };
PRIMITIVE(MirrorImage, Status(uint8_t* image, int32_t step, int32_t width, int32_t height, int32_t axis));

using MirrorRowsKernel = void(uint8_t* image, int32_t step, int32_t width, int32_t height);
using MirrorColumnsKernel = void(uint8_t* image, int32_t step, int32_t width, int32_t height, int32_t bothAxes);
PER_BUILD(MirrorRowsKernel, MirrorRows_8u_AC4);
PER_BUILD(MirrorColumnsKernel, MirrorColumns_8u_AC4);

// Byte k becomes (m[4k + 3] + m[4k] b0) + (m[4k + 2] b2 + m[4k + 1] b1) in single precision, rounded to nearest even.
PRIMITIVE(ApplyColorMatrix, Status(uint8_t* image, int32_t step, int32_t width, int32_t height, const float m[12]));

// Its row kernels take the matrix as four columns of four floats and round by the thread's mode. The interleaved ones
// count elements; the planar ones count pixels, and find source planes 1, 2 and destination planes 1, 2 by their
// distances in bytes from the first plane.
using ColorMatrixKernel = void(const void* src, void* dst, ptrdiff_t count, const float* columns);
using ColorMatrixPlanarKernel = void(const void* src, void* dst, const int32_t* planeOffsets, ptrdiff_t count,
                                     const float* columns);
#define FOR_EACH_COLOR_MATRIX_TYPE(X) X(8u) X(16u) X(16s) X(32f)
#define DECLARE_KERNELS(type)                                \
  PER_BUILD(ColorMatrixKernel, ColorMatrixRow_##type##_C3);  \
  PER_BUILD(ColorMatrixKernel, ColorMatrixRow_##type##_AC4); \
  PER_BUILD(ColorMatrixPlanarKernel, ColorMatrixRow_##type##_P3);
FOR_EACH_COLOR_MATRIX_TYPE(DECLARE_KERNELS)
#undef DECLARE_KERNELS
PER_BUILD(ColorMatrixKernel, ColorMatrixRow_32f_C3_Aligned);
PER_BUILD(ColorMatrixKernel, ColorMatrixRow_32f_C3_Stream);

// The BT.709 transfer curve, which brightens the midtones, and its inverse.
extern const uint8_t gGammaForwardTable[256], gGammaInverseTable[256];
PRIMITIVE_BODIES(GammaForward, Status(uint8_t* image, int32_t step, int32_t width, int32_t height));
DISPATCH(GammaForward, GammaForward_Sse2, GammaForward_Sse2, GammaForward_Ssse3, GammaForward_Ssse3b,
         GammaForward_Sse41, GammaForward_Avx);
PRIMITIVE(GammaInverse, GammaForwardSignature);

// Their kernel, the same for all builds: each colour byte of a run of pixels becomes its table entry.
void LookUpColorBytes(const uint8_t table[256], uint8_t* pixels, ptrdiff_t count);

// Each colour byte becomes (byte + value) / 2^scale, or max(byte - value, 0) / 2^scale, rounded to nearest even and
// saturated. The step is not checked.
PRIMITIVE(AddConstant,
          Status(const uint8_t value[3], uint8_t* image, int32_t step, int32_t width, int32_t height, int32_t scale));
PRIMITIVE(SubtractConstant, AddConstantSignature);

// Their row kernels: for scale 0, for positive scales, for scales down to -7, and for those below. They count bytes,
// and take the value from the first three bytes of `pattern`.
using ConstantInPlaceKernel = void(const uint8_t* pattern, uint8_t* row, ptrdiff_t length);
using ConstantShiftKernel = void(const uint8_t* src, const uint8_t* pattern, uint8_t* dst, ptrdiff_t length,
                                 int32_t shift);
using ConstantSaturateKernel = void(const uint8_t* src, const uint8_t* pattern, uint8_t* dst, ptrdiff_t length);
#define DECLARE_KERNELS(name)                             \
  PER_BUILD(ConstantInPlaceKernel, name##Sat_8u_AC4);     \
  PER_BUILD(ConstantShiftKernel, name##Scaled_8u_AC4);    \
  PER_BUILD(ConstantShiftKernel, name##ShiftLeft_8u_AC4); \
  PER_BUILD(ConstantSaturateKernel, name##Saturate_8u_AC4)
DECLARE_KERNELS(AddConstant);
DECLARE_KERNELS(SubtractConstant);
#undef DECLARE_KERNELS

// Gives every pixel the first three bytes of `pattern`. The step is not checked.
using FillColorBytes = Status(const uint8_t* pattern, uint8_t* image, int32_t step, int32_t width, int32_t height);
PER_BUILD(FillColorBytes, FillColorBytes_8u_AC4);

// Adds normally distributed noise, truncated toward zero, to each colour byte. The same seed gives the same noise; the
// call leaves a new one.
PRIMITIVE(AddNoiseGauss, Status(uint8_t* image, int32_t step, int32_t width, int32_t height, uint8_t mean,
                                uint8_t stdDev, uint32_t* seed));

}  // namespace vantrel
