// The calling thread's floating-point state: the SSE control register (MXCSR) and the x87 control and status words.
#pragma once

#include <cstdint>

namespace vantrel {

constexpr uint32_t kMxcsrRoundingBits = 0x6000;  // 0 is round to nearest

// The setters return the old value.
uint32_t CpuGetMxcsr();
uint32_t CpuSetMxcsrBits(uint32_t value, uint32_t mask);
uint32_t CpuSetRoundingMode(uint32_t roundingBits);
uint32_t CpuResetMxcsr();  // round to nearest, all exceptions masked
void CpuRestoreMxcsr(uint32_t saved);

uint32_t CpuGetX87Control();
uint32_t CpuSetX87ControlBits(uint32_t value, uint32_t mask);
uint32_t CpuSetX87ControlIfDiffers(uint32_t value, uint32_t mask);
void CpuRestoreX87Control(uint32_t saved);
uint32_t CpuGetX87Status();
uint32_t CpuGetAndClearX87Status();

// The x87 words in an encoding that doesn't depend on the processor.
enum PortableFloatBits : uint32_t {
  FloatInexact = 0x01,
  FloatUnderflow = 0x02,
  FloatOverflow = 0x04,
  FloatDivideByZero = 0x08,
  FloatInvalid = 0x10,
  FloatDenormal = 0x80000,
  FloatRoundDown = 0x100,  // both together: toward zero
  FloatRoundUp = 0x200,
  FloatPrecision53 = 0x10000,  // neither: 64 bits
  FloatPrecision24 = 0x20000,
  FloatInfinityControl = 0x40000,
};
uint32_t CpuGetX87StatusPortable();
uint32_t CpuClearX87StatusPortable();
uint32_t CpuSetX87ControlPortable(uint32_t value, uint32_t mask);  // returns the new value

// Toward zero whatever the rounding mode; INT32_MIN for what doesn't fit.
int32_t CpuTruncX87ToInt(double value);

bool CpuIsNan(double value);
bool CpuIsFinite(double value);

namespace {

// Rounds to nearest until the end of the scope, whatever mode the host's thread is in.
class RoundToNearestScope {
 public:
  RoundToNearestScope() : hostRounding(CpuSetRoundingMode(0) & kMxcsrRoundingBits) {}
  ~RoundToNearestScope() { CpuSetRoundingMode(hostRounding); }
  RoundToNearestScope(const RoundToNearestScope&) = delete;
  RoundToNearestScope& operator=(const RoundToNearestScope&) = delete;

 private:
  uint32_t hostRounding;
};

}  // namespace
}  // namespace vantrel
