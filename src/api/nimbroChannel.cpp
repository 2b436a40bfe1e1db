/*
 * Interleaves two, three or four 8-bit planes into one image, and extracts one channel from an
 * image given as up to three planes. The combining functions fill in the strides first and then
 * test pointers, sizes and strides in one condition; NMB_STATUS makes the call and returns the
 * status. The extracting function passes its strides as they come and checks the ranges of its
 * enum values.
 */
#include "frame/dispatch.h"

using namespace nmb;

nmbResult nmbChannelCombine2Planesu8(const uint8_t* src1, uint32_t srcWidth, uint32_t srcHeight,
                                     uint32_t src1Stride, const uint8_t* src2, uint32_t src2Stride,
                                     uint8_t* dst, uint32_t dstStride)
{
    // The defaults have to be set before NMB_STATUS, whose condition compares each stride with its
    // row.
    defaultStride(src1Stride, srcWidth);
    defaultStride(src2Stride, srcWidth);
    // A result row holds two bytes for each pixel: 640 pixels need 1280, and a dstStride of 1000
    // is rejected.
    defaultStride(dstStride, 2 * srcWidth);
    NMB_STATUS(462,
               (src1 && src2 && dst && srcWidth && srcHeight && src1Stride >= srcWidth &&
                src2Stride >= srcWidth && dstStride >= 2 * srcWidth),
               nmbChannelCombine2Planesu8C, src1, srcWidth, srcHeight, src1Stride, src2, src2Stride, dst,
               dstStride);
}

nmbResult nmbChannelCombine3Planesu8(const uint8_t* src1, uint32_t srcWidth, uint32_t srcHeight,
                                     uint32_t src1Stride, const uint8_t* src2, uint32_t src2Stride,
                                     const uint8_t* src3, uint32_t src3Stride, uint8_t* dst,
                                     uint32_t dstStride)
{
    defaultStride(src1Stride, srcWidth);
    defaultStride(src2Stride, srcWidth);
    defaultStride(src3Stride, srcWidth);
    // With three planes a row of 640 pixels takes 1920 bytes. The factor here and the one in the
    // condition must stay the same, or a default stride could fail the check.
    defaultStride(dstStride, 3 * srcWidth);
    NMB_STATUS(463,
               (src1 && src2 && src3 && dst && srcWidth && srcHeight && src1Stride >= srcWidth &&
                src2Stride >= srcWidth && src3Stride >= srcWidth && dstStride >= 3 * srcWidth),
               nmbChannelCombine3Planesu8C, src1, srcWidth, srcHeight, src1Stride, src2, src2Stride, src3,
               src3Stride, dst, dstStride);
}

nmbResult nmbChannelCombine4Planesu8(const uint8_t* src1, uint32_t srcWidth, uint32_t srcHeight,
                                     uint32_t src1Stride, const uint8_t* src2, uint32_t src2Stride,
                                     const uint8_t* src3, uint32_t src3Stride, const uint8_t* src4,
                                     uint32_t src4Stride, uint8_t* dst, uint32_t dstStride)
{
    defaultStride(src1Stride, srcWidth);
    defaultStride(src2Stride, srcWidth);
    defaultStride(src3Stride, srcWidth);
    defaultStride(src4Stride, srcWidth);
    defaultStride(dstStride, 4 * srcWidth);
    NMB_STATUS(464,
               (src1 && src2 && src3 && src4 && dst && srcWidth && srcHeight && src1Stride >= srcWidth &&
                src2Stride >= srcWidth && src3Stride >= srcWidth && src4Stride >= srcWidth &&
                dstStride >= 4 * srcWidth),
               nmbChannelCombine4Planesu8C, src1, srcWidth, srcHeight, src1Stride, src2, src2Stride, src3,
               src3Stride, src4, src4Stride, dst, dstStride);
}

nmbResult nmbChannelExtractu8(const uint8_t* src1, uint32_t srcWidth, uint32_t srcHeight, uint32_t src1Stride,
                              const uint8_t* src2, uint32_t src2Stride, const uint8_t* src3,
                              uint32_t src3Stride, nmbChannelType srcChannel, nmbImageFormat srcFormat,
                              uint8_t* dst, uint32_t dstStride)
{
    // NIMBRO_CHANNEL_V and NIMBRO_FORMAT_YUV4 are the highest values let through, so an enum value
    // added above them is rejected until these bounds move. src2 and src3 are not in the
    // condition, so a null there doesn't fail it.
    NMB_STATUS(465,
               (src1 && dst && srcWidth && srcHeight && srcChannel <= NIMBRO_CHANNEL_V &&
                srcFormat <= NIMBRO_FORMAT_YUV4),
               nmbChannelExtractu8C, src1, srcWidth, srcHeight, src1Stride, src2, src2Stride, src3,
               src3Stride, srcChannel, srcFormat, dst, dstStride);
}
