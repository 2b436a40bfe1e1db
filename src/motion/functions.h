// Declares the variants of the functions in functions.def, the kernels (routines that these functions share),
// and the namespace of motion/.
#pragma once

#include "motion/kernels.h"

#define NMB_ROWS "motion/functions.def"
#include "core/declarations.def"

namespace nmb::motion {
using namespace nmb; // so that "using namespace nmb::motion" is enough
}
