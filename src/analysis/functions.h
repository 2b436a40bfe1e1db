// What this theme's manifest names.
#pragma once

#include "nimbro/analysis.h"

#define NMB_ROWS "analysis/functions.def"
#include "core/theme.h"
