// Declares the variants of the functions in functions.def, and the kernels: routines that these functions
// share.
#pragma once

#include "statistics/kernels.h"

#define NMB_ROWS "statistics/functions.def"
#include "core/declarations.def"

namespace nmb::statistics {
using namespace nmb; // so that "using namespace nmb::statistics" is enough
}
