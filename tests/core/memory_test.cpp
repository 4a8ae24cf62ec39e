// The aligned allocator.
#include "primitives/core/memory.h"

#include "tests/support/support.h"

namespace vantrel {
namespace {

// The hook's address steps through all 32 remainders. The variables are static because the hooks
// are lambdas without captures. The hooks are put back at the end, which EXPECT, unlike ASSERT,
// lets a failing run reach.
TEST(Allocator, AlignsWhateverTheHookGivesAndReturnsThatAddress) {
  alignas(32) static uint8_t arena[256];
  static uint8_t *given, *released;
  static size_t asked;
  const AllocHooks saved = gAllocHooks;
  gAllocHooks.allocate = [](size_t size) -> void* { return asked = size, given; };
  gAllocHooks.release = [](void* memory) { released = static_cast<uint8_t*>(memory); };
  for (given = arena; given < arena + 32; ++given) {
    auto* block = static_cast<uint8_t*>(AllocAligned(100));
    EXPECT_EQ(asked, 140);
    EXPECT_EQ(uintptr_t(block) % 32, 0);
    // With remainder 24 the block starts 8 bytes on; with 25 it starts 39 on, and 39 + 100 still
    // fits in 140.
    EXPECT_TRUE(block - given >= 8 && block - given <= 39);
    FreeAligned(block);
    EXPECT_EQ(released, given);
  }
  gAllocHooks = saved;
}

// Some sizes look small once they wrap: 2^32 + 16 becomes 16 in 32 bits, and 2^61 + 1 doubles
// become 8 bytes in 64.
TEST(Allocator, NeverPassesOnASizeThatDoesNotFit) {
  const AllocationWatch watch;
  for (const int64_t size : {0L, -5L, 1L << 31, (1L << 32) + 16}) EXPECT_EQ(MemAllocAligned(size), nullptr);
  EXPECT_EQ(MemAllocCount16_Sse2(1 << 30), nullptr);
  EXPECT_EQ(MemAllocCount32_Ssse3((1 << 30) + 1), nullptr);
  EXPECT_EQ(WorkMemory().take<double>((1L << 61) + 1), nullptr);
  MemFreeAligned(nullptr);
  EXPECT_TRUE(watch.requests.empty());
}

// Rows are padded to 32 bytes: 100 pixels take 200, so the step is 224. The last case reports its
// step although 2049 such rows exceed 2^32 bytes and nothing is requested.
TEST(Allocator, Images16sHaveAlignedRows) {
  const struct {
    int32_t width, height, step;
    std::vector<size_t> requests;
  } cases[] = {{1, 1, 32, {32}}, {100, 10, 224, {2240}}, {0, 10, 0, {}},
               {10, -1, 0, {}},  {INT32_MAX, 1, 0, {}},  {1 << 20, 2049, 1 << 21, {}}};
  for (const auto& c : cases) {
    const AllocationWatch watch;
    int32_t step = -1;
    FreeAligned(AllocImage16s(c.width, c.height, &step));
    EXPECT_EQ(step, c.step);
    EXPECT_EQ(watch.requests, c.requests);
  }
  EXPECT_EQ(AllocImage16s(1, 1, nullptr), nullptr);
}

TEST(Allocator, NoiseGeneratorsAreReleasedOnlyAsWhatTheyAre) {
  const AllocationWatch watch;
  // Only the tag exists in this block of four bytes, so the calls below may read no other state.
  auto* generator = reinterpret_cast<NoiseGeneratorState*>(new (MemAllocCount32_Sse2(1)) int32_t(NoiseTag16s));
  EXPECT_EQ(NoiseUniformFree_16s_Sse2(nullptr), StatusNullPointer);
  EXPECT_EQ(NoiseUniformFree_32f_Sse2(generator), StatusBadObject);
  EXPECT_EQ(watch.liveBlocks, 1);
  EXPECT_EQ(NoiseUniformFree_16s_Sse2(generator), StatusOk);
  EXPECT_EQ(watch.liveBlocks, 0);
}

TEST(Dispatch, TablesHoldTheirBuilds) {
  EXPECT_EQ(gBuildIndex, 0);
  for (int slot = 0; slot < 6; ++slot) {
    EXPECT_EQ(FreeAligned.slots[slot], slot / 2 == 1 ? FreeAligned_Ssse3 : FreeAligned_Sse2);
  }
}

}  // namespace
}  // namespace vantrel
