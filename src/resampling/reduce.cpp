#include "resampling/functions.h"

using namespace nmb::resampling;

// ---- By 2 and by 4

int32_t nmbScaleDownBy2u8(const uint8_t* src, uint32_t width, uint32_t height, uint8_t* dst)
{
    Choice<nmbScaleDownBy2u8C> choice;
    choice.gpuNeeds(multiples(16, src, dst));
    choice.dspNeeds(width * height > smallImage && multiples(8, width) && multiples(4, src, dst));
    if (!choice.accepts(src && dst && width && height && multiples(2, width, height)))
        return -1;
    return choice.call(src, width, height, width, dst, width / 2);
}

int32_t nmbScaleDownBy2u8_v2(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                             uint8_t* dst, uint32_t dstStride)
{
    defaultStride(srcStride, srcWidth);
    defaultStride(dstStride, srcWidth / 2);
    const bool fits = srcStride >= srcWidth && dstStride >= srcWidth / 2;
    Choice<nmbScaleDownBy2u8C> choice;
    choice.gpuNeeds(fits && multiples(16, src, dst) && multiples(8, srcWidth, srcStride, dstStride));
    choice.dspNeeds(srcWidth * srcHeight > smallImage && multiples(8, srcStride) &&
                    multiples(4, src, dst, dstStride));
    if (!choice.accepts(src && dst && srcWidth && srcHeight && multiples(2, srcWidth, srcHeight) && fits))
        return -1;
    return choice.call(src, srcWidth, srcHeight, srcStride, dst, dstStride);
}

int32_t nmbScaleDownBy4u8(const uint8_t* src, uint32_t width, uint32_t height, uint8_t* dst)
{
    Choice<nmbScaleDownBy4u8C> choice;
    choice.gpuNeeds(multiples(16, src, dst));
    choice.dspNeeds(width * height > smallImage && multiples(8, width, src, dst));
    if (!choice.accepts(src && dst && width && height && multiples(4, width, height)))
        return -1;
    return choice.call(src, width, height, width, dst, width / 4);
}

int32_t nmbScaleDownBy4u8_v2(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                             uint8_t* dst, uint32_t dstStride)
{
    defaultStride(srcStride, srcWidth);
    defaultStride(dstStride, srcWidth / 4);
    const bool fits = srcStride >= srcWidth && dstStride >= srcWidth / 4;
    Choice<nmbScaleDownBy4u8C> choice;
    choice.gpuNeeds(fits && multiples(16, src, dst) && multiples(8, srcWidth, srcStride, dstStride));
    choice.dspNeeds(srcWidth * srcHeight > smallImage && multiples(8, src, dst, srcStride, dstStride));
    if (!choice.accepts(src && dst && srcWidth && srcHeight && multiples(4, srcWidth, srcHeight) && fits))
        return -1;
    return choice.call(src, srcWidth, srcHeight, srcStride, dst, dstStride);
}

// ---- By 3:2. Both variants take a stride of 0 for packed rows.

int32_t nmbScaleDown3To2u8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                           uint8_t* dst, uint32_t dstStride)
{
    Choice<nmbScaleDown3To2u8C> choice;
    choice.gpuNeeds(multiples(16, src, dst));
    choice.dspNeeds(srcStride * srcHeight > smallImage && multiples(8, src, dst, srcStride) &&
                    multiples(2, dstStride));
    if (!choice.accepts(src && dst && srcWidth && srcHeight && (!srcStride || srcStride >= srcWidth) &&
                        (!dstStride || dstStride >= srcWidth / 3 * 2)))
        return -1;
    return choice.call(src, srcWidth, srcHeight, srcStride, dst, dstStride);
}

// ---- By whole ratios

// True if the source's width and height are multiples of the result's. Also true where the result has a size
// of 0: NMB_CHECK refuses and logs that.
static bool divides(uint32_t width, uint32_t height, uint32_t dstWidth, uint32_t dstHeight)
{
    return !dstWidth || !dstHeight || !(width % dstWidth || height % dstHeight);
}

void nmbScaleDownu8(const uint8_t* src, uint32_t width, uint32_t height, uint8_t* dst, uint32_t dstWidth,
                    uint32_t dstHeight)
{
    if (!divides(width, height, dstWidth, dstHeight))
        return logRefused();
    Choice<nmbScaleDownu8C> choice;
    choice.gpuNeeds(multiples(16, src, dst) && multiples(8, width));
    choice.dspNeeds(width * height > smallImage && multiples(8, src, dst));
    NMB_CHECK(choice, src && dst && width && height && dstWidth && dstHeight && width >= dstWidth &&
              height >= dstHeight);
    choice.call(src, width, height, width, dst, dstWidth, dstHeight, dstWidth);
}

void nmbScaleDownu8_v2(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                       uint8_t* dst, uint32_t dstWidth, uint32_t dstHeight, uint32_t dstStride)
{
    if (!divides(srcWidth, srcHeight, dstWidth, dstHeight))
        return logRefused();
    defaultStride(srcStride, srcWidth);
    defaultStride(dstStride, dstWidth);
    Choice<nmbScaleDownu8C> choice;
    choice.gpuNeeds(multiples(16, src, dst) && multiples(8, srcWidth, srcStride, dstStride) &&
                    srcStride >= srcWidth && dstStride >= dstWidth);
    choice.dspNeeds(srcStride * srcHeight > smallImage && multiples(8, src, dst, srcStride, dstStride));
    NMB_CHECK(choice, src && dst && srcWidth && srcHeight && (srcStride >= srcWidth) && dstWidth &&
              dstHeight && (dstStride >= dstWidth) && srcWidth >= dstWidth && srcHeight >= dstHeight);
    choice.call(src, srcWidth, srcHeight, srcStride, dst, dstWidth, dstHeight, dstStride);
}
