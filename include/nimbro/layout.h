/* Pixels moved without being changed: transposes, flips, copies; and the rotated copy of a patch. */
#ifndef NIMBRO_LAYOUT_H
#define NIMBRO_LAYOUT_H

#include "nimbro/frame.h"

NIMBRO_BEGIN

/* Rows become columns: dst is srcHeight wide and srcWidth high and must not overlap src. */
NIMBRO_API void nmbTransposeu8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                               uint8_t* dst, uint32_t dstStride);
NIMBRO_API void nmbTransposeu16(const uint16_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                uint32_t srcStride, uint16_t* dst, uint32_t dstStride);
NIMBRO_API void nmbTransposef32(const float* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                                float* dst, uint32_t dstStride);
NIMBRO_API nmbResult nmbTransposeRGB888u8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                          uint32_t srcStride, uint8_t* dst, uint32_t dstStride);

/* Mirrors an image: dir 1 left to right, 2 top to bottom, 3 both. dst may be src when the strides are equal;
 * other overlaps are not supported. */
NIMBRO_API void nmbFlipu8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                          uint8_t* dst, uint32_t dstStride, int32_t dir);
NIMBRO_API void nmbFlipu16(const uint16_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                           uint16_t* dst, uint32_t dstStride, int32_t dir);
NIMBRO_API nmbResult nmbFlipRGB888u8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                     uint32_t srcStride, uint8_t* dst, uint32_t dstStride, int32_t dir);

/* Copies size bytes between regions that don't overlap; -1 for a null pointer. */
NIMBRO_API int nmbCopy(void* dst, const void* src, uint32_t size);

/* Cosine and sine of k/256 of a full turn, 16384 being 1. */
NIMBRO_API extern const int16_t phasorLUT[256][2];

/* Turns the middle of a 25 x 25 region into a 17 x 17 patch, both packed. The orientation counts 1/1024 of a
 * turn and is rounded to 1/256. */
NIMBRO_API void nmbCopyRotated17x17u8(const uint8_t* region, uint8_t* patch, uint32_t orientation);

NIMBRO_END

#endif
