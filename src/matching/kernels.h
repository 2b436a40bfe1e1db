/* Function types of the kernels in functions.def: routines that portable functions call through exported
 * pointers, so that the operation mode can replace them. */
#ifndef NIMBRO_MATCHING_KERNELS_H
#define NIMBRO_MATCHING_KERNELS_H

#include "nimbro/matching.h"

/* Writes the dot products of a packed patch with "count" windows of the same size in an image, each one
 * column to the right of the one before. Pixel (patchWidth / 2, patchHeight / 2) of the first window lies at
 * (x, y). */
typedef void nmbPatchDotProducts(const uint8_t* patch, uint32_t patchWidth, uint32_t patchHeight,
                                 const uint8_t* src, uint32_t srcStride, uint32_t x, uint32_t y,
                                 uint32_t count, uint32_t* out);

#endif
