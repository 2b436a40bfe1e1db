// Declares the portable and the vector variant of each function that functions.def lists, and the exported
// pointers to the kernels: routines that these functions share.
#pragma once

#include "features/kernels.h"

#define NMB_ROWS "features/functions.def"
#include "core/declarations.def"

namespace nmb::features {
using namespace nmb; // so that "using namespace nmb::features" is enough
}
