// Aligned blocks. The address that the hook gave lies just below the block, so the allocator keeps no state.
#include "primitives/core/memory.h"

#include <cstdlib>

#include "primitives/core/pixels.h"

namespace vantrel {

constinit AllocHooks gAllocHooks = {malloc, calloc, realloc, free};

void* MemAllocAligned(int64_t size) {
  if (size < 1 || size > INT32_MAX) return nullptr;
  auto* raw = static_cast<uint8_t*>(gAllocHooks.allocate(size + sizeof(void*) + kBlockAlignment));
  if (!raw) return nullptr;
  uint8_t* block = alignUp(raw + sizeof(void*), kBlockAlignment);
  store<void*>(block - sizeof(void*), raw);
  return block;
}

void MemFreeAligned(void* block) {
  if (block) gAllocHooks.release(load<void*>(static_cast<uint8_t*>(block) - sizeof(void*)));
}

WorkMemory::WorkMemory() : block(nullptr), bytes(0) {}
WorkMemory::~WorkMemory() { release(); }

void WorkMemory::release() {
  MemFreeAligned(block);
  block = nullptr;
}

void* WorkMemory::resize(int64_t size) {
  if (block && size == bytes) return block;
  release();
  bytes = size;
  return block = MemAllocAligned(size);
}

}  // namespace vantrel
