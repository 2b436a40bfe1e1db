// What other folders of src/ may use of arithmetic/, besides its public functions.
#pragma once

#include "nimbro/arithmetic.h"

NIMBRO_BEGIN

/* The portable and the vector variant of nmbDotProduct8x8u8. */
__typeof__(nmbDotProduct8x8u8) nmbDotProduct8x8u8C;
__typeof__(nmbDotProduct8x8u8) nmbDotProduct8x8u8V __asm__("nmbV2b");

NIMBRO_END
