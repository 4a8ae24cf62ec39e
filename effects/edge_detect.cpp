// The Edge Detect effect.
#include "effects/edge_detect.h"

#include "primitives/filters/filters.h"

namespace vantrel {
namespace {

// Modes 0 to 2, by variant.
constexpr DispatchTable<EdgeFilter> kEdgeFilters[][2] = {
    {FilterPrewittHoriz, FilterPrewittVert}, {FilterSobelHoriz, FilterSobelVert}, {FilterRobertsDown, FilterRobertsUp}};
// Modes 3 to 6, whose variant is the size of the mask.
constexpr DispatchTable<MaskFilter> kMaskFilters[] = {FilterLaplace, FilterHipass, FilterGauss, FilterLowpass};
constexpr int32_t kFirstMaskMode = 3, kLastMode = 6;

constexpr int32_t kBorder = 2;  // enough for all of them

}  // namespace

int32_t EdgeDetect::SetEffectArgs(const int32_t* args) {
  variant = args[1] != 0;
  return Effect_SetArgClamp(mode, args, 0, kLastMode);
}

void EdgeDetect::ProcessFrame(Frame frame) {
  bands.forEach(frame, kBorder, [&](const uint8_t* src, int32_t srcStep, Frame band) {
    const auto run = [&](const auto& filter, auto... maskCode) {
      return filter(src, srcStep, band.pixels, band.step(), band.width, band.height, maskCode...);
    };
    if (mode < kFirstMaskMode) return run(kEdgeFilters[mode][variant]);
    return run(kMaskFilters[mode - kFirstMaskMode], variant ? Mask5x5 : Mask3x3);
  });
}

}  // namespace vantrel
