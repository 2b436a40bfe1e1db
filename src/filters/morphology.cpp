#include "filters/morphology.h"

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
static nmbResult inWindows(uint32_t width, uint32_t height, Plane<const uint8_t> src, uint32_t size,
                           Plane<uint8_t> dst, const char* function = __builtin_FUNCTION())
{
    Choice<portable> choice(function);
    if (!choice.accepts(height && isImage(src.data, width, src.stride) &&
                        isImage(dst.data, width, dst.stride)))
        return NIMBRO_RESULT_BAD_ARGUMENT;
    return choice.callStatus(src.data, width, height, src.stride, size, dst.data, dst.stride);
}

NMB_WINDOWS(nmbFilterDilateNxNu8, nmbFilterDilateNxNu8C)
NMB_WINDOWS(nmbFilterErodeNxNu8, nmbFilterErodeNxNu8C)
