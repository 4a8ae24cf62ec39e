// The levels-and-dither primitive: checks, and the choice of worker.
#include "primitives/point/dither.h"

namespace vantrel {

Status IN_BUILD(LevelsDither)(const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, ImageSize size,
                              int32_t noise, int32_t ditherType, int32_t levels) {
  if (!src || !dst) return StatusNullPointer;
  if (size.width < 1 || size.height < 1) return StatusBadSize;
  if (noise < 0 || noise > 100) return StatusBadNoiseAmount;
  // At least 2 levels means that the workers get n >= 1, and they divide by n.
  if (levels < 2 || levels > 256) return StatusBadLevels;

  // Turns levels into intervals, so 2 levels become n = 1. The trailing arguments must follow the
  // order of the worker's own signature: noise, then channel code, then dither type.
  const auto run = [&](auto worker, auto... rest) {
    return worker(src, srcStep, dst, dstStep, size.width, size.height, levels - 1, rest...);
  };
  // A noise of 0 selects the worker without random tables. DitherNone ignores the noise, though a
  // value out of range has already been refused above.
  switch (ditherType) {
    case DitherNone: return run(IN_BUILD(DitherNone_8u), ChannelsAC4);
    case DitherFloydSteinberg:
      if (noise) return run(IN_BUILD(DitherFloydSteinbergNoise_8u), noise, ChannelsAC4);
      return run(IN_BUILD(DitherFloydSteinberg_8u), ChannelsAC4);
    case DitherJarvisJudiceNinke:
    case DitherStucki:
      if (noise) return run(IN_BUILD(DitherJarvisStuckiNoise_8u), noise, ChannelsAC4, ditherType);
      return run(IN_BUILD(DitherJarvisStucki_8u), ChannelsAC4, ditherType);
    case DitherOrdered:
      if (noise) return run(IN_BUILD(DitherOrderedNoise_8u), noise, ChannelsAC4);
      return run(IN_BUILD(DitherOrdered_8u), ChannelsAC4);
    default: return StatusOk;
  }
}

}  // namespace vantrel
