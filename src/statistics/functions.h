// Declares the implementations that this theme's manifest names.
#pragma once

#include "statistics/kernels.h"

#define NMB_ROWS "statistics/functions.def"
#include "core/declarations.def"

namespace nmb::statistics {
using namespace nmb; // so that "using namespace nmb::statistics" is enough
}
