// What this theme's manifest names.
#pragma once

#include "nimbro/geometry.h"

#define NMB_ROWS "geometry/functions.def"
#include "core/theme.h"
