// The Lanczos-3 weights that remap and resize look up.
#pragma once

namespace vantrel {

// sinc(x) sinc(x / 3) at x = i / 100. From entry 300 on it is 0, so that interpolation may read past a distance of 3.
extern const float kLanczos3Table[304];

}  // namespace vantrel
