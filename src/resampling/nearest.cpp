#include "resampling/functions.h"

using namespace nmb::resampling;

int32_t nmbScaleDownNNu8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                         uint8_t* dst, uint32_t dstWidth, uint32_t dstHeight, uint32_t dstStride)
{
    Choice<nmbScaleDownNNu8C> choice;
    choice.gpuNeeds(multiples(16, src, dst));
    choice.dspNeeds(srcStride * srcHeight > smallImage);
    if (!choice.accepts(src && dst && srcWidth && srcHeight && dstWidth && dstHeight &&
                        (!srcStride || srcStride >= srcWidth) && (!dstStride || dstStride >= dstWidth)))
        return -1;
    return choice.call(src, srcWidth, srcHeight, srcStride, dst, dstWidth, dstHeight, dstStride);
}
