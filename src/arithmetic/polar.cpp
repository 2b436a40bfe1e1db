/*
 * Hands the two images of gradient components to twoImages(), together with the portable variant
 * of each function.
 */
#include "arithmetic/images.h"

using namespace nmb::arithmetic;

nmbResult nmbMagnitudes16(NMB_SOURCES(int16_t, int16_t), NMB_RESULT(int16_t))
{
    return twoImages(NMB_FROM_TWO(nmbMagnitudes16C));
}

nmbResult nmbPhases16(NMB_SOURCES(int16_t, int16_t), NMB_RESULT(uint8_t))
{
    return twoImages(NMB_FROM_TWO(nmbPhases16C));
}
