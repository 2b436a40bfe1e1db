#include "filters/functions.h"

using namespace nmb::filters;

void nmbFilterMedian3x3u8(const uint8_t* src, uint32_t width, uint32_t height, uint8_t* dst)
{
    Choice<nmbFilterMedian3x3u8C> choice;
    choice.gpuNeeds(multiples(16, src, dst) && multiples(8, width));
    choice.dspNeeds(height >= 4 && width * height > smallImage && multiples(8, width, src, dst));
    NMB_CHECK(choice, src && dst && width && height);
    choice.call(src, width, height, width, dst, width);
}

void nmbFilterMedian3x3u8_v2(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                             uint8_t* dst, uint32_t dstStride)
{
    defaultStride(srcStride, srcWidth);
    defaultStride(dstStride, srcWidth);
    Choice<nmbFilterMedian3x3u8C> choice;
    choice.gpuNeeds(multiples(16, src, dst) && multiples(8, srcStride, dstStride) && srcStride >= srcWidth &&
                    dstStride >= srcWidth);
    choice.dspNeeds(srcStride * srcHeight > smallImage && srcHeight >= 4 &&
                    multiples(8, srcWidth, srcStride, dstStride, src, dst));
    NMB_CHECK(choice, src && dst && srcWidth && srcHeight && (srcStride >= srcWidth) && dstStride);
    choice.call(src, srcWidth, srcHeight, srcStride, dst, dstStride);
}

nmbResult nmbFilterMedianMxNs16(const int16_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                                uint32_t M, uint32_t N, int16_t* dst, uint32_t dstStride)
{
    const uint64_t row = uint64_t(srcWidth) * sizeof(int16_t);
    Choice<nmbFilterMedianMxNs16C> choice;
    if (!choice.accepts(src && dst && srcWidth && srcHeight && srcStride >= row && dstStride >= row &&
                        M >= 3 && M % 2 && N >= 3 && N % 2))
        return NIMBRO_RESULT_BAD_ARGUMENT;
    return choice.callStatus(src, srcWidth, srcHeight, srcStride, M, N, dst, dstStride);
}
