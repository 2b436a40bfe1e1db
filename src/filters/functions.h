// Declares the variants of the functions in filters/functions.def, and their ids.
#pragma once

#include "filters/kernels.h"

#define NMB_ROWS "filters/functions.def"
#include "core/declarations.def"

namespace nmb::filters {
using namespace nmb; // so that "using namespace nmb::filters" is enough
}
