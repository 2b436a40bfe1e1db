/* Function types of the kernels in functions.def: routines that portable functions call through exported
 * pointers, so that the operation mode can replace them. */
#ifndef NIMBRO_RESAMPLING_KERNELS_H
#define NIMBRO_RESAMPLING_KERNELS_H

#include "nimbro/resampling.h"

/* Reduces an image to the means of boxes of pixels. Column x of dst is made of columnCounts[x] source
 * columns. columnSums has room for a row of the source. lastCount isn't used. */
typedef void nmbReduceBoxes(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                            uint16_t* columnSums, uint8_t* dst, uint32_t dstWidth, uint32_t dstHeight,
                            uint32_t dstStride, const uint8_t* columnCounts, uint8_t lastCount);

#endif
