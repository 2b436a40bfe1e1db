// Declares the variants of the functions in edges/functions.def, and their ids.
#pragma once

#include "nimbro/edges.h"

#define NMB_ROWS "edges/functions.def"
#include "core/declarations.def"

namespace nmb::edges {
using namespace nmb; // so that "using namespace nmb::edges" is enough
}
