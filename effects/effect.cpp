// How effects answer a frame that they can't work on.
#include "effects/effect.h"

#include "effects/log.h"

namespace vantrel {

int32_t RefuseFrame(const char* logName, const uint8_t* pixels, int32_t width, int32_t height) {
  if (!logName) return 0;
  if (!pixels) {
    Log(LogError, "%s Effect Src == NULL ", logName);
  } else {
    Log(LogError, "%s Effect Width = %d Height =%d", logName, width, height);
  }
  return -1;
}

}  // namespace vantrel
