/* The types of this theme's kernels, as the manifest names them. */
#ifndef NIMBRO_FILTERS_KERNELS_H
#define NIMBRO_FILTERS_KERNELS_H

#include "nimbro/filters.h"

typedef void nmbThreshold(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                          uint8_t* dst, uint32_t dstStride, uint32_t threshold);

/* dst holds the smoothed image, and then the result. */
typedef void nmbAdaptiveThreshold(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                  uint32_t srcStride, uint8_t maxValue, uint32_t thresholdType, int32_t value,
                                  uint8_t* dst, uint32_t dstStride);

#endif
