// Rotation: its matrix, its bound, and the choice between a right-angle copy and the affine warp.
#include "primitives/warp/checks.h"
#include "primitives/warp/geometry.h"
#include "primitives/warp/turns.h"

namespace vantrel {
namespace {

// Into [0, 360]: 360 itself comes of an angle a hair below 0.
double reduced(double angle) {
  // 450 leaves 450 - 1 * 360 = 90. -90 leaves -90, which becomes 270.
  const double rest = angle - truncateToInt(angle / 360) * 360.0;
  return rest < 0 ? rest + 360 : rest;
}

// The comparison is exact: an angle merely close to a right one goes to the affine warp, and so do
// 0 and 360.
bool isRightAngle(double reducedAngle) { return reducedAngle == 90 || reducedAngle == 180 || reducedAngle == 270; }

// Right angles get exact zeros and ones, because the computed cosine of 90 degrees is not quite 0.
// copyTurned relies on this when it casts positions and a coefficient to integers.
AffineCoeffs rotation(double reducedAngle, double xShift, double yShift) {
  if (reducedAngle == 90) return {0, 1, xShift, -1, 0, yShift};
  if (reducedAngle == 180) return {-1, 0, xShift, 0, -1, yShift};
  if (reducedAngle == 270) return {0, -1, xShift, 1, 0, yShift};
  const double radians = reducedAngle / 180 * M_PI, cosine = cos(radians), sine = sin(radians);
  return {cosine, sine, xShift, 0 - sine, cosine, yShift};
}

bool isWhole(double value) { return floor(value) == value; }

// `turn` is a right angle with whole shifts. All positions are then whole numbers, and doubles hold them exactly.
Status copyTurned(const void* src, ImageSize srcSize, int32_t srcStep, ImageRect srcRoi, void* dst, int32_t dstStep,
                  ImageRect dstRoi, WarpFormat format, const AffineCoeffs& turn) {
  if (const Status status = checkRegions(src, srcSize, srcRoi, dst, dstRoi)) return status;
  if (hasNullPlane(src, format) || hasNullPlane(dst, format)) return StatusNullPointer;
  if (startsOutside(srcRoi, srcSize)) return StatusRoiOutside;

  WarpQuad quad;
  // The region is cut to the image before it is mapped, so the copy reads no pixel beyond the
  // source.
  IN_BUILD(WarpMapRectCorners)(&turn, boxOf(cutToImage(srcRoi, srcSize)), &quad);
  const Extent covered = extentOf(quad.p, 4);
  const WarpBox box = boxOf(dstRoi);
  const double left = maxOf<double>(covered.xMin, box.left), right = minOf<double>(covered.xMax, box.right);
  const double top = maxOf<double>(covered.yMin, box.top), bottom = minOf<double>(covered.yMax, box.bottom);
  // Both ends are included, so equal ones still leave one column or row.
  if (left > right || top > bottom) return StatusRoiOutside;

  // The source pixel that lands on (left, top): a rotation is undone by its transpose.
  const double x = left - turn.c02, y = top - turn.c12;
  // For 90 degrees with shifts (0, 99), source pixel (10, 20) lands on (20, 89). Back again, x =
  // 20 and y = -10, which gives column -1 * -10 = 10 and row 1 * 20 = 20.
  SubImage from(src, srcStep, format, ptrdiff_t(turn.c00 * x + turn.c10 * y), ptrdiff_t(turn.c01 * x + turn.c11 * y));
  SubImage to(dst, dstStep, format, ptrdiff_t(left), ptrdiff_t(top));

  // -1 for 90 degrees, 0 for 180 and 1 for 270.
  const int32_t direction = int32_t(turn.c10);
  const auto& table = direction == 0 ? IN_BUILD(gRotateHalfTurnTable) : IN_BUILD(gRotateQuarterTurnTable);
  // A quarter turn reads one source row for each destination column. At 270 degrees those rows run
  // upwards, hence the negated step. A half turn keeps the step, as its kernel walks back by
  // itself.
  table[format.tableRow()](from.argument(), to.argument(), int32_t(bottom - top + 1), int32_t(right - left + 1),
                           direction > 0 ? -srcStep : srcStep, dstStep, direction);
  return StatusOk;
}

}  // namespace

// Leaves out the orientation check of WarpMapRoiQuad, so a region one pixel wide or high is
// accepted although its quad is degenerate. After StatusBadSize the quad is untouched.
Status IN_BUILD(RotateMapRoiCorners)(ImageRect roi, WarpQuad* quad, double angle, double xShift, double yShift) {
  if (!isBoundedRegion(roi)) return StatusBadSize;
  const AffineCoeffs coeffs = rotation(reduced(angle), xShift, yShift);
  IN_BUILD(WarpMapRectCorners)(&coeffs, boxOf(roi), quad);
  return StatusOk;
}

// The bound holds positions of corner pixels, not their outer borders. A region of 3 x 2 pixels at
// the origin, turned by 90 degrees without shifts, gives (0, -2) and (1, 0).
void IN_BUILD(RotateQuadBound)(const WarpQuad* quad, RotateBound bound) {
  const Extent extent = extentOf(quad->p, 4);
  bound[0][0] = extent.xMin;
  bound[0][1] = extent.yMin;
  bound[1][0] = extent.xMax;
  bound[1][1] = extent.yMax;
}

Status IN_BUILD(GetRotateBound)(ImageRect srcRoi, RotateBound bound, double angle, double xShift, double yShift) {
  if (!bound) return StatusNullPointer;
  WarpQuad quad;
  if (const Status status = IN_BUILD(RotateMapRoiCorners)(srcRoi, &quad, angle, xShift, yShift)) return status;
  IN_BUILD(RotateQuadBound)(&quad, bound);
  return StatusOk;
}

Status IN_BUILD(RotateWorker)(const void* src, ImageSize srcSize, int32_t srcStep, ImageRect srcRoi, void* dst,
                              int32_t dstStep, ImageRect dstRoi, int32_t code, double angle, double xShift,
                              double yShift, int32_t interpolation) {
  const WarpFormat format(code);
  const double reducedAngle = reduced(angle);
  const AffineCoeffs coeffs = rotation(reducedAngle, xShift, yShift);
  // A fractional shift would put destination pixels between source pixels, which takes the warp.
  // The copy needs no interpolation, so the mode is not even looked at on this path.
  if (isRightAngle(reducedAngle) && isWhole(xShift) && isWhole(yShift)) {
    return copyTurned(src, srcSize, srcStep, srcRoi, dst, dstStep, dstRoi, format, coeffs);
  }
  const auto warp = format.type == WarpType_64f ? IN_BUILD(WarpAffineWorker_64f) : IN_BUILD(WarpAffineWorker);
  return warp(src, srcSize, srcStep, srcRoi, dst, dstStep, dstRoi, code, &coeffs, interpolation);
}

// Adds nothing but the format code; all checks and their statuses come from the worker.
Status IN_BUILD(RotateImage)(const uint8_t* src, ImageSize srcSize, int32_t srcStep, ImageRect srcRoi, uint8_t* dst,
                             int32_t dstStep, ImageRect dstRoi, double angle, double xShift, double yShift,
                             int32_t interpolation) {
  return IN_BUILD(RotateWorker)(src, srcSize, srcStep, srcRoi, dst, dstStep, dstRoi, WarpType_8u | WarpLayout_AC4,
                                angle, xShift, yShift, interpolation);
}

}  // namespace vantrel
