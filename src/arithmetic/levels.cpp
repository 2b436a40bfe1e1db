/*
 * Checks the arguments of table lookups and depth conversions, then passes them to a variant
 * through a Choice, which is given the portable function from levelsC.cpp. If the checks fail, no
 * variant is called.
 */
#include "arithmetic/images.h"

using namespace nmb::arithmetic;

nmbResult nmbTableLookupu8(NMB_SOURCE(uint8_t), const uint8_t* lut, NMB_RESULT(uint8_t))
{
    Choice<nmbTableLookupu8C> choice;
    // height is tested apart because isImage() gets only the width and stride.
    if (!choice.accepts(height && isImage(src, width, srcStride) && lut && isImage(dst, width, dstStride)))
        return NIMBRO_RESULT_BAD_ARGUMENT;
    return choice.callStatus(src, width, height, srcStride, lut, dst, dstStride);
}

nmbResult nmbConvertDepthu8s16(NMB_SOURCE(uint8_t), uint32_t shift, NMB_RESULT(int16_t))
{
    Choice<nmbConvertDepthu8s16C> choice;
    if (!choice.accepts(height && isImage(src, width, srcStride) && isImage(dst, width, dstStride) &&
                        shift <= 8))
        return NIMBRO_RESULT_BAD_ARGUMENT;
    return choice.callStatus(src, width, height, srcStride, shift, dst, dstStride);
}

nmbResult nmbConvertDepths16u8(NMB_SOURCE(int16_t), uint32_t shift, nmbDepthPolicy policy,
                               NMB_RESULT(uint8_t))
{
    Choice<nmbConvertDepths16u8C> choice;
    if (!choice.accepts(height && isImage(src, width, srcStride) && isImage(dst, width, dstStride) &&
                        shift <= 8))
        return NIMBRO_RESULT_BAD_ARGUMENT;
    // policy isn't checked above: the variants themselves return NIMBRO_RESULT_BAD_ARGUMENT for
    // one they don't know.
    return choice.callStatus(src, width, height, srcStride, shift, policy, dst, dstStride);
}
