#include "arithmetic/functions.h"

using namespace nmb;

nmbResult nmbMagnitudes16(const int16_t* src1, uint32_t width, uint32_t height, uint32_t src1Stride,
                          const int16_t* src2, uint32_t src2Stride, int16_t* dst, uint32_t dstStride)
{
    Choice<nmbMagnitudes16C> choice;
    if (!choice.accepts(height && isImage(src1, width, src1Stride) && isImage(src2, width, src2Stride) &&
                        isImage(dst, width, dstStride)))
        return NIMBRO_RESULT_BAD_ARGUMENT;
    return choice.callStatus(src1, width, height, src1Stride, src2, src2Stride, dst, dstStride);
}

nmbResult nmbPhases16(const int16_t* src1, uint32_t width, uint32_t height, uint32_t src1Stride,
                      const int16_t* src2, uint32_t src2Stride, uint8_t* dst, uint32_t dstStride)
{
    Choice<nmbPhases16C> choice;
    if (!choice.accepts(height && isImage(src1, width, src1Stride) && isImage(src2, width, src2Stride) &&
                        isImage(dst, width, dstStride)))
        return NIMBRO_RESULT_BAD_ARGUMENT;
    return choice.callStatus(src1, width, height, src1Stride, src2, src2Stride, dst, dstStride);
}
