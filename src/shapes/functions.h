// Declares the implementations, ids and cells that this theme's manifest lists.
#pragma once

#include "shapes/kernels.h"

#define NMB_ROWS "shapes/functions.def"
#include "core/declarations.def"

namespace nmb::shapes {
using namespace nmb; // so that "using namespace nmb::shapes" is enough
}
