/* Packed YCbCr 4:2:0 and JPEG blocks to RGB, and images turned by 180 degrees.
 *
 * These functions don't interpolate chroma. They convert images of any size whole; one that isn't accepted is
 * logged and nothing is written. RGB565 has red in its low 5 bits. */
#ifndef NIMBRO_COLORBLOCKS_H
#define NIMBRO_COLORBLOCKS_H

#include "nimbro/export.h"

#include <stdint.h>

NIMBRO_BEGIN

/* Video-range luma with a plane of chroma pairs directly behind it, Cr FIRST, to the bytes R, G, B and 255. A
 * stride of 0 means packed rows; dstStride is rounded down to a multiple of 4. The first form takes packed
 * rows. With an odd width the last pair has one byte only, and its Cb is that of the pair before. */
NIMBRO_API void nmbColorYUV420toRGB8888u8(const uint8_t* src, uint32_t width, uint32_t height, uint8_t* dst);
NIMBRO_API void nmbColorYCrCb420PseudoPlanarToRGB8888u8(const uint8_t* src, uint32_t srcWidth,
                                                        uint32_t srcHeight, uint32_t srcYStride,
                                                        uint32_t srcCStride, uint8_t* dst,
                                                        uint32_t dstStride);

/* The same in packed rows and with Cb first, to RGB565, upright or turned. */
NIMBRO_API void nmbColorYUV420toRGB565u8(const uint8_t* src, uint32_t width, uint32_t height, uint8_t* dst);
NIMBRO_API void nmbColorYUV420toRGB565u8Rotate180(const uint8_t* src, uint32_t width, uint32_t height,
                                                  uint8_t* dst);

/* The units of a JPEG image, row by row from left to right, to packed RGB888. A unit is one to four blocks of
 * luma, then one of Cb and one of Cr, each 8 rows of 8 bytes. H and V say how many luma blocks it has side by
 * side and one above the other. Units at the right and lower edge are whole in the source, whatever the size.
 * Chroma counts from 127.5, so no grey is exact: green is 1 off to one side, red and blue to the other. */
NIMBRO_API void nmbColorYCrCbH1V1toRGB888u8(const uint8_t* src, uint32_t width, uint32_t height,
                                            uint8_t* dst);
NIMBRO_API void nmbColorYCrCbH2V1toRGB888u8(const uint8_t* src, uint32_t width, uint32_t height,
                                            uint8_t* dst);
NIMBRO_API void nmbColorYCrCbH1V2toRGB888u8(const uint8_t* src, uint32_t width, uint32_t height,
                                            uint8_t* dst);
NIMBRO_API void nmbColorYCrCbH2V2toRGB888u8(const uint8_t* src, uint32_t width, uint32_t height,
                                            uint8_t* dst);

/* RGB888 to RGB565, turned. A stride of 0 means packed rows. */
NIMBRO_API void nmbColorRGB888ToRGB565Rotate180u8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                                  uint32_t srcStride, uint8_t* dst, uint32_t dstStride);

NIMBRO_END

#endif
