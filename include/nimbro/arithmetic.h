/* Element-wise arithmetic and differences of images. */
#ifndef NIMBRO_ARITHMETIC_H
#define NIMBRO_ARITHMETIC_H

#include "nimbro/export.h"

#include <stdint.h>

NIMBRO_BEGIN

/* |src1 - src2| for each element; both sources have the same stride. */
NIMBRO_API void nmbAbsDiffu8(const uint8_t* src1, const uint8_t* src2, uint32_t srcWidth, uint32_t srcHeight,
                             uint32_t srcStride, uint8_t* dst, uint32_t dstStride);

NIMBRO_END

#endif
