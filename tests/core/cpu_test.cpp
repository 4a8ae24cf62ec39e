// The processor queries, on made-up processors and on this one, and the floating-point modes.
#include "primitives/core/cpu.h"

#include "primitives/core/float_modes.h"
#include "tests/support/support.h"

namespace vantrel {
namespace {

using Registers = std::array<uint32_t, 4>;

// The answers to leaves 0, 2 and 4. They are global because a query function gets only registers,
// leaf and subleaf, with no room for a context.
struct Processor {
  uint32_t maxLeaf;
  Registers leaf2;
  std::vector<Registers> leaf4;
} gProcessor;

// Whatever was not set up answers four zeros. In leaf 4 a zero type marks the end of the list of
// caches.
void queryMadeUp(int32_t regs[4], int32_t leaf, int32_t subleaf) {
  Registers answer = {};
  if (leaf == 0) answer[0] = gProcessor.maxLeaf;
  if (leaf == 2) answer = gProcessor.leaf2;
  if (leaf == 4 && size_t(subleaf) < gProcessor.leaf4.size()) answer = gProcessor.leaf4[subleaf];
  memcpy(regs, answer.data(), sizeof answer);
}

// Eight ways of 64-byte lines.
Registers cache(uint32_t type, uint32_t kilobytes) { return {type, 7 << 22 | 63, kilobytes * 2 - 1}; }

// Leaf 4 goes before leaf 2: the first case gives 2048 KB although its leaf 2 holds descriptor 4C,
// worth 12288 KB in the second. The 9000 KB are of type 2, instructions, and do not count. In the
// second case the set top bit voids the fourth register. A failure writes size 0 over the -1.
TEST(LargestCache, OfMadeUpProcessors) {
  const struct {
    Processor processor;
    Status status;
    int32_t kilobytes;
  } cases[] = {
      {{4, {0x4C01}, {cache(1, 32), cache(2, 9000), cache(3, 2048), cache(3, 256)}}, StatusOk, 2048},
      {{2, {0x7901, 0, 0x4C0000, 0x800000EC}, {}}, StatusOk, 12288},
      {{3, {0x0A01}, {}}, StatusCacheUnknown, 0},
      {{2, {0x4C02}, {cache(1, 32)}}, StatusCacheUnknown, 0},
      {{4, {0x4C01}, {}}, StatusCacheUnknown, 0},
      {{13, {}, {}}, StatusCpuUnsupported, 0},
      {{1, {0x4C01}, {}}, StatusCpuUnsupported, 0},
  };
  for (const auto& c : cases) {
    gProcessor = c.processor;
    int32_t size = -1;
    EXPECT_EQ(FindLargestCacheSize(&size, queryMadeUp), c.status);
    EXPECT_EQ(size, c.kilobytes * 1024);
  }
}

TEST(LargestCache, BothDescriptorTablesAgreeFrom512Kilobytes) {
  for (uint32_t descriptor = 1; descriptor < 256; ++descriptor) {
    // The 1 in the first register's low byte is the count of queries, not a descriptor.
    gProcessor = {2, {1, descriptor}, {}};
    const int32_t size = CpuCacheSizeFromDescriptors(gCacheDescriptorTable, queryMadeUp);
    EXPECT_EQ(CacheSizeFromDescriptors(queryMadeUp), size >= 512 * 1024 ? size : -1) << descriptor;
  }
}

TEST(ThisProcessor, IsDescribedAsTheCompilerSeesIt) {
  EXPECT_EQ(CpuHasSsse3(), !!__builtin_cpu_supports("ssse3"));
  EXPECT_EQ(CpuHasSse41(), !!__builtin_cpu_supports("sse4.1"));
  EXPECT_EQ(CpuHasAvx(), !!__builtin_cpu_supports("avx"));
  CpuInfo info = {};
  CpuQueryInfo(&info);
  EXPECT_TRUE(info.mmx && info.sse && info.sse2 && info.has64Bit && CpuHasTsc() && CpuHasDaz());

  int32_t direct, kept;
  EXPECT_EQ(CpuGetLargestCacheSize(nullptr), StatusNullPointer);
  EXPECT_EQ(CpuGetLargestCacheSize(&kept), FindLargestCacheSize(&direct, CpuQueryLeaf));
  EXPECT_EQ(kept, direct);
  EXPECT_EQ(CpuLargestCacheSizeValue(), direct);
}

TEST(FloatModes, TheHostsRoundingComesBack) {
  const HostRounding host(FE_DOWNWARD);
  {
    const RoundToNearestScope scope;
    EXPECT_EQ(CpuGetMxcsr() & kMxcsrRoundingBits, 0);
  }
  EXPECT_EQ(CpuGetMxcsr() & kMxcsrRoundingBits, 0x2000);
  // Truncation must not follow the host's mode, still downward here, which would give -3.
  EXPECT_EQ(CpuTruncX87ToInt(-2.9), -2);
}

TEST(FloatModes, PortableX87Words) {
  const uint32_t saved = CpuGetX87Control(),
                 modes = FloatRoundDown | FloatRoundUp | FloatPrecision53 | FloatPrecision24;
  EXPECT_EQ(CpuSetX87ControlPortable(FloatRoundUp | FloatPrecision53, modes), 0x9021F);
  // The processor's own word: rounding up is 2 in bits 10 and 11, 53 bits of precision is 2 in
  // bits 8 and 9, and 3F masks all six exceptions.
  EXPECT_EQ(CpuGetX87Control() & 0xF3F, 0xA3F);
  CpuRestoreX87Control(saved);

  CpuGetAndClearX87Status();
  // Volatile keeps the division for run time, and long double takes it to the x87 unit, whose
  // status is read next.
  volatile long double zero = 0;
  zero = 1 / zero;
  EXPECT_EQ(CpuClearX87StatusPortable(), FloatDivideByZero);
  EXPECT_EQ(CpuGetX87StatusPortable(), 0);
}

}  // namespace
}  // namespace vantrel
