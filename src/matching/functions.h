// Declares the portable and the vector variant of each function that functions.def lists, and the exported
// pointers to the kernels: routines that these functions share.
#pragma once

#include "matching/kernels.h"

#define NMB_ROWS "matching/functions.def"
#include "core/declarations.def"

namespace nmb::matching {
using namespace nmb; // so that "using namespace nmb::matching" is enough
}
