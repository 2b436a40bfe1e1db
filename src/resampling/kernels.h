/* The types of this theme's kernels, as the manifest names them. */
#ifndef NIMBRO_RESAMPLING_KERNELS_H
#define NIMBRO_RESAMPLING_KERNELS_H

#include "nimbro/resampling.h"

/* Means of boxes: columnCounts tells how many source columns each column of dst takes. columnSums has room
 * for a row of the source. The last argument isn't used. */
typedef void nmbReduceBoxes(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                            uint16_t* columnSums, uint8_t* dst, uint32_t dstWidth, uint32_t dstHeight,
                            uint32_t dstStride, const uint8_t* columnCounts, uint8_t lastCount);

#endif
