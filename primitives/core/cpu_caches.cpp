// The size of the processor's largest cache: from leaf 4 where there is one, else from the descriptors of leaf 2.
#include <atomic>

#include "primitives/core/cpu.h"
#include "primitives/core/numbers.h"

namespace vantrel {
namespace {

constexpr uint32_t kKB = 1024, kMB = 1024 * kKB;

// Two threads that ask at the same moment store the same values. The status is stored last.
constexpr int32_t kNotAsked = 1;
std::atomic<int32_t> gCacheSizeStatus = kNotAsked;
std::atomic<int32_t> gLargestCacheSize = 0;

struct Leaf {
  Leaf(LeafQuery* query, int32_t leaf, int32_t subleaf = 0) { query(regs, leaf, subleaf); }
  uint32_t bits(int reg, int first, int count) const { return uint32_t(regs[reg]) >> first & ((1u << count) - 1); }
  int32_t regs[4];
};

// The low byte of leaf 2 counts the queries that its descriptors need. We make one.
bool holdsDescriptors(const Leaf& leaf2) { return leaf2.bits(0, 0, 8) == 1; }

bool namesCache(const Leaf& leaf2, uint8_t descriptor) {
  for (int byte = 1; byte < 16; ++byte) {
    const bool registerIsValid = leaf2.regs[byte / 4] >= 0;
    if (registerIsValid && leaf2.bits(byte / 4, byte % 4 * 8, 8) == descriptor) return true;
  }
  return false;
}

template <class Entry>
const Entry* firstNamedCache(const Entry* table, LeafQuery* query) {
  const Leaf leaf2(query, 2);
  if (!holdsDescriptors(leaf2)) return nullptr;
  for (const Entry* entry = table; entry->descriptor != 0; ++entry) {
    if (namesCache(leaf2, entry->descriptor)) return entry;
  }
  return nullptr;
}

constexpr uint32_t kNoCache = 0, kInstructionCache = 2;
uint32_t cacheType(const Leaf& leaf4) { return leaf4.bits(0, 0, 5); }

int32_t largestCacheOfLeaf4(LeafQuery* query) {
  int32_t largest = 0;
  for (int32_t subleaf = 0; subleaf < 32; ++subleaf) {
    const Leaf cache(query, 4, subleaf);
    if (cacheType(cache) == kNoCache) break;
    if (cacheType(cache) == kInstructionCache) continue;
    const uint32_t ways = cache.bits(1, 22, 10) + 1, partitions = cache.bits(1, 12, 10) + 1;
    const uint32_t lineSize = cache.bits(1, 0, 12) + 1, sets = uint32_t(cache.regs[2]) + 1;
    largest = maxOf(largest, int32_t(ways * partitions * lineSize * sets));
  }
  return largest;
}

}  // namespace

const CacheDescriptor gCacheDescriptorTable[] = {
    {0xEC, 24 * kMB},  {0xEB, 18 * kMB},  {0x4D, 16 * kMB},  {0xEA, 12 * kMB},
    {0x4C, 12 * kMB},  {0xE4, 8 * kMB},   {0xDE, 8 * kMB},   {0x4B, 8 * kMB},
    {0x47, 8 * kMB},   {0x4E, 6 * kMB},   {0x4A, 6 * kMB},   {0xE3, 4 * kMB},
    {0xDD, 4 * kMB},   {0xD8, 4 * kMB},   {0x49, 4 * kMB},   {0x29, 4 * kMB},
    {0x46, 4 * kMB},   {0x48, 3 * kMB},   {0xE2, 2 * kMB},   {0xDC, 2 * kMB},
    {0xD7, 2 * kMB},   {0xD2, 2 * kMB},   {0x25, 2 * kMB},   {0x7D, 2 * kMB},
    {0x85, 2 * kMB},   {0x45, 2 * kMB},   {0xD6, 1 * kMB},   {0xD1, 1 * kMB},
    {0x23, 1 * kMB},   {0x87, 1 * kMB},   {0x7C, 1 * kMB},   {0x78, 1 * kMB},
    {0x84, 1 * kMB},   {0x44, 1 * kMB},   {0xD0, 512 * kKB}, {0x22, 512 * kKB},
    {0x7B, 512 * kKB}, {0x80, 512 * kKB}, {0x86, 512 * kKB}, {0x3E, 512 * kKB},
    {0x7F, 512 * kKB}, {0x83, 512 * kKB}, {0x43, 512 * kKB}, {0x3D, 384 * kKB},
    {0x21, 256 * kKB}, {0x7A, 256 * kKB}, {0x82, 256 * kKB}, {0x3C, 256 * kKB},
    {0x3F, 256 * kKB}, {0x42, 256 * kKB}, {0x3A, 192 * kKB}, {0x79, 128 * kKB},
    {0x39, 128 * kKB}, {0x3B, 128 * kKB}, {0x41, 128 * kKB}, {0, 0}};

const PackedCacheDescriptor kCacheDescriptorSizeTable[] = {
    {0xEC, 0xC3}, {0xEB, 0x93}, {0x4D, 0x16}, {0xEA, 0x34}, {0x4C, 0x34}, {0xE4, 0x15}, {0xDE, 0x15}, {0x4B, 0x15},
    {0x47, 0x15}, {0x4E, 0x33}, {0x4A, 0x33}, {0xE3, 0x14}, {0xDD, 0x14}, {0xD8, 0x14}, {0x49, 0x14}, {0x29, 0x14},
    {0x46, 0x14}, {0x48, 0x32}, {0xE2, 0x13}, {0xDC, 0x13}, {0xD7, 0x13}, {0xD2, 0x13}, {0x25, 0x13}, {0x7D, 0x13},
    {0x85, 0x13}, {0x45, 0x13}, {0xD6, 0x12}, {0xD1, 0x12}, {0x23, 0x12}, {0x87, 0x12}, {0x7C, 0x12}, {0x78, 0x12},
    {0x84, 0x12}, {0x44, 0x12}, {0xD0, 0x11}, {0x22, 0x11}, {0x7B, 0x11}, {0x80, 0x11}, {0x86, 0x11}, {0x3E, 0x11},
    {0x7F, 0x11}, {0x83, 0x11}, {0x43, 0x11}, {0, 0}};

bool CpuDescribesCaches(LeafQuery* query) {
  return holdsDescriptors(Leaf(query, 2)) || cacheType(Leaf(query, 4)) != kNoCache;
}

int32_t CpuCacheSizeFromDescriptors(const CacheDescriptor* table, LeafQuery* query) {
  const CacheDescriptor* cache = firstNamedCache(table, query);
  return cache ? int32_t(cache->size) : -1;
}

int32_t CacheSizeFromDescriptors(LeafQuery* query) {
  const PackedCacheDescriptor* cache = firstNamedCache(kCacheDescriptorSizeTable, query);
  return cache ? (cache->sizeCode >> 4) << (18 + (cache->sizeCode & 15)) : -1;
}

Status FindLargestCacheSize(int32_t* size, LeafQuery* query) {
  *size = 0;
  const int32_t maxLeaf = Leaf(query, 0).regs[0];
  if (maxLeaf < 2 || !CpuDescribesCaches(query)) return StatusCpuUnsupported;
  const int32_t found =
      maxLeaf < 4 ? CpuCacheSizeFromDescriptors(gCacheDescriptorTable, query) : largestCacheOfLeaf4(query);
  if (found < 1) return StatusCacheUnknown;
  *size = found;
  return StatusOk;
}

Status CpuGetLargestCacheSize(int32_t* size) {
  if (!size) return StatusNullPointer;
  if (gCacheSizeStatus == kNotAsked) {
    const Status status = FindLargestCacheSize(size, CpuQueryLeaf);
    gLargestCacheSize = *size;
    gCacheSizeStatus = status;
  }
  *size = gLargestCacheSize;
  return Status(gCacheSizeStatus.load());
}

int32_t CpuLargestCacheSizeValue() {
  int32_t size;
  CpuGetLargestCacheSize(&size);
  return size;
}

}  // namespace vantrel
