// What this theme's manifest names, and the namespace of what is its own.
#pragma once

#include "filters/kernels.h"

#define NMB_ROWS "filters/functions.def"
#include "core/declarations.def"

namespace nmb::filters {
using namespace nmb; // so that "using namespace nmb::filters" is enough
}
