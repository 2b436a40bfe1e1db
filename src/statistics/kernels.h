/* Function types of the kernels in functions.def: routines that portable functions call through exported
 * pointers, so that the operation mode can replace them. */
#ifndef NIMBRO_STATISTICS_KERNELS_H
#define NIMBRO_STATISTICS_KERNELS_H

#include "nimbro/statistics.h"

/* Writes the first ten members of nmbMoments for a tile of up to 32 x 32 pixels. Returns 0. */
typedef int32_t nmbTileMomentsu8(const uint8_t* tile, uint32_t width, uint32_t height, uint32_t stride,
                                 float* moments);
typedef int32_t nmbTileMomentss32(const int32_t* tile, uint32_t width, uint32_t height, uint32_t stride,
                                  float* moments);
typedef int32_t nmbTileMomentsf32(const float* tile, uint32_t width, uint32_t height, uint32_t stride,
                                  float* moments);

#endif
