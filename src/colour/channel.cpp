#include "colour/channel.h"

using namespace nmb::colour;

nmbResult nmbChannelCombine2Planesu8(const uint8_t* src1, uint32_t srcWidth, uint32_t srcHeight,
                                     uint32_t src1Stride, const uint8_t* src2, uint32_t src2Stride,
                                     uint8_t* dst, uint32_t dstStride)
{
    Choice<nmbChannelCombine2Planesu8C> choice;
    if (!choice.accepts(srcHeight && isImage(src1, srcWidth, src1Stride) &&
                        isImage(src2, srcWidth, src2Stride) && isImage<2>(dst, srcWidth, dstStride)))
        return NIMBRO_RESULT_BAD_ARGUMENT;
    return choice.callStatus(src1, srcWidth, srcHeight, src1Stride, src2, src2Stride, dst, dstStride);
}

nmbResult nmbChannelCombine3Planesu8(const uint8_t* src1, uint32_t srcWidth, uint32_t srcHeight,
                                     uint32_t src1Stride, const uint8_t* src2, uint32_t src2Stride,
                                     const uint8_t* src3, uint32_t src3Stride, uint8_t* dst,
                                     uint32_t dstStride)
{
    Choice<nmbChannelCombine3Planesu8C> choice;
    if (!choice.accepts(srcHeight && isImage(src1, srcWidth, src1Stride) &&
                        isImage(src2, srcWidth, src2Stride) && isImage(src3, srcWidth, src3Stride) &&
                        isImage<3>(dst, srcWidth, dstStride)))
        return NIMBRO_RESULT_BAD_ARGUMENT;
    return choice.callStatus(src1, srcWidth, srcHeight, src1Stride, src2, src2Stride, src3, src3Stride, dst,
                             dstStride);
}

nmbResult nmbChannelCombine4Planesu8(const uint8_t* src1, uint32_t srcWidth, uint32_t srcHeight,
                                     uint32_t src1Stride, const uint8_t* src2, uint32_t src2Stride,
                                     const uint8_t* src3, uint32_t src3Stride, const uint8_t* src4,
                                     uint32_t src4Stride, uint8_t* dst, uint32_t dstStride)
{
    Choice<nmbChannelCombine4Planesu8C> choice;
    if (!choice.accepts(srcHeight && isImage(src1, srcWidth, src1Stride) &&
                        isImage(src2, srcWidth, src2Stride) && isImage(src3, srcWidth, src3Stride) &&
                        isImage(src4, srcWidth, src4Stride) && isImage<4>(dst, srcWidth, dstStride)))
        return NIMBRO_RESULT_BAD_ARGUMENT;
    return choice.callStatus(src1, srcWidth, srcHeight, src1Stride, src2, src2Stride, src3, src3Stride, src4,
                             src4Stride, dst, dstStride);
}

nmbResult nmbChannelExtractu8(const uint8_t* src1, uint32_t srcWidth, uint32_t srcHeight, uint32_t src1Stride,
                              const uint8_t* src2, uint32_t src2Stride, const uint8_t* src3,
                              uint32_t src3Stride, nmbChannelType srcChannel, nmbImageFormat srcFormat,
                              uint8_t* dst, uint32_t dstStride)
{
    Choice<nmbChannelExtractu8C> choice;
    // A pixel has at most 4 bytes, so rows of fewer pixels can't exceed 32 bits.
    if (srcWidth > UINT32_MAX / 4 && srcFormat <= NIMBRO_FORMAT_YUV4)
        choice.row(uint64_t(srcWidth) * places[srcFormat][0].step);
    if (!choice.accepts(src1 && dst && srcWidth && srcHeight && srcChannel <= NIMBRO_CHANNEL_V &&
                        srcFormat <= NIMBRO_FORMAT_YUV4))
        return NIMBRO_RESULT_BAD_ARGUMENT;
    return choice.callStatus(src1, srcWidth, srcHeight, src1Stride, src2, src2Stride, src3, src3Stride,
                             srcChannel, srcFormat, dst, dstStride);
}
