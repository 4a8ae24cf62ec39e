// The gamma primitives.
#include "primitives/core/pixels.h"
#include "primitives/point/point.h"

namespace vantrel {
namespace {

Status applyTable(const uint8_t* table, uint8_t* image, int32_t step, int32_t width, int32_t height) {
  if (!image) return StatusNullPointer;
  if (width < 1 || height < 1) return StatusBadSize;
  // Rows must run forward in memory: a zero or negative step is refused, unlike in applyConstant,
  // which passes any step to rowAt.
  if (step < 1) return StatusBadStep;
  // The table isn't checked; both callers pass a global one.
  for (int32_t y = 0; y < height; ++y) LookUpColorBytes(table, rowAt(image, step, y), width);
  return StatusOk;
}

}  // namespace

Status IN_BUILD(GammaForward)(uint8_t* image, int32_t step, int32_t width, int32_t height) {
  return applyTable(gGammaForwardTable, image, step, width, height);
}

Status IN_BUILD(GammaInverse)(uint8_t* image, int32_t step, int32_t width, int32_t height) {
  return applyTable(gGammaInverseTable, image, step, width, height);
}

}  // namespace vantrel
