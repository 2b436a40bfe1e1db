// Declares the implementations that this theme's manifest names.
#pragma once

#include "nimbro/arithmetic.h"

#define NMB_ROWS "arithmetic/functions.def"
#include "core/declarations.def"

namespace nmb::arithmetic {
using namespace nmb; // so that "using namespace nmb::arithmetic" is enough
}
