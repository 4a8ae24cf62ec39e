// The diagnostic log.
#include "effects/log.h"

#include <cstdarg>
#include <cstdio>
#include <mutex>

#include "platform/clock.h"
#include "platform/files.h"

namespace vantrel {
namespace {

constexpr const char* kLogPrefixTable[] = {"     ", "     ", "  *  ", " *** "};
constexpr char kRule[] = "============================================";

constinit std::once_flag gLogOpened;
constinit OutputFile gLogFile;

// One attempt per process. A second thread waits here until the header is written.
void OpenLog() {
  std::call_once(gLogOpened, [] {
    const Path folder = DocumentsFolder() + "/Log Files";
    CreateFolder(folder);
    gLogFile.create(folder + "/Vantrel.log");

    const DateTime now = LocalTime();
    char header[1024];
    snprintf(header, sizeof header, "%s\n%d/%d/%d %d:%d:%d\n%s\n\n", kRule, now.year, now.month, now.day, now.hour,
             now.minute, now.second, kRule);
    gLogFile.write(header);
  });
}

}  // namespace

void Log(LogLevel level, const char* format, ...) {
  OpenLog();
  if (!format) return;

  char message[4100];
  const int prefixLength = snprintf(message, sizeof message, "%s", kLogPrefixTable[level]);
  va_list values;
  va_start(values, format);
  const bool formatted = vsnprintf(message + prefixLength, sizeof message - prefixLength, format, values) >= 0;
  va_end(values);
  if (formatted) gLogFile.write(message);
}

}  // namespace vantrel
