// The codes that primitives of several families take as arguments.
#pragma once

#include <cstdint>

namespace vantrel {

// How a pixel is sampled between the source's pixels: one mode, ORed with at most one flag.
enum InterpolationMode : int32_t {
  InterpolationNearest = 1,
  InterpolationLinear = 2,
  InterpolationCubic = 4,  // Lagrange
  InterpolationBSpline = 5,
  InterpolationCatmullRom = 6,
  InterpolationCubicBC = 7,  // B = 1/2, C = 3/10
  InterpolationSuper = 8,    // area average, for shrinking
  InterpolationLanczos3 = 16,

  InterpolationFlagAntialias = 1 << 29,
  InterpolationFlagFadeEdge = 1 << 30,
  InterpolationFlagSmoothEdge = INT32_MIN,
};

// What lies beyond an image's edges: a rule in the low four bits, ORed with the sides that are real memory.
enum BorderType : int32_t {
  BorderConst = 0,       // v v | a b c
  BorderReplicate = 1,   // a a | a b c
  BorderWrap = 2,        // b c | a b c
  BorderMirror = 3,      // c b | a b c
  BorderMirrorEdge = 4,  // b a | a b c
  BorderInMemory = 6,

  BorderFlagTopInMemory = 0x10,
  BorderFlagBottomInMemory = 0x20,
  BorderFlagLeftInMemory = 0x40,
  BorderFlagRightInMemory = 0x80,
};

// 10 x mask width + mask height.
enum MaskCode : int32_t { Mask1x3 = 13, Mask1x5 = 15, Mask3x1 = 31, Mask3x3 = 33, Mask5x1 = 51, Mask5x5 = 55 };

}  // namespace vantrel
