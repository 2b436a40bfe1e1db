// NEON intrinsics on every host: the processor's own on ARM, the same names and results elsewhere.
#pragma once

#ifdef __ARM_NEON
#    include <arm_neon.h>
#else
#    include "lanes/neonNames.h"
#endif
