// What this theme's manifest names.
#pragma once

#include "analysis/kernels.h"

#define NMB_ROWS "analysis/functions.def"
#include "core/theme.h"
