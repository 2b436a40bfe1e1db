// Declares the variants of the functions in functions.def, the kernels (routines that these functions share),
// and the namespace of resampling/.
#pragma once

#include "resampling/kernels.h"

#define NMB_ROWS "resampling/functions.def"
#include "core/declarations.def"

namespace nmb::resampling {
using namespace nmb; // "using namespace nmb::resampling" then covers both
}
