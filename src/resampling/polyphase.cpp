#include "resampling/functions.h"

using namespace nmb::resampling;

// Source positions are 32-bit integers with 17 fractional bits, which leaves 14 bits for the pixel.
static bool canEnlarge(uint32_t srcWidth, uint32_t srcHeight, uint32_t dstWidth, uint32_t dstHeight)
{
    constexpr uint32_t end = 16384;
    return srcWidth <= dstWidth && srcHeight <= dstHeight && dstWidth < end && dstHeight < end;
}

void nmbScaleUpPolyu8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                      uint8_t* dst, uint32_t dstWidth, uint32_t dstHeight, uint32_t dstStride)
{
    Choice<nmbScaleUpPolyu8C> choice;
    choice.gpuNeeds(multiples(16, src, dst) && multiples(8, srcStride, dstStride));
    choice.dspNeeds(srcWidth * srcHeight > smallImage &&
                    multiples(8, src, dst, srcStride, dstStride, srcWidth, dstWidth) &&
                    srcWidth * 254 >= dstWidth && srcWidth <= dstWidth && srcHeight <= dstHeight);
    if (!canEnlarge(srcWidth, srcHeight, dstWidth, dstHeight))
        src = nullptr; // makes NMB_CHECK refuse the call, though its condition doesn't mention it
    NMB_CHECK(choice, src && dst && srcWidth && srcHeight && (srcStride == 0 || srcStride >= srcWidth) &&
              dstWidth && dstHeight && (dstStride == 0 || dstStride >= dstWidth));
    choice.call(src, srcWidth, srcHeight, srcStride, dst, dstWidth, dstHeight, dstStride);
}

void nmbScaleUpPolyInterleaveu8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                                uint8_t* dst, uint32_t dstWidth, uint32_t dstHeight, uint32_t dstStride)
{
    Choice<nmbScaleUpPolyInterleaveu8C> choice;
    choice.gpuNeeds(multiples(16, src, dst) && multiples(8, srcStride, dstStride));
    choice.dspNeeds(srcWidth * srcHeight > smallImage && multiples(8, src, dst, srcStride, dstStride));
    if (!canEnlarge(srcWidth, srcHeight, dstWidth, dstHeight))
        src = nullptr;
    NMB_CHECK(choice, src && dst && srcWidth && srcHeight && dstWidth && dstHeight && (srcStride==0 ||
              srcStride >=srcWidth*2) && (dstStride == 0 || dstStride >= dstWidth*2));
    choice.call(src, srcWidth, srcHeight, srcStride, dst, dstWidth, dstHeight, dstStride);
}
