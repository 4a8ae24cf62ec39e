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

// The owner of one block. It asks the allocator only when another size is wanted than the one it has.
// Its members are out of line or always inlined, so that no build leaves a copy of one for the others.
class WorkMemory {
 public:
  WorkMemory();
  ~WorkMemory();
  WorkMemory(const WorkMemory&) = delete;
  WorkMemory& operator=(const WorkMemory&) = delete;

  // Room for `count` items, until the next call. Null, and no block, where MemAllocAligned gives null.
  template <class Item = uint8_t>
  [[gnu::always_inline]] Item* take(int64_t count) {
    return static_cast<Item*>(resize(count < 1 || count > INT32_MAX ? 0 : count * sizeof(Item)));
  }
  [[gnu::always_inline]] void* data() const { return block; }
  void release();

 private:
  void* resize(int64_t size);

  void* block;
  int64_t bytes;
};

// A primitive gets its work memory anew in every call. That won't do for a caller who goes through an image in bands:
// a later band might fail when the earlier ones are written. So the window filters have a twin, <name>With, whose
// first argument is memory that the caller keeps. What it takes doesn't depend on the height: once one band has been
// filtered, no other can fail.
#define PRIMITIVE_WITH_TWIN(name, ...) \
  PRIMITIVE(name, __VA_ARGS__);        \
  PRIMITIVE(name##With, Twin<name##Signature>)

// The signature of a twin, from that of its primitive.
template <class Signature>
struct TwinOf;
template <class... Args>
struct TwinOf<Status(Args...)> {
  using Type = Status(WorkMemory& work, Args...);
};
template <class Signature>
using Twin = typename TwinOf<Signature>::Type;

}  // namespace vantrel
