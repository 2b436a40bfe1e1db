// What this theme's manifest names.
#pragma once

#include "filters/kernels.h"

#define NMB_ROWS "filters/functions.def"
#include "core/theme.h"
