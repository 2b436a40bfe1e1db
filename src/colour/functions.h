// What this theme's manifest names, and the namespace of what is its own.
#pragma once

#include "colour/kernels.h"

#define NMB_ROWS "colour/functions.def"
#include "core/declarations.def"

namespace nmb::colour {
using namespace nmb; // so that "using namespace nmb::colour" is enough
}
