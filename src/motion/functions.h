// Declares the variants and kernels that functions.def lists, and the namespace of motion/.
#pragma once

#include "motion/kernels.h"

#define NMB_ROWS "motion/functions.def"
#include "core/declarations.def"

namespace nmb::motion {
using namespace nmb; // so that "using namespace nmb::motion" is enough
}
