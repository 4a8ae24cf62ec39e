// The allocator's primitives. They exist for SSE2 and SSSE3; the later builds use the SSE2 ones.
#include "primitives/core/memory.h"
#include "primitives/core/numbers.h"
#include "primitives/core/pixels.h"

namespace vantrel {
namespace {

// Wraps MemAllocAligned and MemFreeAligned for callers who count bytes, items or pixels. Byte
// sizes are formed in 64 bits and left to the allocator to refuse. A noise generator is released
// only after its pointer and its tag have passed.
Status freeNoiseGenerator(NoiseGeneratorState* state, NoiseGeneratorTag tag) {
  if (!state) return StatusNullPointer;
  if (load<int32_t>(state) != tag) return StatusBadObject;
  MemFreeAligned(state);
  return StatusOk;
}

}  // namespace

void* IN_BUILD(AllocAligned)(int32_t size) { return MemAllocAligned(size); }
void IN_BUILD(FreeAligned)(void* block) { MemFreeAligned(block); }

int16_t* IN_BUILD(AllocImage16s)(int32_t width, int32_t height, int32_t* step) {
  if (!step) return nullptr;
  const int64_t rowBytes = roundUp(2 * int64_t(width), kBlockAlignment);
  *step = width >= 1 && height >= 1 && fitsInt32(rowBytes) ? int32_t(rowBytes) : 0;
  // A refused size has step 0, so the product is 0 and the allocator gives null. An image of 17 by
  // 10 gets a step of 64 and 640 bytes.
  return static_cast<int16_t*>(MemAllocAligned(int64_t(*step) * height));
}

void* IN_BUILD(MemAllocCount16)(int32_t n) { return MemAllocAligned(2 * int64_t(n)); }
void* IN_BUILD(MemAllocCount32)(int32_t n) { return MemAllocAligned(4 * int64_t(n)); }

Status IN_BUILD(NoiseUniformFree_16s)(NoiseGeneratorState* state) { return freeNoiseGenerator(state, NoiseTag16s); }
Status IN_BUILD(NoiseUniformFree_32f)(NoiseGeneratorState* state) { return freeNoiseGenerator(state, NoiseTag32f); }

}  // namespace vantrel
