#include "filters/functions.h"

using namespace nmb::filters;

void nmbBoxFilter3x3u8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                       uint8_t* dst, uint32_t dstStride)
{
    Choice<nmbBoxFilter3x3u8C> choice;
    choice.gpuNeeds(multiples(2, srcWidth));
    choice.dspNeeds(multiples(8, srcWidth, srcStride, dstStride, dst) && multiples(4, src) &&
                    srcWidth >= 24 && srcHeight >= 3);
    NMB_CHECK(choice, src && dst && srcWidth && srcHeight && srcStride && dstStride &&
              ( srcStride >=srcWidth ) && srcWidth > 2 && srcHeight > 2);
    choice.call(src, srcWidth, srcHeight, srcStride, dst, dstStride);
}

void nmbBoxFilter5x5u8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                       uint8_t* dst, uint32_t dstStride)
{
    Choice<nmbBoxFilter5x5u8C> choice;
    choice.gpuNeeds(multiples(2, srcWidth));
    choice.dspNeeds(multiples(4, srcWidth, srcStride, dstStride, src) && multiples(8, dst) &&
                    srcWidth >= 12 && srcHeight >= 5);
    NMB_CHECK(choice, src && dst && srcWidth && srcHeight && srcStride && dstStride &&
              (srcStride >=srcWidth) && srcWidth > 4 && srcHeight > 4);
    choice.call(src, srcWidth, srcHeight, srcStride, dst, dstStride);
}

void nmbBoxFilter11x11u8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                         uint8_t* dst, uint32_t dstStride)
{
    Choice<nmbBoxFilter11x11u8C> choice;
    choice.gpuNeeds(multiples(2, srcWidth));
    choice.dspNeeds(multiples(4, srcWidth, srcStride, dstStride, src) && multiples(8, dst) &&
                    srcWidth >= 16 && srcHeight >= 11);
    NMB_CHECK(choice, src && dst && srcWidth && srcHeight && srcStride && dstStride &&
              ( srcStride >=srcWidth) && srcWidth > 10 && srcHeight > 10);
    choice.call(src, srcWidth, srcHeight, srcStride, dst, dstStride);
}

void nmbBoxFilterNxNf32(const float* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                        uint32_t N, float* dst, uint32_t dstStride)
{
    defaultStride(srcStride, srcWidth * 4);
    defaultStride(dstStride, srcWidth * 4);
    Choice<nmbBoxFilterNxNf32C> choice;
    choice.dspNeeds(multiples(8, src, srcStride) && srcWidth * 4 * srcHeight > smallImage);
    choice.row(uint64_t(srcWidth) * 4);
    NMB_CHECK(choice, src && dst && srcWidth && srcHeight && ((N & 1) != 0) && (srcStride >=srcWidth*4) &&
              (dstStride >=srcWidth*4) && srcWidth > 4 && srcHeight > 4);
    choice.call(src, srcWidth, srcHeight, srcStride, N, dst, dstStride);
}
