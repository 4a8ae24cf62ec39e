// RemapImage, its two kernel tables, and the loop that makes a kernel of a row kernel.
#include "primitives/remap/remap.h"

#include "primitives/core/checks.h"

namespace vantrel {
namespace {

// The row kernel comes last, so that a kernel passes its own arguments on as they lie.
[[gnu::noinline]] void forEachRow(REMAP_KERNEL_PARAMS, int planes, RemapRowKernel* rowKernel) {
  for (int32_t y = 0; y < dstHeight; ++y) {
    void* planeRows[4];
    for (int plane = 0; plane < planes; ++plane) {
      planeRows[plane] = rowAt(planes == 1 ? dst : load<void*>(static_cast<void**>(dst) + plane), dstStep, y);
    }
    rowKernel(src, srcStep, planes == 1 ? planeRows[0] : planeRows, rowAt(xMap, xMapStep, y), rowAt(yMap, yMapStep, y),
              dstWidth, xMin, yMin, xMax, yMax, srcMaxX, srcMaxY);
  }
}

// The column of a mode, or kRemapModeColumns for one that remapping doesn't offer.
RemapModeColumn columnOf(int32_t mode) {
  switch (mode) {
    case InterpolationNearest: return RemapColumnNearest;
    case InterpolationLinear: return RemapColumnLinear;
    case InterpolationCubic: return RemapColumnCubic;
    case InterpolationCatmullRom: return RemapColumnCatmullRom;
    case InterpolationLanczos3: return RemapColumnLanczos3;
    default: return kRemapModeColumns;
  }
}

// A source too small for a mode's window gets a mode whose window fits.
RemapModeColumn fitToSource(RemapModeColumn column, ImageSize srcSize) {
  const int32_t side = minOf(srcSize.width, srcSize.height);
  if (side < 2) return RemapColumnNearest;
  if (side < 4) return minOf(column, RemapColumnLinear);
  return side < 6 && column == RemapColumnLanczos3 ? RemapColumnCubic : column;
}

}  // namespace

#define DEFINE_KERNEL(kernel, rowKernel, type, layout)                                                            \
  void IN_BUILD(kernel##_##type##_##layout)(REMAP_KERNEL_PARAMS) {                                                \
    forEachRow(src, srcStep, dst, dstStep, xMap, xMapStep, yMap, yMapStep, dstWidth, dstHeight, xMin, yMin, xMax, \
               yMax, srcMaxX, srcMaxY, layout::kPlanes, IN_BUILD(rowKernel##_##type##_##layout));                 \
  }
FOR_EACH_REMAP_KERNEL(DEFINE_KERNEL)

// The rows of a table, in the order of RemapFormatRow. The last argument is the type that the plain nearest kernel is
// named after: a copy doesn't care about signs.
// clang-format off
#define FORMAT_ROWS(ROW)                                                                                            \
  ROW(8u, C1, 8u)   ROW(8u, C3, 8u)   ROW(8u, AC4, 8u)   ROW(8u, P3, 8u)                                            \
  ROW(32f, C1, 32f) ROW(32f, C3, 32f) ROW(32f, AC4, 32f) ROW(32f, P3, 32f)                                          \
  ROW(8u, C4, 8u)   ROW(8u, P4, 8u)   ROW(32f, C4, 32f)  ROW(32f, P4, 32f)                                          \
  ROW(16u, C1, 16u) ROW(16u, C3, 16u) ROW(16u, AC4, 16u) ROW(16u, P3, 16u) ROW(16u, C4, 16u) ROW(16u, P4, 16u) \
  ROW(64f, C1, 64f) ROW(64f, C3, 64f) ROW(64f, AC4, 64f) ROW(64f, P3, 64f) ROW(64f, C4, 64f) ROW(64f, P4, 64f) \
  ROW(16s, C1, 16u) ROW(16s, C3, 16u) ROW(16s, AC4, 16u) ROW(16s, P3, 16u) ROW(16s, C4, 16u) ROW(16s, P4, 16u)
// clang-format on

// One row of a table: the kernels of a format, in the order of RemapModeColumn.
#define MODE_COLUMNS(stem, type, layout, nearestType)                                          \
  {IN_BUILD(stem##Nearest_##nearestType##_##layout), IN_BUILD(stem##Linear_##type##_##layout), \
   IN_BUILD(stem##Cubic_##type##_##layout), IN_BUILD(stem##CatmullRom_##type##_##layout),      \
   IN_BUILD(stem##Lanczos3_##type##_##layout)},
#define PLAIN_ROW(type, layout, copiedAs) MODE_COLUMNS(Remap, type, layout, copiedAs)
#define SMOOTH_ROW(type, layout, copiedAs) MODE_COLUMNS(RemapSmooth, type, layout, type)

constinit RemapKernelTable IN_BUILD(gRemapKernelTable) = {FORMAT_ROWS(PLAIN_ROW)};
constinit RemapKernelTable IN_BUILD(gRemapSmoothKernelTable) = {FORMAT_ROWS(SMOOTH_ROW)};

Status IN_BUILD(RemapImage)(const uint8_t* src, ImageSize srcSize, int32_t srcStep, ImageRect srcRoi, const float* xMap,
                            int32_t xMapStep, const float* yMap, int32_t yMapStep, uint8_t* dst, int32_t dstStep,
                            ImageSize dstSize, int32_t interpolation) {
  if (!src || !dst || !xMap || !yMap) return StatusNullPointer;
  if (srcSize.width < 1 || srcSize.height < 1 || dstSize.width < 1 || dstSize.height < 1) return StatusBadSize;
  if (!isRegion(srcRoi)) return StatusBadSize;
  const RemapModeColumn column = columnOf(interpolation & ~InterpolationFlagSmoothEdge);
  if (column == kRemapModeColumns) return StatusBadInterpolation;
  if (srcStep < 1 || dstStep < 1 || xMapStep < 1 || yMapStep < 1) return StatusBadStep;
  if (startsOutside(srcRoi, srcSize)) return StatusRoiOutside;

  const ImageRect roi = cutToImage(srcRoi, srcSize);
  const int32_t xMax = roi.x + roi.width - 1, yMax = roi.y + roi.height - 1;
  const RemapKernelTable& table =
      interpolation & InterpolationFlagSmoothEdge ? IN_BUILD(gRemapSmoothKernelTable) : IN_BUILD(gRemapKernelTable);
  RemapKernel* const kernel = table[Remap_8u_AC4][fitToSource(column, srcSize)];
  kernel(src, srcStep, dst, dstStep, xMap, xMapStep, yMap, yMapStep, dstSize.width, dstSize.height, roi.x, roi.y, xMax,
         yMax, srcSize.width - 1, srcSize.height - 1);
  return StatusOk;
}

}  // namespace vantrel
