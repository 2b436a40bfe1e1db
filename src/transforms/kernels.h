/* The types of the routines in the NMB_KERNEL rows of transforms/functions.def. */
#ifndef NIMBRO_TRANSFORMS_KERNELS_H
#define NIMBRO_TRANSFORMS_KERNELS_H

#include "nimbro/transforms.h"

/* Interleaves two rows: a[0], b[0], a[1], b[1] and so on. */
typedef void nmbInterleave(const int16_t* a, const int16_t* b, uint32_t count, int16_t* out);

#endif
