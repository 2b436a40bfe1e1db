// Declares the variants that functions.def lists, and the namespace of geometry/.
#pragma once

#include "nimbro/geometry.h"

#define NMB_ROWS "geometry/functions.def"
#include "core/declarations.def"

namespace nmb::geometry {
using namespace nmb; // so that "using namespace nmb::geometry" is enough
}
