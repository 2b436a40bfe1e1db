// What this theme's manifest names, and the namespace of what is its own.
#pragma once

#include "resampling/kernels.h"

#define NMB_ROWS "resampling/functions.def"
#include "core/declarations.def"

namespace nmb::resampling {
using namespace nmb; // so that "using namespace nmb::resampling" is enough
}
