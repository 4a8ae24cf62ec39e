// The tables of right-angle turns. SSE4.1 and AVX have few kernels of their own and borrow the rest.
#include "primitives/warp/turns.h"

namespace vantrel {

// LAYOUTS(Half, 8u, Sse2) is the six entries of a type, RotateHalfTurn_8u_C1_Sse2 to RotateHalfTurn_8u_P4_Sse2.
#define ENTRY(turn, type, build, layout) Rotate##turn##Turn_##type##_##layout##_##build,
#define LAYOUTS(turn, type, build) FOR_EACH_WARP_LAYOUT(ENTRY, turn, type, build)

// clang-format off
#define QUARTER_32F_FROM_SSE41                                                                   \
  RotateQuarterTurn_32f_C1_Sse2, RotateQuarterTurn_32f_C3_Sse2, RotateQuarterTurn_32f_AC4_Sse41, \
  RotateQuarterTurn_32f_P3_Sse2, RotateQuarterTurn_32f_C4_Sse2, RotateQuarterTurn_32f_P4_Sse2,

RotateCopyTable gRotateHalfTurnTable_Sse2 = {
    LAYOUTS(Half, 8u, Sse2) LAYOUTS(Half, 32f, Sse2) LAYOUTS(Half, 16u, Sse2) LAYOUTS(Half, 64f, Sse2)};
RotateCopyTable gRotateHalfTurnTable_Ssse3 = {
    LAYOUTS(Half, 8u, Ssse3) LAYOUTS(Half, 32f, Ssse3) LAYOUTS(Half, 16u, Ssse3) LAYOUTS(Half, 64f, Ssse3)};
RotateCopyTable gRotateHalfTurnTable_Sse41 = {
    LAYOUTS(Half, 8u, Sse2) LAYOUTS(Half, 32f, Sse2) LAYOUTS(Half, 16u, Sse2) LAYOUTS(Half, 64f, Sse2)};
RotateCopyTable gRotateHalfTurnTable_Avx = {
    LAYOUTS(Half, 8u, Sse2) LAYOUTS(Half, 32f, Sse2) LAYOUTS(Half, 16u, Sse2) LAYOUTS(Half, 64f, Avx)};

RotateCopyTable gRotateQuarterTurnTable_Sse2 = {
    LAYOUTS(Quarter, 8u, Sse2) LAYOUTS(Quarter, 32f, Sse2) LAYOUTS(Quarter, 16u, Sse2) LAYOUTS(Quarter, 64f, Sse2)};
RotateCopyTable gRotateQuarterTurnTable_Ssse3 = {
    LAYOUTS(Quarter, 8u, Ssse3) LAYOUTS(Quarter, 32f, Ssse3) LAYOUTS(Quarter, 16u, Ssse3) LAYOUTS(Quarter, 64f, Ssse3)};
RotateCopyTable gRotateQuarterTurnTable_Sse41 = {
    LAYOUTS(Quarter, 8u, Sse2) QUARTER_32F_FROM_SSE41 LAYOUTS(Quarter, 16u, Sse2) LAYOUTS(Quarter, 64f, Sse2)};
RotateCopyTable gRotateQuarterTurnTable_Avx = {
    LAYOUTS(Quarter, 8u, Sse2) QUARTER_32F_FROM_SSE41 LAYOUTS(Quarter, 16u, Sse2) LAYOUTS(Quarter, 64f, Avx)};
// clang-format on

}  // namespace vantrel
