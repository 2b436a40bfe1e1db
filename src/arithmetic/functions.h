// What this theme's manifest names.
#pragma once

#include "nimbro/arithmetic.h"

#define NMB_ROWS "arithmetic/functions.def"
#include "core/theme.h"
