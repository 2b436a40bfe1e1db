/* The types of this theme's kernels, as the manifest names them. */
#ifndef NIMBRO_MATCHING_KERNELS_H
#define NIMBRO_MATCHING_KERNELS_H

#include "nimbro/matching.h"

/* The dot products of a packed patch with count windows side by side; the first one has its pixel
 * (patchWidth / 2, patchHeight / 2) at (x, y). */
typedef void nmbPatchDotProducts(const uint8_t* patch, uint32_t patchWidth, uint32_t patchHeight,
                                 const uint8_t* src, uint32_t srcStride, uint32_t x, uint32_t y,
                                 uint32_t count, uint32_t* out);

#endif
