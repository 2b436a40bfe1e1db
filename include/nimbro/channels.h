/* Images from single channels, and single channels from images. */
#ifndef NIMBRO_CHANNELS_H
#define NIMBRO_CHANNELS_H

#include "nimbro/frame.h"

#include <stdint.h>

NIMBRO_BEGIN

/* A channel by its position, or by its name where the format has one. */
typedef uint32_t nmbChannelType;
enum {
    NIMBRO_CHANNEL_0 = 0,
    NIMBRO_CHANNEL_1 = 1,
    NIMBRO_CHANNEL_2 = 2,
    NIMBRO_CHANNEL_3 = 3,
    NIMBRO_CHANNEL_R = 4,
    NIMBRO_CHANNEL_G = 5,
    NIMBRO_CHANNEL_B = 6,
    NIMBRO_CHANNEL_A = 7,
    NIMBRO_CHANNEL_Y = 8,
    NIMBRO_CHANNEL_U = 9,
    NIMBRO_CHANNEL_V = 10
};

typedef uint32_t nmbImageFormat;
enum {
    NIMBRO_FORMAT_RGB = 0,
    NIMBRO_FORMAT_RGBA = 1,
    NIMBRO_FORMAT_NV12 = 2, /* 4:2:0: src1 Y, src2 pairs of U, V */
    NIMBRO_FORMAT_NV21 = 3, /* 4:2:0: src1 Y, src2 pairs of V, U */
    NIMBRO_FORMAT_UYVY = 4, /* 4:2:2 in one plane */
    NIMBRO_FORMAT_YUYV = 5, /* 4:2:2 in one plane */
    NIMBRO_FORMAT_IYUV = 6, /* 4:2:0: src1 Y, src2 U, src3 V */
    NIMBRO_FORMAT_YUV4 = 7  /* 4:4:4: src1 Y, src2 U, src3 V */
};

/* Pixel x of dst holds sample x of each source in turn. Strides of 0 mean packed rows. */
NIMBRO_API nmbResult nmbChannelCombine2Planesu8(const uint8_t* src1, uint32_t srcWidth, uint32_t srcHeight,
                                                uint32_t src1Stride, const uint8_t* src2, uint32_t src2Stride,
                                                uint8_t* dst, uint32_t dstStride);
NIMBRO_API nmbResult nmbChannelCombine3Planesu8(const uint8_t* src1, uint32_t srcWidth, uint32_t srcHeight,
                                                uint32_t src1Stride, const uint8_t* src2, uint32_t src2Stride,
                                                const uint8_t* src3, uint32_t src3Stride, uint8_t* dst,
                                                uint32_t dstStride);
NIMBRO_API nmbResult nmbChannelCombine4Planesu8(const uint8_t* src1, uint32_t srcWidth, uint32_t srcHeight,
                                                uint32_t src1Stride, const uint8_t* src2, uint32_t src2Stride,
                                                const uint8_t* src3, uint32_t src3Stride, const uint8_t* src4,
                                                uint32_t src4Stride, uint8_t* dst, uint32_t dstStride);

/* Copies one channel to a plane of its own size: chroma has half the columns in NV12, NV21, UYVY, YUYV and
 * IYUV, and half the rows in NV12, NV21 and IYUV. Sources that the format doesn't have are ignored.
 *
 * Strides of 0 mean packed rows, except dstStride with RGB and RGBA, where it must be given. For NV12 and
 * NV21, a src2Stride below srcWidth stands for src2Stride + srcWidth / 2 bytes. All YUV formats need an even
 * width, all but UYVY and YUYV an even height. */
NIMBRO_API nmbResult nmbChannelExtractu8(const uint8_t* src1, uint32_t srcWidth, uint32_t srcHeight,
                                         uint32_t src1Stride, const uint8_t* src2, uint32_t src2Stride,
                                         const uint8_t* src3, uint32_t src3Stride, nmbChannelType srcChannel,
                                         nmbImageFormat srcFormat, uint8_t* dst, uint32_t dstStride);

NIMBRO_END

#endif
