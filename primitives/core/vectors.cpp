// Vector operations and their kernels. Bytes are moved by the C library, which knows the caches better than we do.
#include "primitives/core/vectors.h"

#include "primitives/core/numbers.h"
#include "primitives/core/pixels.h"

namespace vantrel {
namespace {

// Fills, clears, copies and combines runs of items in two tiers. The kernels take a ptrdiff_t
// count and check nothing. The vector primitives go through checked, which tests the pointers and
// the length, turns n into the kernel's unit and drops what the kernel returns. fill and fold
// reach memory through store and load, so their items need no alignment.
template <class Item>
void* fill(Item item, void* dst, ptrdiff_t items) {
  for (ptrdiff_t i = 0; i < items; ++i) store(static_cast<char*>(dst) + i * sizeof item, item);
  return dst;
}

template <class Item, Item (*Op)(Item, Item)>
void fold(const void* src, void* dst, ptrdiff_t items) {
  for (ptrdiff_t i = 0; i < items; ++i) {
    char* to = static_cast<char*>(dst) + i * sizeof(Item);
    // The destination is both an operand and the result: a source of 3 over a 7 leaves 7 with
    // maxOf and 3 with minOf.
    store(to, Op(load<Item>(to), load<Item>(static_cast<const char*>(src) + i * sizeof(Item))));
  }
}

bool isNull(const void* pointer) { return !pointer; }
// A fill's pattern goes through the same test as the pointers, and 0 is a valid pattern.
bool isNull(uint64_t /*pattern*/) { return false; }

// Checks a call, then runs kernel(args..., n x PerItem): PerItem is an item's size where the kernel counts bytes.
template <int PerItem, class Kernel, class... Args>
Status checked(Kernel kernel, int32_t n, Args... args) {
  // Pointers are tested before the length, so a null pointer with n = 0 gives StatusNullPointer.
  if ((isNull(args) || ...)) return StatusNullPointer;
  if (n < 1) return StatusBadSize;
  // Widened before the product: 2^30 items of 4 bytes make 2^32 bytes, which int32_t can't hold.
  kernel(args..., ptrdiff_t(n) * PerItem);
  return StatusOk;
}

}  // namespace

void* IN_BUILD(MemFill8)(uint8_t pattern, void* dst, ptrdiff_t items) { return fill(pattern, dst, items); }
void* IN_BUILD(MemFill16)(uint16_t pattern, void* dst, ptrdiff_t items) { return fill(pattern, dst, items); }
void* IN_BUILD(MemFill32)(uint32_t pattern, void* dst, ptrdiff_t items) { return fill(pattern, dst, items); }
void* IN_BUILD(MemFill64)(uint64_t pattern, void* dst, ptrdiff_t items) { return fill(pattern, dst, items); }
// _mm_set_epi64x takes the high half first. In memory it is `low` that comes first, in bytes 0 to
// 7 of each item.
void* IN_BUILD(MemFill128)(uint64_t low, uint64_t high, void* dst, ptrdiff_t items) {
  return fill(_mm_set_epi64x(high, low), dst, items);
}

// memset takes a size_t, so `bytes` must not be negative. Calls through checked bring at least 1.
void* IN_BUILD(MemZero)(void* dst, ptrdiff_t bytes) { return memset(dst, 0, bytes); }
void* IN_BUILD(MemCopy)(const void* src, void* dst, ptrdiff_t bytes) { return memcpy(dst, src, bytes); }
// Unlike MemCopy, this allows the two runs to overlap.
void* IN_BUILD(MemMove)(const void* src, void* dst, ptrdiff_t bytes) { return memmove(dst, src, bytes); }

#define DEFINE_FOLD(name, type, op)                                           \
  void IN_BUILD(name##_##type)(const void* src, void* dst, ptrdiff_t items) { \
    fold<Element_##type, op>(src, dst, items);                                \
  }
DEFINE_FOLD(MemMaxInPlace, 8u, maxOf)
DEFINE_FOLD(MemMinInPlace, 8u, minOf)
DEFINE_FOLD(MemMaxInPlace, 16u, maxOf)
DEFINE_FOLD(MemMinInPlace, 16u, minOf)

#define DEFINE_FILL(name, Bits, kernel) \
  Status IN_BUILD(name)(Bits bits, void* dst, int32_t n) { return checked<1>(IN_BUILD(kernel), n, bits, dst); }
DEFINE_FILL(FillVector_32f, uint32_t, MemFill32)
DEFINE_FILL(FillVector_32s, uint32_t, MemFill32)
DEFINE_FILL(FillVector_64f, uint64_t, MemFill64)

Status IN_BUILD(ZeroVector_8u)(void* dst, int32_t n) { return checked<1>(IN_BUILD(MemZero), n, dst); }
// MemZero counts bytes, so 5 items clear 10.
Status IN_BUILD(ZeroVector_16s)(void* dst, int32_t n) { return checked<2>(IN_BUILD(MemZero), n, dst); }

// perItem follows the kernel's unit: MemCopy and MemMove count bytes, so 3 items of 32 bits become
// 12.
#define DEFINE_TRANSFER(name, perItem, kernel)                   \
  Status IN_BUILD(name)(const void* src, void* dst, int32_t n) { \
    return checked<perItem>(IN_BUILD(kernel), n, src, dst);      \
  }
DEFINE_TRANSFER(CopyVector_8u, 1, MemCopy)
DEFINE_TRANSFER(CopyVector_32s, 4, MemCopy)
DEFINE_TRANSFER(MoveVector_16s, 2, MemMove)
DEFINE_TRANSFER(MoveVector_32s, 4, MemMove)
DEFINE_TRANSFER(MaxVectorInPlace_8u, 1, MemMaxInPlace_8u)
DEFINE_TRANSFER(MinVectorInPlace_8u, 1, MemMinInPlace_8u)

#if BUILD_IS(Sse2)
void* MemCopyPlain(const void* src, void* dst, ptrdiff_t bytes) { return MemCopy_Sse2(src, dst, bytes); }
// Neither this name nor MemCopyPlain goes through IN_BUILD, so only one build may define them.
Status CopyVector_32s_X87(const void* src, void* dst, int32_t n) { return checked<4>(MemCopyPlain, n, src, dst); }
#elif BUILD_IS(Avx)
// The large variants forward to this build's ordinary kernels, so both give the same bytes at any
// size.
void* MemFill32Large_Avx(uint32_t pattern, void* dst, ptrdiff_t items) { return MemFill32_Avx(pattern, dst, items); }
void* MemZeroLarge_Avx(void* dst, ptrdiff_t bytes) { return MemZero_Avx(dst, bytes); }
void* MemCopyLarge_Avx(const void* src, void* dst, ptrdiff_t bytes) { return MemCopy_Avx(src, dst, bytes); }
#endif

}  // namespace vantrel
