// Declares the portable and the vector variant of each function that functions.def lists, and the exported
// pointers to the kernels: routines that these functions share.
#pragma once

#include "shapes/kernels.h"

#define NMB_ROWS "shapes/functions.def"
#include "core/declarations.def"

namespace nmb::shapes {
using namespace nmb; // so that "using namespace nmb::shapes" is enough
}
