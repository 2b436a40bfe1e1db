/* The types of this theme's kernels, as the manifest names them. */
#ifndef NIMBRO_MOTION_KERNELS_H
#define NIMBRO_MOTION_KERNELS_H

#include "nimbro/motion.h"

/* The sum of a block of 16 x 16 pixels, and the sum of absolute differences between two blocks from whose
 * pixels their means have been subtracted. */
typedef uint32_t nmbBlockSum(const uint8_t* block, uint32_t stride);
typedef uint32_t nmbBlockDifference(const uint8_t* a, const uint8_t* b, uint32_t stride);

/* The derivatives of a window of packed rows along x and y. Its outermost values have none, so Ix and Iy are
 * smaller by two rows and columns. tmp has room for two rows of the window. */
typedef void nmbWindowGradients(const float* src, float* Ix, float* Iy, float* tmp, int32_t width,
                                int32_t height);

#endif
