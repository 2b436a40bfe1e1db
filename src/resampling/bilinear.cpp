#include "resampling/functions.h"

using namespace nmb::resampling;

void nmbScaleDownBLu8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                      uint8_t* dst, uint32_t dstWidth, uint32_t dstHeight, uint32_t dstStride)
{
    defaultStride(srcStride, srcWidth);
    defaultStride(dstStride, dstWidth);
    Choice<nmbScaleDownBLu8C> choice;
    choice.gpuNeeds(multiples(16, src, dst) && multiples(8, srcStride, dstStride));
    choice.dspNeeds(srcWidth * srcHeight > smallImage && dstWidth * dstHeight > smallImage);
    NMB_CHECK(choice, src && srcWidth && srcHeight && (srcStride >= srcWidth) && dst && dstWidth &&
              dstHeight && (dstStride >= dstWidth));
    choice.call(src, srcWidth, srcHeight, srcStride, dst, dstWidth, dstHeight, dstStride);
}
