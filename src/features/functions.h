// What this theme's manifest names.
#pragma once

#include "features/kernels.h"

#define NMB_ROWS "features/functions.def"
#include "core/theme.h"
