// What other folders of src/ may use of arithmetic/, besides its public functions.
#pragma once

#include "nimbro/arithmetic.h"

NIMBRO_BEGIN

/* The portable and the vector variant of nmbDotProduct8x8u8. */
__typeof__(nmbDotProduct8x8u8) nmbDotProduct8x8u8C;
__typeof__(nmbDotProduct8x8u8) nmbDotProduct8x8u8V __asm__("nmbV2b");

/* The portable and the vector variants of nmbTransposeu8 and nmbTransposeu16. */
__typeof__(nmbTransposeu8) nmbTransposeu8C;
__typeof__(nmbTransposeu8) nmbTransposeu8V __asm__("nmbVaa");
__typeof__(nmbTransposeu16) nmbTransposeu16C;
__typeof__(nmbTransposeu16) nmbTransposeu16V __asm__("nmbVab");

NIMBRO_END

namespace nmb::arithmetic {

// True while calls to nmbDotProduct36x1s8() or nmbDotProduct36x4s8() can be observed, because they are traced
// or go to the remote library. Then neither may take the place of the other.
bool areDotProducts36Observed();

} // namespace nmb::arithmetic
