// Declares the implementations, ids and cells that this theme's manifest lists.
#pragma once

#include "features/kernels.h"

#define NMB_ROWS "features/functions.def"
#include "core/declarations.def"

namespace nmb::features {
using namespace nmb; // so that "using namespace nmb::features" is enough
}
