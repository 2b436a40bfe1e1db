#include "filters/functions.h"

using namespace nmb::filters;

void nmbFilterDilate3x3u8(const uint8_t* src, uint32_t width, uint32_t height, uint8_t* dst)
{
    Choice<nmbFilterDilate3x3u8C> choice;
    choice.gpuNeeds(multiples(2, width, height));
    choice.dspNeeds(height >= 3 && width * height > smallImage && multiples(8, width, src, dst));
    NMB_CHECK(choice, src && width && height && dst);
    choice.call(src, width, height, width, dst, width);
}

void nmbFilterErode3x3u8(const uint8_t* src, uint32_t width, uint32_t height, uint8_t* dst)
{
    Choice<nmbFilterErode3x3u8C> choice;
    choice.gpuNeeds(multiples(16, src, dst) && multiples(8, width));
    choice.dspNeeds(height >= 3 && width * height > smallImage && multiples(8, width, src, dst));
    NMB_CHECK(choice, src && width && height && dst);
    choice.call(src, width, height, width, dst, width);
}

void nmbFilterDilate3x3u8_v2(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                             uint8_t* dst, uint32_t dstStride)
{
    defaultStride(srcStride, srcWidth);
    defaultStride(dstStride, srcWidth);
    Choice<nmbFilterDilate3x3u8C> choice;
    choice.gpuNeeds(multiples(2, srcWidth, srcHeight));
    choice.dspNeeds(srcStride * srcHeight > smallImage && srcHeight >= 3 &&
                    multiples(8, srcWidth, srcStride, dstStride, src, dst));
    NMB_CHECK(choice, src && srcWidth && srcHeight && (srcStride >= srcWidth) && dst &&
                          (dstStride >= srcWidth));
    choice.call(src, srcWidth, srcHeight, srcStride, dst, dstStride);
}

void nmbFilterErode3x3u8_v2(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                            uint8_t* dst, uint32_t dstStride)
{
    defaultStride(srcStride, srcWidth);
    defaultStride(dstStride, srcWidth);
    Choice<nmbFilterErode3x3u8C> choice;
    choice.gpuNeeds(multiples(16, src, dst) && multiples(8, srcStride, dstStride) && srcStride >= srcWidth &&
                    dstStride >= srcWidth);
    choice.dspNeeds(srcStride * srcHeight > smallImage && srcHeight >= 3 &&
                    multiples(8, srcWidth, srcStride, dstStride, src, dst));
    NMB_CHECK(choice, src && srcWidth && srcHeight && (srcStride >= srcWidth) && dst &&
                          (dstStride >= srcWidth));
    choice.call(src, srcWidth, srcHeight, srcStride, dst, dstStride);
}

template <auto& portable>
static nmbResult inWindows(Choice<portable> choice, const uint8_t* src, uint32_t width, uint32_t height,
                           uint32_t srcStride, uint32_t knlSize, uint8_t* dst, uint32_t dstStride)
{
    if (!choice.accepts(height && isImage(src, width, srcStride) && isImage(dst, width, dstStride)))
        return NIMBRO_RESULT_BAD_ARGUMENT;
    return choice.callStatus(src, width, height, srcStride, knlSize, dst, dstStride);
}

nmbResult nmbFilterDilateNxNu8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                               uint32_t knlSize, uint8_t* dst, uint32_t dstStride)
{
    return inWindows(Choice<nmbFilterDilateNxNu8C>(), src, srcWidth, srcHeight, srcStride, knlSize, dst,
                     dstStride);
}

nmbResult nmbFilterErodeNxNu8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                              uint32_t knlSize, uint8_t* dst, uint32_t dstStride)
{
    return inWindows(Choice<nmbFilterErodeNxNu8C>(), src, srcWidth, srcHeight, srcStride, knlSize, dst,
                     dstStride);
}
