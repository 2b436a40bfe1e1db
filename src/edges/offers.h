// What other folders of src/ may use of edges/, besides its public functions.
#pragma once

#include "nimbro/edges.h"

NIMBRO_BEGIN

/* The vector variants of nmbImageGradientSobelPlanars8_v2, nmbImageGradientSobelPlanars16_v2 and
 * nmbImageGradientSobelPlanarf32_v2. */
__typeof__(nmbImageGradientSobelPlanars8_v2) nmbImageGradientSobelPlanars8V __asm__("nmbV6a");
__typeof__(nmbImageGradientSobelPlanars16_v2) nmbImageGradientSobelPlanars16V __asm__("nmbV6b");
__typeof__(nmbImageGradientSobelPlanarf32_v2) nmbImageGradientSobelPlanarf32V __asm__("nmbV6c");

NIMBRO_END
