// What this theme's manifest names, and the namespace of what is its own.
#pragma once

#include "transforms/kernels.h"

#define NMB_ROWS "transforms/functions.def"
#include "core/declarations.def"

namespace nmb::transforms {
using namespace nmb; // so that "using namespace nmb::transforms" is enough
}
