// What this theme's manifest names.
#pragma once

#include "geometry/kernels.h"

#define NMB_ROWS "geometry/functions.def"
#include "core/theme.h"
