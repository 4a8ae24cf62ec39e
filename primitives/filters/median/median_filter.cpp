// The entries of the median filters: argument checks, and the choice of a path by the window's shape.
#include "primitives/core/checks.h"
#include "primitives/filters/median/median.h"

namespace vantrel {

// A driver picks one of its two kernels.
#define DEFINE_DRIVER(name, smallCode, smallWindow, largeWindow)                                                 \
  void IN_BUILD(name)(const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, int32_t width,         \
                      int32_t height, int32_t maskCode) {                                                        \
    const auto kernel = maskCode == smallCode ? IN_BUILD(smallWindow##_8u_AC4) : IN_BUILD(largeWindow##_8u_AC4); \
    kernel(src, srcStep, dst, dstStep, width, height);                                                           \
  }
// The choice has no error case: a code other than the small one runs the larger kernel. The
// entries below therefore reject foreign codes before they call a driver.
DEFINE_DRIVER(MedianHorizDriver, Mask3x1, MedianHoriz3, MedianHoriz5)
DEFINE_DRIVER(MedianVertDriver, Mask1x3, MedianVert3, MedianVert5)
DEFINE_DRIVER(MedianCrossDriver, Mask3x3, MedianCross3x3, MedianCross5x5)
DEFINE_DRIVER(MedianSmallSquareSelect, Mask3x3, MedianSquare3x3, MedianSquare5x5)

// An entry checks the arguments for its driver.
#define DEFINE_ENTRY(name, driver, smallCode, largeCode)                                                   \
  Status IN_BUILD(name)(const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, int32_t width, \
                        int32_t height, int32_t maskCode) {                                                \
    if (const Status status = checkImages({src, srcStep, dst, dstStep, width, height})) return status;     \
    if (maskCode != smallCode && maskCode != largeCode) return StatusBadMaskSize;                          \
    IN_BUILD(driver)(src, srcStep, dst, dstStep, width, height, maskCode);                                 \
    return StatusOk;                                                                                       \
  }
DEFINE_ENTRY(MedianHoriz, MedianHorizDriver, Mask3x1, Mask5x1)
DEFINE_ENTRY(MedianVert, MedianVertDriver, Mask1x3, Mask1x5)
DEFINE_ENTRY(MedianFixedCross, MedianCrossDriver, Mask3x3, Mask5x5)

Status IN_BUILD(MedianSmallSquare)(const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, int32_t width,
                                   int32_t height, int32_t maskCode) {
  // Arguments arrive here unchecked, and a code other than Mask3x3 selects the 5 x 5 kernel.
  // FilterMedianWith checks the images first and calls this for sides of 3 and 5.
  IN_BUILD(MedianSmallSquareSelect)(src, srcStep, dst, dstStep, width, height, maskCode);
  return StatusOk;
}

// The SSSE3 build has a row copy under a name of its own.
#if BUILD_IS(Ssse3)
void MedianCopyRow_8u_AC4_Ssse3(const uint8_t* src, uint8_t* dst, ptrdiff_t count) {
  CopyColorBytes_8u_AC4_Ssse3(src, dst, count);
}
constexpr RowCopy* kCopyRow = MedianCopyRow_8u_AC4_Ssse3;
#else
constexpr RowCopy* kCopyRow = IN_BUILD(CopyColorBytes_8u_AC4);
#endif

Status IN_BUILD(MedianCopy1x1)(const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, int32_t width,
                               int32_t height) {
  if (!src || !dst) return StatusNullPointer;
  if (width < 1 || height < 1) return StatusBadSize;
  // The count is in bytes. Widening before the multiplication matters, since 4 * width overflows
  // 32 bits from a width of 2^29 on.
  for (int32_t y = 0; y < height; ++y) kCopyRow(rowAt(src, srcStep, y), rowAt(dst, dstStep, y), 4 * ptrdiff_t(width));
  return StatusOk;
}

// Tries the paths in order: strips, then the kernels for small centred windows, then the
// histogram, which takes what is left, such as 3 x 5 or 7 x 1. Scratch memory comes from `work`.
Status IN_BUILD(FilterMedianWith)(WorkMemory& work, const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep,
                                  int32_t width, int32_t height, int32_t maskW, int32_t maskH, int32_t anchorX,
                                  int32_t anchorY) {
  if (const Status status = checkImages({src, srcStep, dst, dstStep, width, height})) return status;
  // Odd sides give a window a centre pixel and a single middle value: of 3 x 5 = 15 bytes, the 8th
  // smallest.
  if (maskW < 1 || maskH < 1 || maskW % 2 == 0 || maskH % 2 == 0) return StatusBadMaskSize;
  if (!isInside(anchorX, maskW) || !isInside(anchorY, maskH)) return StatusBadAnchor;

  // The top left pixel of the first window. With an anchor of (1, 2) it lies two rows above src
  // and 4 bytes to the left, so the source needs readable pixels around the image wherever windows
  // reach past it.
  const uint8_t* origin = rowAt(src, srcStep, -anchorY) - 4 * ptrdiff_t(anchorX);
  // False means that nothing was written: the side isn't 5, 7 or 9, the width is below 4, or
  // memory ran out. The paths below then do the work, and for these squares they need no scratch
  // memory.
  if (maskW == maskH && MedianStrips_8u_AC4(work, origin, srcStep, dst, dstStep, width, height, maskW)) {
    return StatusOk;
  }

  if (maskW <= 5 && maskH <= 5) {
    // The small kernels look equally far to both sides, so they start at the window's centre
    // rather than its anchor. With maskW = 5 and anchorX = 0 that is two pixels right of src.
    const uint8_t* centre = rowAt(origin, srcStep, maskH / 2) + 4 * (maskW / 2);
    const int32_t code = 10 * maskW + maskH;
    // Must come before the test for squares, where code 11 would select the 5 x 5 kernel.
    if (maskW == 1 && maskH == 1) return IN_BUILD(MedianCopy1x1)(centre, srcStep, dst, dstStep, width, height);
    if (maskW == maskH) return IN_BUILD(MedianSmallSquare)(centre, srcStep, dst, dstStep, width, height, code);
    if (maskH == 1) return IN_BUILD(MedianHoriz)(centre, srcStep, dst, dstStep, width, height, code);
    if (maskW == 1) return IN_BUILD(MedianVert)(centre, srcStep, dst, dstStep, width, height, code);
  }
  // Takes the window's corner, not its centre. The last two arguments are the bytes of a pixel and
  // the request to leave each fourth destination byte as it is.
  return MedianHistogram_8u_AC4(work, origin, srcStep, dst, dstStep, width, height, maskW, maskH, 4, true);
}

Status IN_BUILD(FilterMedian)(const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, int32_t width,
                              int32_t height, int32_t maskW, int32_t maskH, int32_t anchorX, int32_t anchorY) {
  WorkMemory work;
  return IN_BUILD(FilterMedianWith)(work, src, srcStep, dst, dstStep, width, height, maskW, maskH, anchorX, anchorY);
}

Status IN_BUILD(MedianFixedSquare)(const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, ImageSize roi,
                                   int32_t maskCode) {
  if (const Status status = checkImages({src, srcStep, dst, dstStep, roi.width, roi.height})) return status;
  if (maskCode != Mask3x3 && maskCode != Mask5x5) return StatusBadMaskSize;
  const int radius = maskCode == Mask3x3 ? 1 : 2;
  const auto kernel = maskCode == Mask3x3 ? IN_BUILD(MedianFixedSquare3x3_8u) : IN_BUILD(MedianFixedSquare5x5_8u);
  // This kernel is handed the corner of the first window, unlike those behind MedianSmallSquare:
  // for Mask5x5, two rows up and 8 bytes left.
  kernel(rowAt(src, srcStep, -radius) - 4 * radius, srcStep, dst, dstStep, roi.width, roi.height, 4);
  return StatusOk;
}

}  // namespace vantrel
