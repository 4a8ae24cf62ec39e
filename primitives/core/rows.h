// Copies and fills of one image row. They check nothing, need no alignment, and their runs must not overlap.
// `nonTemporal` is a hint that the destination won't be read soon; it never changes a byte.
#pragma once

#include <cstddef>

#include "primitives/core/build.h"

namespace vantrel {

using RowCopy = void(const uint8_t* src, uint8_t* dst, ptrdiff_t count);
PER_BUILD(RowCopy, CopyColorBytes_8u_AC4);   // three of every four bytes; counts bytes
PER_BUILD(RowCopy, CopyColorWords_16u_AC4);  // three of every four 16-bit words; counts words
PER_BUILD(RowCopy, SpreadBytesToC4);         // dst[4 i] = src[i]
PER_BUILD(RowCopy, GatherBytesFromC4);       // dst[i] = src[4 i]

using RowBlockCopy = void(const uint8_t* src, uint8_t* dst, ptrdiff_t bytes, int32_t nonTemporal);
PER_BUILD(RowBlockCopy, CopyBlock);

// A pattern starts with the element to repeat. The number in a name is the element's size in bytes, except that
// FillPattern16 takes sixteen copies of one byte.
using RowFill = void(const uint8_t* pattern, uint8_t* dst, ptrdiff_t bytes, int32_t nonTemporal);
PER_BUILD(RowFill, FillPattern16);
PER_BUILD(RowFill, FillElements2);
PER_BUILD(RowFill, FillElements3);
PER_BUILD(RowFill, FillElements4);
PER_BUILD(RowFill, FillElements6);
PER_BUILD(RowFill, FillElements8);
PER_BUILD(RowFill, FillElements12);
PER_BUILD(RowFill, FillElements16);

// Only elements whose mask byte is not 0 are written: from the same place of a source row, or from a pattern.
using MaskedRow = void(const uint8_t* src, uint8_t* dst, ptrdiff_t elements, const uint8_t* mask);
#define FOR_EACH_MASKED_SIZE(X) X(1) X(2) X(3) X(4) X(6) X(12)
#define DECLARE_MASKED(size)              \
  PER_BUILD(MaskedRow, CopyMasked##size); \
  PER_BUILD(MaskedRow, FillMasked##size);
FOR_EACH_MASKED_SIZE(DECLARE_MASKED)
#undef DECLARE_MASKED

}  // namespace vantrel
