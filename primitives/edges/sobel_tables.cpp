// Each build's tables of Sobel passes and row filters, and the tables of taps.
#include "primitives/edges/sobel_passes.h"

namespace vantrel {

// clang-format off

// One entry of a pass table each.
#define ROW_PASS(name, ...) {.row = IN_BUILD(SobelRowPass##name)},
#define OWN_COLUMN_PASS(name) {.column = IN_BUILD(SobelColPass##name)},

#if BUILD_IS(Sse2)
#define FUSED_PASS(name, ...)
#else
#define FUSED_PASS(name, ...) {.fused = IN_BUILD(SobelRowPass##name)},
#endif

// SSE4.1 borrows most column passes from SSE2.
#if BUILD_IS(Sse41)
#define COLUMN_PASS(name) {.column = SobelColPass##name##_Sse2},
#else
#define COLUMN_PASS(name) OWN_COLUMN_PASS(name)
#endif

// A whole pass table.
#define PASSES                          \
  FOR_EACH_SOBEL_ROW_PASS(ROW_PASS)     \
  ROW_PASS(Split181)                    \
  FOR_EACH_SOBEL_FUSED_PASS(FUSED_PASS) \
  OWN_COLUMN_PASS(Scharr3)              \
  COLUMN_PASS(DerivFwd3)                \
  COLUMN_PASS(Smooth3)                  \
  OWN_COLUMN_PASS(Smooth5)              \
  COLUMN_PASS(DerivFwd5)                \
  COLUMN_PASS(SecondDeriv3)             \
  COLUMN_PASS(SecondDeriv5)             \
  COLUMN_PASS(SplitCombine3)            \
  OWN_COLUMN_PASS(Smooth5Accumulate)    \
  COLUMN_PASS(NegSmooth3)               \
  OWN_COLUMN_PASS(NegSmooth5)           \
  COLUMN_PASS(NegSmooth3)               \
  OWN_COLUMN_PASS(NegSmooth5)

const SobelPassEntry IN_BUILD(gSobelDxPassTable)[] = {PASSES};
const SobelPassEntry IN_BUILD(gSobelDyPassTable)[] = {PASSES};

#if !BUILD_IS(Sse2)
// A row of the filter table has a pass under the five border rules. With three taps, Replicate serves MirrorEdge too.
#define FILTER(rule, member, name) {.member = IN_BUILD(SobelRowFilter##name##rule)},
#define FILTERS_OF_3(...) {FOR_EACH_RULE_OF_3(FILTER, __VA_ARGS__) FILTER(Replicate, __VA_ARGS__)},
#define FILTERS_OF_5(...) {FOR_EACH_RULE_OF_5(FILTER, __VA_ARGS__)},
#define ROW_FILTERS(name, length) FILTERS_OF_##length(row, name)
#define FUSED_FILTERS(name, ...) FILTERS_OF_3(fused, name)

const SobelRowFilterTable IN_BUILD(gSobelRowFilterTable) = {
    FOR_EACH_SOBEL_ROW_PASS(ROW_FILTERS)
    FILTERS_OF_3(split, Split181)
    FOR_EACH_SOBEL_FUSED_PASS(FUSED_FILTERS)
};
#endif

#define FIVE_TAP_ROWS {{1, 4, 6, 4, 1}, {1, 2, 0, -2, -1}, {1, 0, -2, 0, 1}, {1, 1, 1, 1, 1}}

#if BUILD_IS(Sse2)  // for all builds
const int16_t gSobelDxKernels[16] = { 1,  4, 6, 4, 1,   1, 2, 0, -2, -1,    1, 2, 1,   1, 0, -1};
const int16_t gSobelDyKernels[16] = {-1, -2, 0, 2, 1,   1, 4, 6,  4,  1,   -1, 0, 1,   1, 2,  1};
#elif BUILD_IS(Ssse3)
alignas(16) const int16_t kSobelRowFilterKernels5_Ssse3[4][8] = FIVE_TAP_ROWS;
#elif BUILD_IS(Sse41)
alignas(16) const int16_t kSobelRowTaps5_Sse41[4][8] = FIVE_TAP_ROWS;
#endif
// clang-format on

}  // namespace vantrel
