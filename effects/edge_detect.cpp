// The Edge Detect effect.
#include "effects/edge_detect.h"

#include "primitives/filters/filters.h"

namespace vantrel {
namespace {

// Modes 0 to 2, by variant.
constexpr DispatchTable<Twin<EdgeFilter>> kEdgeFilters[][2] = {{FilterPrewittHorizWith, FilterPrewittVertWith},
                                                               {FilterSobelHorizWith, FilterSobelVertWith},
                                                               {FilterRobertsDownWith, FilterRobertsUpWith}};
// Modes 3 to 6, whose variant is the size of the mask.
constexpr DispatchTable<Twin<MaskFilter>> kMaskFilters[] = {FilterLaplaceWith, FilterHipassWith, FilterGaussWith,
                                                            FilterLowpassWith};
constexpr int32_t kFirstMaskMode = 3, kLastMode = 6;

constexpr int32_t kBorder = 2;  // enough for all of them

}  // namespace

int32_t EdgeDetect::SetEffectArgs(const int32_t* args) {
  variant = args[1] != 0;
  return Effect_SetArgClamp(mode, args, 0, kLastMode);
}

void EdgeDetect::ProcessFrame(Frame frame) {
  if (mode < kFirstMaskMode) {
    bands.apply(frame, kBorder, kEdgeFilters[mode][variant]);
  } else {
    bands.apply(frame, kBorder, kMaskFilters[mode - kFirstMaskMode], variant ? Mask5x5 : Mask3x3);
  }
}

}  // namespace vantrel
