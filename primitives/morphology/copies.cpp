// Copies of rows and images, and the repetition of an image's edges.
#include "primitives/core/replicate_border.h"
#include "primitives/morphology/parts.h"

namespace vantrel {

// Serves masks one pixel wide: the window is then the pixel itself and the anchor can only be 0,
// so neither is read.
void IN_BUILD(MaxMinRowCopy_8u_C4)(const uint8_t* srcRow, uint8_t* dstRow, int32_t width, int32_t /*maskW*/,
                                   int32_t /*anchorX*/) {
  memcpy(dstRow, srcRow, 4 * size_t(width));
}

void IN_BUILD(CopyImageKernel_8u_C4)(const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep,
                                     ptrdiff_t rowBytes, int32_t height) {
  // Only rows without gaps in both images can go as one block. Otherwise, and for negative steps,
  // each row is copied alone, which leaves the destination's padding bytes untouched.
  if (srcStep == rowBytes && dstStep == rowBytes) {
    memcpy(dst, src, rowBytes * height);
  } else {
    for (int32_t y = 0; y < height; ++y) memcpy(rowAt(dst, dstStep, y), rowAt(src, srcStep, y), rowBytes);
  }
}

Status IN_BUILD(CopyImage_8u_C4)(const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, int32_t width,
                                 int32_t height) {
  if (!src || !dst) return StatusNullPointer;
  if (width < 1 || height < 1) return StatusBadSize;
  IN_BUILD(CopyImageKernel_8u_C4)(src, srcStep, dst, dstStep, 4 * ptrdiff_t(width), height);
  return StatusOk;
}

Status IN_BUILD(CopyBorderReplicate_8u_C4)(const uint8_t* src, int32_t srcStep, int32_t srcWidth, int32_t srcHeight,
                                           uint8_t* dst, int32_t dstStep, int32_t dstWidth, int32_t dstHeight,
                                           int32_t top, int32_t left) {
  return copyReplicateBorder<4>(src, srcStep, srcWidth, srcHeight, dst, dstStep, dstWidth, dstHeight, top, left);
}

#if !BUILD_IS(Avx)  // which uses the SSE4.1 one
Status IN_BUILD(ReplicateEdgeStrips_8u_C4)(uint8_t* sub, int32_t step, int32_t subWidth, int32_t subHeight,
                                           int32_t fullWidth, int32_t fullHeight, int32_t top, int32_t left) {
  if (!sub) return StatusNullPointer;
  if (step < 1) return StatusBadStep;
  if (subWidth < 1 || subHeight < 1 || top < 0 || left < 0) return StatusBadSize;
  // The sums are made in 64 bits, as two large int32_t values could overflow and pass the check.
  if (int64_t(left) + subWidth > fullWidth || int64_t(top) + subHeight > fullHeight) return StatusBadSize;

  // Byte offsets within a full row: left 2, subWidth 5 and fullWidth 10 give begin 8, end 28 and
  // bytes 40, so 8 bytes are filled on the left and 12 on the right.
  const ptrdiff_t begin = 4 * ptrdiff_t(left), end = begin + 4 * ptrdiff_t(subWidth), bytes = 4 * ptrdiff_t(fullWidth);
  // Takes y in the full image and steps back from `sub` to that row's first pixel.
  const auto row = [&](int32_t y) { return rowAt(sub, step, y - top) - begin; };
  const int32_t last = top + subHeight - 1;
  for (int32_t y = top; y <= last; ++y) {
    IN_BUILD(FillElements4)(row(y) + begin, row(y), begin, 0);
    IN_BUILD(FillElements4)(row(y) + end - 4, row(y) + end, bytes - end, 0);
  }
  // Must follow the side fills: rows top and last are copied at full width, which also fills the
  // corners.
  for (int32_t y = 0; y < top; ++y) memcpy(row(y), row(top), bytes);
  for (int32_t y = last + 1; y < fullHeight; ++y) memcpy(row(y), row(last), bytes);
  return StatusOk;
}
#endif

}  // namespace vantrel
