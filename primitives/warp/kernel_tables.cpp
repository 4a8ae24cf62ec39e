// The tables of the warp's row kernels.
#include "primitives/warp/kernels.h"

namespace vantrel {

// KERNELS(type) is the entries of a type: layout by layout, each with its four modes.
#define ENTRY(mode, type, layout) IN_BUILD(Warp##mode##_##type##_##layout),
#define KERNELS(type) FOR_EACH_WARP_LAYOUT(FOR_EACH_WARP_MODE, ENTRY, type)

WarpKernelTable<3> IN_BUILD(gWarpKernelTable) = {KERNELS(8u) KERNELS(32f) KERNELS(16u)};
WarpKernelTable<1> IN_BUILD(gWarpKernelTable64f) = {KERNELS(64f)};

}  // namespace vantrel
