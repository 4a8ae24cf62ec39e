// The aligned allocator that all images and work buffers come from.
#pragma once

#include <cstddef>

#include "primitives/core/build.h"
#include "primitives/core/status.h"

namespace vantrel {

// Where the allocator gets its memory. Only tests change it.
struct AllocHooks {
  void* (*allocate)(size_t size);
  void* (*allocateZeroed)(size_t count, size_t size);
  void* (*reallocate)(void* memory, size_t size);
  void (*release)(void* memory);
};
extern AllocHooks gAllocHooks;

constexpr int32_t kBlockAlignment = 32;

// An uninitialised block at a multiple of 32. Null when memory is short, or the size is below 1 or beyond int32_t:
// callers form sizes in 64 bits and need no test of their own.
void* MemAllocAligned(int64_t size);
// Releases such a block; null is ignored.
void MemFreeAligned(void* block);

TWO_BODY_PRIMITIVE(AllocAligned, void*(int32_t size));
TWO_BODY_PRIMITIVE(FreeAligned, void(void* block));

// A 16-bit image whose rows all start aligned. Stores the step, or 0 for a size that it refuses.
TWO_BODY_PRIMITIVE(AllocImage16s, int16_t*(int32_t width, int32_t height, int32_t* step));

// Blocks of n 16-bit and 32-bit items.
using MemAllocCount = void*(int32_t n);
PER_BUILD(MemAllocCount, MemAllocCount16);
PER_BUILD(MemAllocCount, MemAllocCount32);

// A noise generator is a block whose first field is one of these tags. Its release refuses the other kind.
struct NoiseGeneratorState;
enum NoiseGeneratorTag : int32_t { NoiseTag16s = 36, NoiseTag32f = 37 };
using NoiseUniformFree = Status(NoiseGeneratorState* state);
PER_BUILD(NoiseUniformFree, NoiseUniformFree_16s);
PER_BUILD(NoiseUniformFree, NoiseUniformFree_32f);

namespace {

// The work memory of one call: `count` items, released at the end of the scope. False when there is none to be had.
template <class Item = uint8_t>
class WorkBuffer {
 public:
  explicit WorkBuffer(int64_t count)
      : items(count < 1 || count > INT32_MAX ? nullptr : static_cast<Item*>(MemAllocAligned(count * sizeof(Item)))) {}
  ~WorkBuffer() { MemFreeAligned(items); }
  WorkBuffer(const WorkBuffer&) = delete;
  WorkBuffer& operator=(const WorkBuffer&) = delete;

  explicit operator bool() const { return items != nullptr; }
  Item* data() const { return items; }

 private:
  Item* items;
};

}  // namespace
}  // namespace vantrel
