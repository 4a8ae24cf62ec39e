// Reading and writing the floating-point control registers.
#include "primitives/core/float_modes.h"

#include <cmath>
#include <span>

#include "primitives/core/numbers.h"

namespace vantrel {
namespace {

uint32_t replaceBits(uint32_t old, uint32_t value, uint32_t mask) { return (old & ~mask) | (value & mask); }

// Where the x87 unit keeps each bit of the portable encoding.
struct BitPair {
  uint32_t portable, x87;
};
constexpr BitPair kExceptionBits[] = {{FloatInvalid, 0x01},  {FloatDenormal, 0x02},  {FloatDivideByZero, 0x04},
                                      {FloatOverflow, 0x08}, {FloatUnderflow, 0x10}, {FloatInexact, 0x20}};
constexpr BitPair kModeBits[] = {{FloatRoundDown, 0x400}, {FloatRoundUp, 0x800}, {FloatInfinityControl, 0x1000}};
constexpr uint32_t kX87Precision24 = 0, kX87Precision53 = 0x200, kX87Precision64 = 0x300;

uint32_t toPortable(uint32_t word, std::span<const BitPair> pairs) {
  uint32_t bits = 0;
  for (const BitPair& pair : pairs) bits |= word & pair.x87 ? pair.portable : 0;
  return bits;
}

uint32_t toX87(uint32_t bits, std::span<const BitPair> pairs) {
  uint32_t word = 0;
  for (const BitPair& pair : pairs) word |= bits & pair.portable ? pair.x87 : 0;
  return word;
}

uint32_t controlToPortable(uint32_t word) {
  const uint32_t bits = toPortable(word, kExceptionBits) | toPortable(word, kModeBits);
  switch (word & kX87Precision64) {
    case kX87Precision24: return bits | FloatPrecision24;
    case kX87Precision53: return bits | FloatPrecision53;
    default: return bits;
  }
}

uint32_t controlToX87(uint32_t bits) {
  const uint32_t word = toX87(bits, kExceptionBits) | toX87(bits, kModeBits);
  if (bits & FloatPrecision24) return word | kX87Precision24;
  return word | (bits & FloatPrecision53 ? kX87Precision53 : kX87Precision64);
}

}  // namespace

uint32_t CpuGetMxcsr() { return _mm_getcsr(); }
void CpuRestoreMxcsr(uint32_t saved) { _mm_setcsr(saved); }

uint32_t CpuSetMxcsrBits(uint32_t value, uint32_t mask) {
  const uint32_t old = CpuGetMxcsr(), wanted = replaceBits(old, value, mask);
  if (wanted != old) CpuRestoreMxcsr(wanted);
  return old;
}

uint32_t CpuSetRoundingMode(uint32_t roundingBits) { return CpuSetMxcsrBits(roundingBits, kMxcsrRoundingBits); }
uint32_t CpuResetMxcsr() { return CpuSetMxcsrBits(0x1F80, ~0u); }

uint32_t CpuGetX87Control() {
  uint16_t word;
  asm volatile("fnstcw %0" : "=m"(word));
  return word;
}

void CpuRestoreX87Control(uint32_t saved) {
  const uint16_t word = saved;
  asm volatile("fldcw %0" : : "m"(word));
}

uint32_t CpuSetX87ControlIfDiffers(uint32_t value, uint32_t mask) {
  const uint32_t old = CpuGetX87Control(), wanted = replaceBits(old, value, mask);
  if (wanted != old) CpuRestoreX87Control(wanted);
  return old;
}

uint32_t CpuSetX87ControlBits(uint32_t value, uint32_t mask) { return CpuSetX87ControlIfDiffers(value, mask); }

uint32_t CpuGetX87Status() {
  uint16_t word;
  asm volatile("fnstsw %0" : "=m"(word));
  return word;
}

uint32_t CpuGetAndClearX87Status() {
  const uint32_t word = CpuGetX87Status();
  asm volatile("fnclex");
  return word;
}

uint32_t CpuGetX87StatusPortable() { return toPortable(CpuGetX87Status(), kExceptionBits); }
uint32_t CpuClearX87StatusPortable() { return toPortable(CpuGetAndClearX87Status(), kExceptionBits); }

uint32_t CpuSetX87ControlPortable(uint32_t value, uint32_t mask) {
  const uint32_t bits = replaceBits(controlToPortable(CpuGetX87Control()), value, mask);
  CpuRestoreX87Control(controlToX87(bits));
  return bits;
}

int32_t CpuTruncX87ToInt(double value) { return truncateToInt(value); }

bool CpuIsNan(double value) { return std::isnan(value); }
bool CpuIsFinite(double value) { return std::isfinite(value); }

}  // namespace vantrel
