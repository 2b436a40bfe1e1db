// What this theme's manifest names.
#pragma once

#include "nimbro/features.h"

#define NMB_ROWS "features/functions.def"
#include "core/theme.h"
