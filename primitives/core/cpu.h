// What the processor says about itself: its features and its largest cache. No build is ever chosen from it.
#pragma once

#include <cstdint>

#include "primitives/core/status.h"

namespace vantrel {

// The identification instruction. regs receives its four result registers a, b, c, d.
using LeafQuery = void(int32_t regs[4], int32_t leaf, int32_t subleaf);
LeafQuery CpuQueryLeaf;
bool CpuHasCpuid();
int32_t CpuMaxLeaf();

// Features

bool CpuHasTsc();
bool CpuHasMmx();
bool CpuHasSse();
bool CpuHasSse2();
bool CpuHasHtt();  // several logical processors in the package
bool CpuHasSse3();
bool CpuHasSsse3();
bool CpuHasSse41();
bool CpuHasSse42();
bool CpuHasMovbe();
bool CpuHasAvx();  // and the operating system saves its registers
bool CpuHas64Bit();
bool CpuHasDaz();  // denormal inputs can be read as zero
int32_t CpuCoresPerPackage();
uint64_t CpuReadTsc();

struct CpuInfo {
  int32_t family, stepping, model, processorType;
  int32_t featureBits;                 // leaf 1, register d
  int32_t descriptorsA, descriptorsD;  // leaf 2
  int32_t mmx, reserved, sse, sse2, htt, sse3, has64Bit, ssse3, coresPerPackage, sse41, sse42;
  int32_t extendedFamily, extendedModel, movbe, avx, osxsave;
};
// Fills all fields but `reserved` and returns descriptorsA.
int32_t CpuQueryInfo(CpuInfo* info);

// Caches. The functions that take a LeafQuery describe whichever processor answers it.

// The size in bytes of the largest data cache, or 0 with StatusCpuUnsupported or StatusCacheUnknown.
Status FindLargestCacheSize(int32_t* size, LeafQuery* query);
// The same for this processor, which is asked once per process.
Status CpuGetLargestCacheSize(int32_t* size);
int32_t CpuLargestCacheSizeValue();

bool CpuDescribesCaches(LeafQuery* query = CpuQueryLeaf);

// Leaf 2 names caches by one-byte descriptors. Tables list them largest first and end with {0, 0}.
struct CacheDescriptor {
  uint32_t descriptor, size;
};
extern const CacheDescriptor gCacheDescriptorTable[56];

// The size of the first entry that leaf 2 names, or -1.
int32_t CpuCacheSizeFromDescriptors(const CacheDescriptor* table, LeafQuery* query = CpuQueryLeaf);

// The caches of 512 KB and more, in two bytes each: size = (sizeCode >> 4) << (18 + (sizeCode & 15)).
struct PackedCacheDescriptor {
  uint8_t descriptor, sizeCode;
};
extern const PackedCacheDescriptor kCacheDescriptorSizeTable[44];

// The largest of these that leaf 2 names, or -1. Asks the processor anew on every call.
int32_t CacheSizeFromDescriptors(LeafQuery* query = CpuQueryLeaf);

}  // namespace vantrel
