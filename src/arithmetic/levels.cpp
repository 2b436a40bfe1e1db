#include "arithmetic/functions.h"

using namespace nmb::arithmetic;

nmbResult nmbTableLookupu8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                           const uint8_t* lut, uint8_t* dst, uint32_t dstStride)
{
    Choice<nmbTableLookupu8C> choice;
    if (!choice.accepts(srcHeight && isImage(src, srcWidth, srcStride) && lut &&
                        isImage(dst, srcWidth, dstStride)))
        return NIMBRO_RESULT_BAD_ARGUMENT;
    return choice.callStatus(src, srcWidth, srcHeight, srcStride, lut, dst, dstStride);
}

nmbResult nmbConvertDepthu8s16(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                               uint32_t shift, int16_t* dst, uint32_t dstStride)
{
    Choice<nmbConvertDepthu8s16C> choice;
    if (!choice.accepts(srcHeight && isImage(src, srcWidth, srcStride) && isImage(dst, srcWidth, dstStride) &&
                        shift <= 8))
        return NIMBRO_RESULT_BAD_ARGUMENT;
    return choice.callStatus(src, srcWidth, srcHeight, srcStride, shift, dst, dstStride);
}

nmbResult nmbConvertDepths16u8(const int16_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                               uint32_t shift, nmbDepthPolicy policy, uint8_t* dst, uint32_t dstStride)
{
    Choice<nmbConvertDepths16u8C> choice;
    if (!choice.accepts(srcHeight && isImage(src, srcWidth, srcStride) && isImage(dst, srcWidth, dstStride) &&
                        shift <= 8))
        return NIMBRO_RESULT_BAD_ARGUMENT;
    return choice.callStatus(src, srcWidth, srcHeight, srcStride, shift, policy, dst, dstStride);
}
