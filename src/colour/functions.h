// What this theme's manifest names.
#pragma once

#include "colour/kernels.h"

#define NMB_ROWS "colour/functions.def"
#include "core/theme.h"
