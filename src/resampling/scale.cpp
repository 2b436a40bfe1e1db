#include "resampling/functions.h"

using namespace nmb::resampling;

nmbResult nmbScaleu8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                     uint8_t* dst, uint32_t dstWidth, uint32_t dstHeight, uint32_t dstStride,
                     nmbInterpolationType interpolation)
{
    Choice<nmbScaleu8C> choice;
    if (!choice.accepts(srcHeight && dstHeight && isImage(src, srcWidth, srcStride) &&
                        isImage(dst, dstWidth, dstStride)))
        return NIMBRO_RESULT_BAD_ARGUMENT;
    return choice.callStatus(src, srcWidth, srcHeight, srcStride, dst, dstWidth, dstHeight, dstStride,
                             interpolation);
}
