// What this theme defines for others beside its public functions.
#pragma once

#include "nimbro/arithmetic.h"

NIMBRO_BEGIN

/* Both variants of the patch's dot products. */
__typeof__(nmbDotProduct8x8u8) nmbDotProduct8x8u8C;
__typeof__(nmbDotProduct8x8u8) nmbDotProduct8x8u8V __asm__("nmbV2b");

NIMBRO_END
