// The diagnostic log: "Log Files/Vantrel.log" in the user's documents folder, made anew by a process's first message.
#pragma once

#include <cstdint>

namespace vantrel {

enum LogLevel : int32_t { LogDetail, LogInfo, LogWarning, LogError };

// Writes the level's prefix and the text, cut to 4094 characters, without a line feed. Failures are silent.
[[gnu::format(printf, 2, 3)]] void Log(LogLevel level, const char* format, ...);

}  // namespace vantrel
