/* The types of the routines in the NMB_KERNEL rows of filters/functions.def. */
#ifndef NIMBRO_FILTERS_KERNELS_H
#define NIMBRO_FILTERS_KERNELS_H

#include "nimbro/filters.h"

typedef void nmbThreshold(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                          uint8_t* dst, uint32_t dstStride, uint32_t threshold);

/* dst must hold the smoothed image. The result replaces it. */
typedef void nmbAdaptiveThreshold(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                  uint32_t srcStride, uint8_t maxValue, uint32_t thresholdType, int32_t value,
                                  uint8_t* dst, uint32_t dstStride);

#endif
