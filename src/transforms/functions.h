// Declares the implementations, ids and cells that this theme's manifest lists.
#pragma once

#include "transforms/kernels.h"

#define NMB_ROWS "transforms/functions.def"
#include "core/declarations.def"

namespace nmb::transforms {
using namespace nmb; // so that "using namespace nmb::transforms" is enough
}
