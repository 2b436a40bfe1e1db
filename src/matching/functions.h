// Declares the implementations, ids and cells that this theme's manifest lists.
#pragma once

#include "matching/kernels.h"

#define NMB_ROWS "matching/functions.def"
#include "core/declarations.def"

namespace nmb::matching {
using namespace nmb; // so that "using namespace nmb::matching" is enough
}
