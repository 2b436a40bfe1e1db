// Declares the variants of the functions in transforms/functions.def, and their ids.
#pragma once

#include "transforms/kernels.h"

#define NMB_ROWS "transforms/functions.def"
#include "core/declarations.def"

namespace nmb::transforms {
using namespace nmb; // so that "using namespace nmb::transforms" is enough
}
