/*
 * Calculates magnitudes and phases pixel by pixel, using the scalar functions of polar.h for
 * entire rows.
 */
#include "arithmetic/polar.h"

#include "arithmetic/elementwise.h"

using namespace nmb::arithmetic;

nmbResult nmbMagnitudes16C(NMB_SOURCES(int16_t, int16_t), NMB_RESULT(int16_t))
{
    return apply(singly(magnitudeOf), NMB_TWO_IMAGES);
}

nmbResult nmbPhases16C(NMB_SOURCES(int16_t, int16_t), NMB_RESULT(uint8_t))
{
    return apply(singly(phaseOf), NMB_TWO_IMAGES);
}
