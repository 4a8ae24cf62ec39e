// Operations on one contiguous run of items at any address: fill, zero, copy, move, maximum and minimum.
#pragma once

#include <cstddef>

#include "primitives/core/build.h"
#include "primitives/core/status.h"

namespace vantrel {

// The checked operations. They refuse a null pointer, then a count n of items below 1.

using FillVector32 = Status(uint32_t bits, void* dst, int32_t n);
using FillVector64 = Status(uint64_t bits, void* dst, int32_t n);
PER_BUILD(FillVector32, FillVector_32f);
PER_BUILD(FillVector32, FillVector_32s);
PER_BUILD(FillVector64, FillVector_64f);

using ZeroVector = Status(void* dst, int32_t n);
PER_BUILD(ZeroVector, ZeroVector_8u);
PER_BUILD(ZeroVector, ZeroVector_16s);

// Only the runs of a move may overlap. Maximum and minimum leave their result in dst.
using VectorToVector = Status(const void* src, void* dst, int32_t n);
PER_BUILD(VectorToVector, CopyVector_8u);
PER_BUILD(VectorToVector, CopyVector_32s);
PER_BUILD(VectorToVector, MoveVector_16s);
PER_BUILD(VectorToVector, MoveVector_32s);
PER_BUILD(VectorToVector, MaxVectorInPlace_8u);
PER_BUILD(VectorToVector, MinVectorInPlace_8u);
VectorToVector CopyVector_32s_X87;

// The kernels behind them. They check nothing; those with a result return dst.

template <class Pattern>
using MemFill = void*(Pattern pattern, void* dst, ptrdiff_t items);
using MemFill128 = void*(uint64_t low, uint64_t high, void* dst, ptrdiff_t items);
PER_BUILD(MemFill<uint8_t>, MemFill8);
PER_BUILD(MemFill<uint16_t>, MemFill16);
PER_BUILD(MemFill<uint32_t>, MemFill32);
PER_BUILD(MemFill<uint64_t>, MemFill64);
PER_BUILD(MemFill128, MemFill128);

using MemZero = void*(void* dst, ptrdiff_t bytes);
PER_BUILD(MemZero, MemZero);

using MemTransfer = void*(const void* src, void* dst, ptrdiff_t bytes);
PER_BUILD(MemTransfer, MemCopy);
PER_BUILD(MemTransfer, MemMove);
MemTransfer MemCopyPlain;

// The AVX build's entries for runs of megabytes.
MemFill<uint32_t> MemFill32Large_Avx;
MemZero MemZeroLarge_Avx;
MemTransfer MemCopyLarge_Avx;

using MemFold = void(const void* src, void* dst, ptrdiff_t items);
PER_BUILD(MemFold, MemMaxInPlace_8u);
PER_BUILD(MemFold, MemMinInPlace_8u);
PER_BUILD(MemFold, MemMaxInPlace_16u);
PER_BUILD(MemFold, MemMinInPlace_16u);

}  // namespace vantrel
