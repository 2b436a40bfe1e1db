// What this theme's manifest names.
#pragma once

#include "nimbro/filters.h"

#define NMB_ROWS "filters/functions.def"
#include "core/theme.h"
