/* The types of this theme's kernels, as the manifest names them. */
#ifndef NIMBRO_MOTION_KERNELS_H
#define NIMBRO_MOTION_KERNELS_H

#include "nimbro/motion.h"

/* Blocks of 16 x 16 pixels: their sum, and the sum of absolute differences between two of them that are given
 * the same mean. */
typedef uint32_t nmbBlockSum(const uint8_t* block, uint32_t stride);
typedef uint32_t nmbBlockDifference(const uint8_t* a, const uint8_t* b, uint32_t stride);

/* The derivatives of a packed window, without its outermost values; tmp has room for two of its rows. */
typedef void nmbWindowGradients(const float* src, float* Ix, float* Iy, float* tmp, int32_t width,
                                int32_t height);

#endif
