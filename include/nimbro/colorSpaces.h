/* RGB to grey, YCrCb, HSV and Lab.
 *
 * A stride of 0 means packed rows. An image that isn't accepted is logged and nothing is written. */
#ifndef NIMBRO_COLORSPACES_H
#define NIMBRO_COLORSPACES_H

#include "nimbro/frame.h"

NIMBRO_BEGIN

/* BT.601 luma of RGB888. */
NIMBRO_API void nmbColorRGB888ToGrayu8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                       uint32_t srcStride, uint8_t* dst, uint32_t dstStride);

/* RGB888 to full-range BT.601 in the order Y, Cr, Cb. The first form takes packed rows. */
NIMBRO_API void nmbColorRGB888toYCrCbu8(const uint8_t* src, uint32_t width, uint32_t height, uint8_t* dst);
NIMBRO_API void nmbColorRGB888toYCrCbu8_v2(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                           uint32_t srcStride, uint8_t* dst, uint32_t dstStride);

/* RGB888 to hue, saturation and value, each 0 to 255: red has hue 0, green 85, blue 170. Returns 3 for an
 * image that isn't accepted, without a log line. */
NIMBRO_API nmbResult nmbColorRGB888ToHSV888u8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                              uint32_t srcStride, uint8_t* dst, uint32_t dstStride);

/* sRGB to CIE Lab for D65, as the bytes L (0 to 100), a and b (signed) and 0. Unlike the name says, the
 * source has BLUE first: B, G, R and a byte that is ignored. */
NIMBRO_API void nmbColorRGBA8888ToLABu8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                        uint32_t srcStride, uint8_t* dst, uint32_t dstStride);

/* 65536 / x, rounded; 0 for 0. */
NIMBRO_API extern const uint32_t OneByxLUT[256];
/* The sRGB decoding curve; 16384 stands for 1. */
NIMBRO_API extern const uint16_t POW2DOT4TABLE2[256];
/* The cube root of i / 256; 16384 stands for 1, which the last entry repeats. */
NIMBRO_API extern const uint16_t POW1O3TABLE[258];

NIMBRO_END

#endif
