// The system's clocks.
#pragma once

#include <cstdint>

namespace vantrel {

// Milliseconds since some moment in the past. The count wraps after 49 days; differences stay right.
uint32_t TickCount();

// The same clock at its finest, in nanoseconds.
uint64_t PerformanceCounter();

struct DateTime {
  int32_t year, month, day, hour, minute, second;
};
DateTime LocalTime();

}  // namespace vantrel
