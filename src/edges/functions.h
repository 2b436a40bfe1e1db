// What this theme's manifest names.
#pragma once

#include "nimbro/edges.h"

#define NMB_ROWS "edges/functions.def"
#include "core/theme.h"
