// Declares the implementations, ids and cells that this theme's manifest lists.
#pragma once

#include "motion/kernels.h"

#define NMB_ROWS "motion/functions.def"
#include "core/declarations.def"

namespace nmb::motion {
using namespace nmb; // so that "using namespace nmb::motion" is enough
}
