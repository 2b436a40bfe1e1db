// Declares the portable and the vector variants of the functions in functions.def.
#pragma once

#include "nimbro/arithmetic.h"

#define NMB_ROWS "arithmetic/functions.def"
#include "core/declarations.def"

namespace nmb::arithmetic {
using namespace nmb; // so that "using namespace nmb::arithmetic" is enough
}
