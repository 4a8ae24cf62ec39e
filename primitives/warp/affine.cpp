// The affine warp: check, map the region to a quad, invert, cut the quad into spans, run one kernel, smooth the edges.
#include "primitives/core/float_modes.h"
#include "primitives/core/memory.h"
#include "primitives/warp/checks.h"
#include "primitives/warp/geometry.h"
#include "primitives/warp/kernels.h"

namespace vantrel {
namespace {

// Warps part of a source image into a destination region through a 2x3 affine map. The public
// entries bundle their arguments into a Call and pick the four kernels of the format; warp() then
// drives the rest and stops at the first status that is not OK. The spans and the inverse both
// come from one quad, and the kernel uses them together: spans say which pixels to write, the
// inverse where each reads. Smoothing reuses that quad once the fill has succeeded.
bool isWarpMode(int32_t mode) {
  return mode == InterpolationNearest || mode == InterpolationLinear || mode == InterpolationCubic ||
         mode == InterpolationCatmullRom;
}

bool isFinite(const AffineCoeffs& m) {
  return CpuIsFinite(m.c00) && CpuIsFinite(m.c01) && CpuIsFinite(m.c02) && CpuIsFinite(m.c10) && CpuIsFinite(m.c11) &&
         CpuIsFinite(m.c12);
}

// The determinant p - q vanishes beside its own terms.
bool isSingular(const AffineCoeffs& m) {
  // The difference is measured relative to p, so a uniform scale of 1e-6 passes: p = 1e-12, q = 0,
  // ratio 1. A quarter turn has p = 0, where dividing would fail, so q = -1 is judged by itself.
  // NaN compares false and gets through here, which is why check() also calls isFinite.
  const double p = m.c00 * m.c11, q = m.c01 * m.c10;
  return fabs(fabs(p) <= 1e-200 ? q : (p - q) / p) <= 1e-10;
}

struct Inverse {
  AffineCoeffs coeffs;
  WarpOrientation orientation;
};

// The map that takes the quad back to the region. It is made from the quad, like the spans, so that both agree.
Inverse invert(const WarpQuad& quad, ImageRect roi) {
  // Three corners fix a parallelogram, so p[3] is not needed. An 11 x 11 region at (0, 0) scaled
  // by 2 gives top (20, 0), right (0, 20) and cross 400; xScale is 10 / 400, and c00 becomes 20 *
  // 0.025 = 0.5.
  const WarpVertex origin = quad.p[0], top = quad.p[1] - quad.p[0], right = quad.p[2] - quad.p[1];
  // A collapsed quad has a cross product of 0. The infinite reciprocal then makes coefficients
  // infinite or NaN, and warp() rejects them.
  const double reciprocal = 1.0 / cross(top, right);
  const double xScale = (roi.width - 1) * reciprocal, yScale = (roi.height - 1) * reciprocal;
  AffineCoeffs m;
  m.c00 = right.y * xScale;
  m.c01 = 0 - right.x * xScale;
  m.c02 = (roi.x - m.c00 * origin.x) - m.c01 * origin.y;
  m.c10 = 0 - top.y * yScale;
  m.c11 = top.x * yScale;
  m.c12 = (roi.y - m.c10 * origin.x) - m.c11 * origin.y;
  return {m, reciprocal > 0 ? WarpClockwise : WarpCounterClockwise};
}

struct Call {
  const void* src;
  ImageSize srcSize;
  int32_t srcStep;
  ImageRect srcRoi;
  void* dst;
  int32_t dstStep;
  ImageRect dstRoi;
  int32_t code;
  const AffineCoeffs* coeffs;
  int32_t interpolation;

