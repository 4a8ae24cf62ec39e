// The ten fixed filters: their checks, and the worker that each one calls.
#include "primitives/filters/filters.h"
#include "primitives/filters/fixed/fixed.h"

namespace vantrel {
namespace {

// The images of a call. Each way of filtering them checks them first.
struct Images {
  const uint8_t* src;
  int32_t srcStep;
  uint8_t* dst;
  int32_t dstStep, width, height;

  Status check() const {
    if (!src || !dst) return StatusNullPointer;
    if (width < 1 || height < 1) return StatusBadSize;
    if (srcStep < 1 || dstStep < 1) return StatusBadStep;
    return StatusOk;
  }

  // The flag is for the workers that take one.
  Status filter(auto* worker, auto... flag) const {
    if (const Status refusal = check()) return refusal;
    return worker(src, srcStep, dst, dstStep, width, height, flag..., FixedType8u, FixedChannelsAC4);
  }

  Status filterByMask(int32_t maskCode, FixedFilterWorker* worker3x3, auto* worker5x5, auto... flag5x5) const {
    if (maskCode == Mask3x3) return filter(worker3x3);
    if (maskCode == Mask5x5) return filter(worker5x5, flag5x5...);
    if (const Status refusal = check()) return refusal;
    return StatusBadMaskSize;
  }

  Status subtractPixelAbove(int32_t toTheRight) const {
    if (const Status refusal = check()) return refusal;
    const uint8_t* neighbours = src - srcStep + 4 * toTheRight;
    return IN_BUILD(FixedFilterDiffWorker)(neighbours, srcStep, src, srcStep, dst, dstStep, width, height, 0);
  }
};

// In the SSSE3 build two filters run on the second SSSE3 build's workers.
constexpr auto kSobelHorizWorker =
    kRules == Rules::Ssse3 ? FixedFilterHorizWorker_Ssse3b : IN_BUILD(FixedFilterHorizWorker);
constexpr auto kPrewittVertWorker =
    kRules == Rules::Ssse3 ? FixedFilterVertWorker_Ssse3b : IN_BUILD(FixedFilterVertWorker);

}  // namespace

#define DEFINE_EDGE_FILTER(name, work)                                                                     \
  Status IN_BUILD(name)(const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, int32_t width, \
                        int32_t height) {                                                                  \
    return Images{src, srcStep, dst, dstStep, width, height}.work;                                         \
  }
DEFINE_EDGE_FILTER(FilterPrewittHoriz, filter(IN_BUILD(FixedFilterHorizWorker), FlagPrewitt))
DEFINE_EDGE_FILTER(FilterSobelHoriz, filter(kSobelHorizWorker, FlagSobel))
DEFINE_EDGE_FILTER(FilterPrewittVert, filter(kPrewittVertWorker, FlagPrewitt))
DEFINE_EDGE_FILTER(FilterSobelVert, filter(IN_BUILD(FixedFilterVertWorker), FlagSobel))
DEFINE_EDGE_FILTER(FilterRobertsDown, subtractPixelAbove(-1))
DEFINE_EDGE_FILTER(FilterRobertsUp, subtractPixelAbove(1))

#define DEFINE_MASK_FILTER(name, worker3x3, worker5x5, ...)                                                    \
  Status IN_BUILD(name)(const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, int32_t width,     \
                        int32_t height, int32_t maskCode) {                                                    \
    const Images images = {src, srcStep, dst, dstStep, width, height};                                         \
    return images.filterByMask(maskCode, IN_BUILD(worker3x3), IN_BUILD(worker5x5) __VA_OPT__(, ) __VA_ARGS__); \
  }
DEFINE_MASK_FILTER(FilterLaplace, FixedFilterLaplaceWorker3x3, FixedFilterLaplaceGaussWorker5x5, FlagLaplace)
DEFINE_MASK_FILTER(FilterHipass, FixedFilterLaplaceWorker3x3, FixedFilterHipassWorker5x5)
DEFINE_MASK_FILTER(FilterGauss, FixedFilterGaussWorker3x3, FixedFilterLaplaceGaussWorker5x5, FlagGauss)
DEFINE_MASK_FILTER(FilterLowpass, FixedFilterLowpassWorker3x3, FixedFilterLowpassWorker5x5)

}  // namespace vantrel
