// The system's clocks.
#include "platform/clock.h"

#include <ctime>

namespace vantrel {

uint32_t TickCount() { return uint32_t(PerformanceCounter() / 1'000'000); }

uint64_t PerformanceCounter() {
  timespec now;
  clock_gettime(CLOCK_MONOTONIC, &now);
  return uint64_t(now.tv_sec) * 1'000'000'000 + now.tv_nsec;
}

DateTime LocalTime() {
  const time_t now = time(nullptr);
  tm local = {};
  localtime_r(&now, &local);
  return {local.tm_year + 1900, local.tm_mon + 1, local.tm_mday, local.tm_hour, local.tm_min, local.tm_sec};
}

}  // namespace vantrel
