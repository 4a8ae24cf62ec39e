// The 65 interior functions of a build, in the order of ResizeInteriorEntry.
#include "primitives/core/pixels.h"
#include "primitives/resize/interior/interior.h"

namespace vantrel {

// Builds one constant array of function pointers, through which a resize reaches the interior
// function for its filter, element type and layout. The macros first declare the functions by
// pasting their names together, then the table picks for each entry this build's own function or
// one from an older instruction set. The choice rests on compile-time constants, so nothing is
// decided or filled in at run time.
#define DECLARE(family, type, layout) PER_BUILD(ResizeInteriorFunction, Resize##family##Interior_##type##_##layout);
// Filters need just two layouts: their Cn function chooses its row and combine passes from
// `channels` and `stride` when called, so it covers three channels, four, and three with a spare
// fourth.
#define DECLARE_FILTERS(family, type) DECLARE(family, type, C1) DECLARE(family, type, Cn)
#define DECLARE_NEAREST(type) DECLARE(Nearest, type, C1) DECLARE(Nearest, type, C3) DECLARE(Nearest, type, C4)
FOR_EACH_TYPE(DECLARE_NEAREST)
FOR_EACH_TYPE(DECLARE_FILTERS, Linear)
FOR_EACH_TYPE(DECLARE_FILTERS, LinearAlt)
FOR_EACH_TYPE(DECLARE_FILTERS, CubicNewton)
FOR_EACH_TYPE(DECLARE_FILTERS, Cubic)
FOR_EACH_TYPE(DECLARE_FILTERS, Lanczos3)
FOR_EACH_TYPE(DECLARE_FILTERS, Lanczos3Alt)

// Some entries hold an older build's function. These say which builds borrow them.
constexpr bool kPlain = BUILD_IS(Plain), kSsse3 = BUILD_IS(Ssse3), kSse41 = BUILD_IS(Sse41);

// An entry: this build's function, or the SSE2 or the SSSE3 one if `borrows`.
#define OWN(family, format) IN_BUILD(Resize##family##Interior_##format)
// `borrows` is about the build being compiled. With `kSsse3 || kSse41`, those two builds point to
// the SSE2 function, while any other build, a newer one included, uses its own.
#define SSE2_IF(borrows, family, format) ((borrows) ? Resize##family##Interior_##format##_Sse2 : OWN(family, format))
#define SSSE3_IF(borrows, family, format) ((borrows) ? Resize##family##Interior_##format##_Ssse3 : OWN(family, format))

#if BUILD_IS(Plain)
#define TABLE gResizeInteriorPlainTable
#else
#define TABLE IN_BUILD(gResizeInteriorTable)
#endif

// The entries share one pointer type, so a swapped pair would still compile and run the wrong
// function. The order isn't uniform: the first twelve go C3, C1, C4, each as 8u, 16u, 32f, 16s,
// but the 64f ones go C1, C3, C4. Filters put Cn before C1, except for 64f. Some families have no
// 16s or 64f entries, so an index can't be carried over from one family to another.
constinit ResizeInteriorTable TABLE = {
    // A copy doesn't look at the sign, so the 16u functions serve 16s too.
    SSE2_IF(!kPlain, Nearest, 8u_C3),
    SSE2_IF(!kPlain, Nearest, 16u_C3),
    SSE2_IF(!kPlain, Nearest, 32f_C3),
    SSE2_IF(!kPlain, Nearest, 16u_C3),
    SSE2_IF(!kPlain, Nearest, 8u_C1),
    SSE2_IF(!kPlain, Nearest, 16u_C1),
    SSE2_IF(!kPlain, Nearest, 32f_C1),
    SSE2_IF(!kPlain, Nearest, 16u_C1),
    SSE2_IF(!kPlain, Nearest, 8u_C4),
    SSE2_IF(!kPlain, Nearest, 16u_C4),
    SSE2_IF(!kPlain, Nearest, 32f_C4),
    SSE2_IF(!kPlain, Nearest, 16u_C4),
    SSE2_IF(kSsse3 || kSse41, Nearest, 64f_C1),
    SSE2_IF(kSsse3 || kSse41, Nearest, 64f_C3),
    SSE2_IF(kSsse3 || kSse41, Nearest, 64f_C4),

    kPlain ? OWN(Linear, 8u_Cn) : OWN(LinearAlt, 8u_Cn),
    OWN(LinearAlt, 16u_Cn),
    OWN(LinearAlt, 32f_Cn),
    OWN(LinearAlt, 16s_Cn),
    kPlain ? OWN(Linear, 8u_C1) : OWN(LinearAlt, 8u_C1),
    OWN(LinearAlt, 16u_C1),
    OWN(LinearAlt, 32f_C1),
    OWN(LinearAlt, 16s_C1),

    OWN(Linear, 8u_Cn),
    OWN(Linear, 16u_Cn),
    SSE2_IF(kSsse3 || kSse41, Linear, 32f_Cn),
    OWN(Linear, 16s_Cn),
    OWN(Linear, 8u_C1),
    OWN(Linear, 16u_C1),
    SSSE3_IF(kSse41, Linear, 32f_C1),
    OWN(Linear, 16s_C1),
    SSSE3_IF(kSse41, Linear, 64f_C1),
    SSSE3_IF(kSse41, Linear, 64f_Cn),

    OWN(CubicNewton, 8u_Cn),
    OWN(CubicNewton, 16u_Cn),
    OWN(CubicNewton, 32f_Cn),
    OWN(CubicNewton, 8u_C1),
    OWN(CubicNewton, 16u_C1),
    OWN(CubicNewton, 32f_C1),

    OWN(Cubic, 8u_Cn),
    OWN(Cubic, 16u_Cn),
    SSE2_IF(kSsse3 || kSse41, Cubic, 32f_Cn),
    SSE2_IF(kSsse3, Cubic, 16s_Cn),
    OWN(Cubic, 8u_C1),
    OWN(Cubic, 16u_C1),
    SSSE3_IF(kSse41, Cubic, 32f_C1),
    OWN(Cubic, 16s_C1),
    SSSE3_IF(kSse41, Cubic, 64f_C1),
    OWN(Cubic, 64f_Cn),

    OWN(Lanczos3Alt, 8u_Cn),
    OWN(Lanczos3Alt, 16u_Cn),
    OWN(Lanczos3Alt, 32f_Cn),
    OWN(Lanczos3Alt, 8u_C1),
    OWN(Lanczos3Alt, 16u_C1),
    OWN(Lanczos3Alt, 32f_C1),

    OWN(Lanczos3, 8u_Cn),
    OWN(Lanczos3, 16u_Cn),
    OWN(Lanczos3, 32f_Cn),
    OWN(Lanczos3, 16s_Cn),
    OWN(Lanczos3, 8u_C1),
    OWN(Lanczos3, 16u_C1),
    OWN(Lanczos3, 32f_C1),
    OWN(Lanczos3, 16s_C1),
    OWN(Lanczos3, 64f_C1),
    OWN(Lanczos3, 64f_Cn),
};

}  // namespace vantrel
