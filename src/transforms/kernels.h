/* The types of this theme's kernels, as the manifest names them. */
#ifndef NIMBRO_TRANSFORMS_KERNELS_H
#define NIMBRO_TRANSFORMS_KERNELS_H

#include "nimbro/transforms.h"

/* Both rows' elements in turns */
typedef void nmbInterleave(const int16_t* a, const int16_t* b, uint32_t count, int16_t* out);

#endif
