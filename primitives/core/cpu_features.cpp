// The processor's feature bits.
#include <cpuid.h>
#include <x86intrin.h>

#include "primitives/core/cpu.h"
#include "primitives/core/pixels.h"

namespace vantrel {
namespace {

enum Register { A, B, C, D };

uint32_t readLeaf(uint32_t leaf, Register which) {
  int32_t regs[4];
  CpuQueryLeaf(regs, int32_t(leaf), 0);
  return regs[which];
}

int32_t readBits(uint32_t leaf, Register which, int first, int count = 1) {
  return readLeaf(leaf, which) >> first & ((1u << count) - 1);
}

bool hasOsxsaveBit() { return readBits(1, C, 27); }
bool hasAvxBit() { return readBits(1, C, 28); }

[[gnu::target("xsave")]] bool systemSavesVectorRegisters() { return (_xgetbv(0) & 6) == 6; }

}  // namespace

void CpuQueryLeaf(int32_t regs[4], int32_t leaf, int32_t subleaf) {
  __cpuid_count(leaf, subleaf, regs[A], regs[B], regs[C], regs[D]);
}

bool CpuHasCpuid() { return true; }  // every 64-bit processor has it
int32_t CpuMaxLeaf() { return readLeaf(0, A); }

bool CpuHasTsc() { return readBits(1, D, 4); }
bool CpuHasMmx() { return readBits(1, D, 23); }
bool CpuHasSse() { return readBits(1, D, 25); }
bool CpuHasSse2() { return readBits(1, D, 26); }
bool CpuHasHtt() { return readBits(1, D, 28) && readBits(1, B, 16, 8) > 1; }
bool CpuHasSse3() { return readBits(1, C, 0); }
bool CpuHasSsse3() { return readBits(1, C, 9); }
bool CpuHasSse41() { return readBits(1, C, 19); }
bool CpuHasSse42() { return readBits(1, C, 20); }
bool CpuHasMovbe() { return readBits(1, C, 22); }
bool CpuHasAvx() { return hasOsxsaveBit() && hasAvxBit() && systemSavesVectorRegisters(); }
bool CpuHas64Bit() { return readLeaf(0x80000000, A) >= 0x80000001 && readBits(0x80000001, D, 29); }

bool CpuHasDaz() {
  constexpr int kMxcsrMaskOffset = 28, kDazBit = 0x40;
  alignas(16) uint8_t state[512] = {};
  _fxsave(state);
  return load<uint32_t>(state + kMxcsrMaskOffset) & kDazBit;
}

int32_t CpuCoresPerPackage() { return CpuMaxLeaf() < 4 ? 1 : readBits(4, A, 26, 6) + 1; }
uint64_t CpuReadTsc() { return __rdtsc(); }

int32_t CpuQueryInfo(CpuInfo* info) {
  info->family = readBits(1, A, 8, 4);
  info->stepping = readBits(1, A, 0, 4);
  info->model = readBits(1, A, 4, 4);
  info->processorType = readBits(1, A, 12, 2);
  info->featureBits = readLeaf(1, D);
  info->descriptorsA = readLeaf(2, A);
  info->descriptorsD = readLeaf(2, D);
  info->mmx = CpuHasMmx();
  info->sse = CpuHasSse();
  info->sse2 = CpuHasSse2();
  info->htt = CpuHasHtt();
  info->sse3 = CpuHasSse3();
  info->has64Bit = CpuHas64Bit();
  info->ssse3 = CpuHasSsse3();
  info->coresPerPackage = CpuCoresPerPackage();
  info->sse41 = CpuHasSse41();
  info->sse42 = CpuHasSse42();
  info->extendedFamily = readBits(1, A, 20, 8);
  info->extendedModel = readBits(1, A, 16, 4);
  info->movbe = CpuHasMovbe();
  info->avx = hasAvxBit();
  info->osxsave = hasOsxsaveBit();
  return info->descriptorsA;
}

}  // namespace vantrel
