// Which samples a triangle covers.
#pragma once

#include "platform/graphics/shader.h"

namespace vantrel::graphics {

// Paints a clockwise triangle within the viewport. A sample exactly on an edge belongs to the triangle if that is its
// top or a left edge, so neighbours neither overlap nor leave a gap. A pixel is shaded once, at its centre.
void FillTriangle(const Triangle& triangle, const Shader& shader, ImageRect viewport, bool multisampled,
                  BackBuffer& target);

}  // namespace vantrel::graphics
