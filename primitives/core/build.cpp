// The one variable of the dispatch.
#include "primitives/core/build.h"

int32_t vantrel::gBuildIndex = 0;
