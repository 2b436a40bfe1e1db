// What this theme's manifest names.
#pragma once

#include "resampling/kernels.h"

#define NMB_ROWS "resampling/functions.def"
#include "core/theme.h"
