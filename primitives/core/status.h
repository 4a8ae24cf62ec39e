// What a primitive returns: 0 for success, a negative code for a refused call, which has changed no pixel, and a
// positive one for a valid call that did nothing or only a part of its work.
#pragma once

#include <cstdint>

namespace vantrel {

enum Status : int32_t {
  StatusOk = 0,

  StatusEmptyDestination = 1,  // a resize's destination rectangle is empty after rounding
  StatusRoiOutside = 29,       // the source region starts outside the source image
  StatusNoRows = 30,           // the warped region covers no destination row
  StatusCpuUnsupported = 36,   // the processor doesn't describe its caches in the standard leaves
  StatusCacheUnknown = 37,     // it does, but no size was found
  StatusFlagIgnored = 46,      // the antialiasing flag means nothing in this mode; the work is done

  StatusBadArgument = -5,  // a border type or a pair of thresholds
  StatusBadSize = -6,
  StatusNullPointer = -8,
  StatusNoMemory = -9,
  StatusBadStep = -14,
  StatusBadObject = -17,  // a state object with the wrong tag
  StatusBadAxis = -21,
  StatusBadInterpolation = -22,
  StatusBadResizeFactor = -23,
  StatusBadMaskSize = -33,
  StatusBadAnchor = -34,
  StatusDivisorZero = -51,
  StatusBadChannels = -53,
  StatusBadLevels = -54,
  StatusBadNoiseAmount = -55,
  StatusBadTransform = -56,      // singular, degenerate or not finite
  StatusRoiTooSmall = -57,       // a warp's clipped source region is narrower or lower than 2 pixels
  StatusBadStepMultiple = -108,  // an odd step of a 16-bit image
  StatusBadNoiseLevel = -125,
};

}  // namespace vantrel
