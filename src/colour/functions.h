// Declares the functions, kernels and cells of this theme's manifest, and the namespace of its private names.
#pragma once

#include "colour/kernels.h"

#define NMB_ROWS "colour/functions.def"
#include "core/declarations.def"

namespace nmb::colour {
using namespace nmb; // so that "using namespace nmb::colour" is enough
}
