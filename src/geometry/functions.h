// What this theme's manifest names, and the namespace of what is its own.
#pragma once

#include "nimbro/geometry.h"

#define NMB_ROWS "geometry/functions.def"
#include "core/declarations.def"

namespace nmb::geometry {
using namespace nmb; // so that "using namespace nmb::geometry" is enough
}
