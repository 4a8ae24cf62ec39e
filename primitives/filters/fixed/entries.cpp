// The ten fixed filters: their checks, and the worker that each one calls.
#include "primitives/core/checks.h"
#include "primitives/filters/filters.h"
#include "primitives/filters/fixed/fixed.h"

namespace vantrel {
namespace {

// The three ways to filter the images of a call. Each checks them first.

// The flag is for the workers that take one.
Status runWorker(WorkMemory& work, const ImagePair& images, auto* worker, auto... flag) {
  // The checks must come before the call, because the workers check nothing themselves. Any status
  // other than 0 ends the call here.
  if (const Status status = checkImages(images)) return status;
  const auto& [src, srcStep, dst, dstStep, width, height] = images;
  // The pack is empty or holds one flag, which lands between the height and the type. So the same
  // line calls both a FixedFilterWorker and a FixedFilterPairWorker.
  return worker(work, src, srcStep, dst, dstStep, width, height, flag..., FixedType8u, FixedChannelsAC4);
}

// The 5 x 5 worker has a deduced type because some filters share one that takes a flag, while
// every 3 x 3 worker here is without one.
Status runWorkerOfMask(WorkMemory& work, const ImagePair& images, int32_t maskCode, FixedFilterWorker* worker3x3,
                       auto* worker5x5, auto... flag5x5) {
  // Laplace and Hipass pass the same worker for this mask, so their 3 x 3 results are equal. They
  // differ only at 5 x 5.
  if (maskCode == Mask3x3) return runWorker(work, images, worker3x3);
  if (maskCode == Mask5x5) return runWorker(work, images, worker5x5, flag5x5...);
  // Faulty images are reported before a faulty mask, as in the other branches: a call that has
  // both gets the status of the images.
  if (const Status status = checkImages(images)) return status;
  return StatusBadMaskSize;
}

// The difference needs no work buffer. The parameter is there so that DEFINE_EDGE_FILTER can call
// this function just like runWorker.
Status subtractPixelAbove(WorkMemory& /*work*/, const ImagePair& images, int32_t toTheRight) {
  if (const Status status = checkImages(images)) return status;
  const auto& [src, srcStep, dst, dstStep, width, height] = images;
  // One row up and one pixel of 4 bytes to the side: with a step of 400, toTheRight = 1 gives src
  // - 396 and -1 gives src - 404. The caller's image must therefore have readable pixels above its
  // first row and beside it on that side.
  const uint8_t* neighbours = src - srcStep + 4 * toTheRight;
  // The worker subtracts its first image from its second, so the neighbour goes first and the
  // result is max(pixel - neighbour, 0). The last 0 is the scale, which leaves the differences as
  // they are.
  return IN_BUILD(FixedFilterDiffWorker)(neighbours, srcStep, src, srcStep, dst, dstStep, width, height, 0);
}

// In the SSSE3 build two filters run on the second SSSE3 build's workers.
constexpr auto kSobelHorizWorker =
    kRules == Rules::Ssse3 ? FixedFilterHorizWorker_Ssse3b : IN_BUILD(FixedFilterHorizWorker);
// Only Prewitt uses this one; Sobel's vertical filter stays with the build's own worker. For the
// horizontal filters it is the other way round.
constexpr auto kPrewittVertWorker =
    kRules == Rules::Ssse3 ? FixedFilterVertWorker_Ssse3b : IN_BUILD(FixedFilterVertWorker);

}  // namespace

// The primitive `name` and its twin as way(work, images, the further arguments).
#define DEFINE_EDGE_FILTER(name, way, ...)                                                                           \
  Status IN_BUILD(name##With)(WorkMemory & work, const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, \
                              int32_t width, int32_t height) {                                                       \
    return way(work, {src, srcStep, dst, dstStep, width, height}, __VA_ARGS__);                                      \
  }                                                                                                                  \
  Status IN_BUILD(name)(const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, int32_t width,           \
                        int32_t height) {                                                                            \
    WorkMemory work;                                                                                                 \
    return IN_BUILD(name##With)(work, src, srcStep, dst, dstStep, width, height);                                    \
  }
// Each line defines two functions: the With form works in the caller's WorkMemory, which can serve
// several calls, and the plain form makes one for a single call. A flag has a meaning only
// together with its worker, as FlagPrewitt and FlagLaplace are both 0.
DEFINE_EDGE_FILTER(FilterPrewittHoriz, runWorker, IN_BUILD(FixedFilterHorizWorker), FlagPrewitt)
DEFINE_EDGE_FILTER(FilterSobelHoriz, runWorker, kSobelHorizWorker, FlagSobel)
DEFINE_EDGE_FILTER(FilterPrewittVert, runWorker, kPrewittVertWorker, FlagPrewitt)
DEFINE_EDGE_FILTER(FilterSobelVert, runWorker, IN_BUILD(FixedFilterVertWorker), FlagSobel)
DEFINE_EDGE_FILTER(FilterRobertsDown, subtractPixelAbove, -1)
DEFINE_EDGE_FILTER(FilterRobertsUp, subtractPixelAbove, 1)

// A last argument is the flag of the 5 x 5 worker.
#define DEFINE_MASK_FILTER(name, worker3x3, worker5x5, ...)                                                          \
  Status IN_BUILD(name##With)(WorkMemory & work, const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, \
                              int32_t width, int32_t height, int32_t maskCode) {                                     \
    return runWorkerOfMask(work, {src, srcStep, dst, dstStep, width, height}, maskCode, IN_BUILD(worker3x3),         \
                           IN_BUILD(worker5x5) __VA_OPT__(, ) __VA_ARGS__);                                          \
  }                                                                                                                  \
  Status IN_BUILD(name)(const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, int32_t width,           \
                        int32_t height, int32_t maskCode) {                                                          \
    WorkMemory work;                                                                                                 \
    return IN_BUILD(name##With)(work, src, srcStep, dst, dstStep, width, height, maskCode);                          \
  }
DEFINE_MASK_FILTER(FilterLaplace, FixedFilterLaplaceWorker3x3, FixedFilterLaplaceGaussWorker5x5, FlagLaplace)
DEFINE_MASK_FILTER(FilterHipass, FixedFilterLaplaceWorker3x3, FixedFilterHipassWorker5x5)
DEFINE_MASK_FILTER(FilterGauss, FixedFilterGaussWorker3x3, FixedFilterLaplaceGaussWorker5x5, FlagGauss)
DEFINE_MASK_FILTER(FilterLowpass, FixedFilterLowpassWorker3x3, FixedFilterLowpassWorker5x5)

}  // namespace vantrel