  // Without the flag bit, the value can be compared with the modes and used as a kernel index.
  int32_t mode() const { return interpolation & ~InterpolationFlagSmoothEdge; }
};

Status check(const Call& call) {
  if (!call.coeffs) return StatusNullPointer;
  if (const Status status = checkRegions(call.src, call.srcSize, call.srcRoi, call.dst, call.dstRoi)) return status;
  if (!isWarpMode(call.mode())) return StatusBadInterpolation;
  const WarpFormat format(call.code);
  // Planar images are read here as arrays of plane pointers, so the outer pointers must have
  // passed checkRegions first.
  if (hasNullPlane(call.src, format) || hasNullPlane(call.dst, format)) return StatusNullPointer;
  if (isSingular(*call.coeffs) || !isFinite(*call.coeffs)) return StatusBadTransform;
  if (startsOutside(call.srcRoi, call.srcSize)) return StatusRoiOutside;
  return StatusOk;
}

// `kernels` are the four of the call's format.
Status fillSpans(const Call& call, WarpRowKernel* const* kernels, const AffineCoeffs& inverse, const WarpRowSpan* spans,
                 int32_t firstRow, int32_t lastRow) {
  const WarpFormat format(call.code);
  const bool hasFourTaps = call.srcSize.width >= 4 && call.srcSize.height >= 4;
  // A cubic window needs four columns and four rows. A 3 x 100 source is therefore warped
  // linearly, without an error; Catmull-Rom keeps its mode.
  const int32_t mode = call.mode() == InterpolationCubic && !hasFourTaps ? InterpolationLinear : call.mode();

  const bool needsScratch = mode == InterpolationCubic && format.type != WarpType_64f;
  WorkMemory work;
  // Room for one x and one y coordinate per pixel of a span as wide as the region. The count is
  // widened first, as doubling a large width could overflow 32 bits.
  float* scratch = needsScratch ? work.take<float>(2 * int64_t(call.dstRoi.width)) : nullptr;
  if (needsScratch && !scratch) return StatusNoMemory;

  SubImage rows(call.dst, call.dstStep, format, 0, firstRow);
  // The index uses the local mode, so a cubic that fell back gets the linear kernel. The limits
  // are those of the whole source, not of the region, so samples near the region's border may come
  // from outside it.
  kernels[mode / 2](call.src, rows.argument(), call.srcStep, call.dstStep, firstRow, lastRow, spans, &inverse,
                    call.srcSize.width - 1, call.srcSize.height - 1, scratch);
  return StatusOk;
}

Status warp(const Call& call, WarpRowKernel* const* kernels) {
  if (const Status status = check(call)) return status;
  const ImageRect roi = cutToImage(call.srcRoi, call.srcSize);
  // One column or row would make the factor width - 1 or height - 1 in invert() zero, leaving no
  // area to invert.
  if (roi.width < 2 || roi.height < 2) return StatusRoiTooSmall;

  WarpQuad quad;
  if (const Status status = IN_BUILD(WarpMapRoiQuad)(roi, &quad, call.coeffs)) return status;
  const auto [inverse, orientation] = invert(quad, roi);
  if (!isFinite(inverse)) return StatusBadTransform;

  const WarpBox box = boxOf(call.dstRoi);
  WarpRowSpan* spans = nullptr;
  int32_t firstRow = 0, lastRow = 0;
  Status status = IN_BUILD(WarpBuildSpans)(&quad, box, orientation, &spans, &firstRow, &lastRow);
  if (status == StatusOk) status = fillSpans(call, kernels, inverse, spans, firstRow, lastRow);
  // Reached whether building or filling failed or not, so no return may be put between the
  // building of the spans and this line.
  MemFreeAligned(spans);

  if (status == StatusOk && (call.interpolation & InterpolationFlagSmoothEdge)) {
    IN_BUILD(WarpSmoothEdges)(call.dst, call.dstStep, call.code, &quad, box, orientation);
  }
  return status;
}

}  // namespace

Status IN_BUILD(WarpAffineWorker)(const void* src, ImageSize srcSize, int32_t srcStep, ImageRect srcRoi, void* dst,
                                  int32_t dstStep, ImageRect dstRoi, int32_t code, const AffineCoeffs* coeffs,
                                  int32_t interpolation) {
  return warp({src, srcSize, srcStep, srcRoi, dst, dstStep, dstRoi, code, coeffs, interpolation},
              IN_BUILD(gWarpKernelTable) + kWarpModeCount * WarpFormat(code).tableRow());
}

Status IN_BUILD(WarpAffineWorker_64f)(const void* src, ImageSize srcSize, int32_t srcStep, ImageRect srcRoi, void* dst,
                                      int32_t dstStep, ImageRect dstRoi, int32_t code, const AffineCoeffs* coeffs,
                                      int32_t interpolation) {
  // This table holds a single type, so the layout alone is the row. The type bits of the code
  // still matter: fillSpans uses them for scratch and row offsets.
  return warp({src, srcSize, srcStep, srcRoi, dst, dstStep, dstRoi, code, coeffs, interpolation},
              IN_BUILD(gWarpKernelTable64f) + kWarpModeCount * WarpFormat(code).layout);
}

Status IN_BUILD(ShearImage)(const uint8_t* src, ImageSize srcSize, int32_t srcStep, ImageRect srcRoi, uint8_t* dst,
                            int32_t dstStep, ImageRect dstRoi, double xShear, double yShear, double xShift,
                            double yShift, int32_t interpolation) {
  if (srcStep < 1 || dstStep < 1) return StatusBadStep;
  // A point (x, y) goes to (x + xShear * y + xShift, yShear * x + y + yShift). With xShear 0.5,
  // xShift 10 and no y terms, (4, 20) lands on (24, 20). Shears whose product is 1 are singular
  // and end in StatusBadTransform.
  const AffineCoeffs shear = {1, xShear, xShift, yShear, 1, yShift};
  return IN_BUILD(WarpAffineWorker)(src, srcSize, srcStep, srcRoi, dst, dstStep, dstRoi, WarpType_8u | WarpLayout_AC4,
                                    &shear, interpolation);
}

}  // namespace vantrel
