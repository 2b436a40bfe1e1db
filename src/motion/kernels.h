/* Function types of the kernels in functions.def: routines that portable functions call through exported
 * pointers, so that the operation mode can replace them. */
#ifndef NIMBRO_MOTION_KERNELS_H
#define NIMBRO_MOTION_KERNELS_H

#include "nimbro/motion.h"

/* The sum of a block of 16 x 16 pixels */
typedef uint32_t nmbBlockSum(const uint8_t* block, uint32_t stride);
/* The sum of absolute differences between two blocks of 16 x 16 pixels, after each block's mean has been
 * subtracted from its pixels */
typedef uint32_t nmbBlockDifference(const uint8_t* a, const uint8_t* b, uint32_t stride);

/* Calculates the derivatives of a window along x and y. All rows are packed. The window's outermost values
 * have no derivatives, so Ix and Iy have two rows and two columns less. tmp has room for two rows of the
 * window. */
typedef void nmbWindowGradients(const float* src, float* Ix, float* Iy, float* tmp, int32_t width,
                                int32_t height);

#endif
