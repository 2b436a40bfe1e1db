// What this theme's manifest names.
#pragma once

#include "edges/kernels.h"

#define NMB_ROWS "edges/functions.def"
#include "core/theme.h"
