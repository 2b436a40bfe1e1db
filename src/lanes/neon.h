// The NEON intrinsics: <arm_neon.h> on ARM, the same names with the same results on desktops.
#pragma once

#ifdef __ARM_NEON
#    include <arm_neon.h>
#else
#    include "lanes/neonNames.h"
#endif
