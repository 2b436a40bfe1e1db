#include "arithmetic/images.h"

using namespace nmb::arithmetic;

nmbResult nmbMagnitudes16(const int16_t* src1, uint32_t width, uint32_t height, uint32_t src1Stride,
                          const int16_t* src2, uint32_t src2Stride, int16_t* dst, uint32_t dstStride)
{
    return twoImages(Choice<nmbMagnitudes16C>(), src1, width, height, src1Stride, src2, src2Stride, dst,
                     dstStride);
}

nmbResult nmbPhases16(const int16_t* src1, uint32_t width, uint32_t height, uint32_t src1Stride,
                      const int16_t* src2, uint32_t src2Stride, uint8_t* dst, uint32_t dstStride)
{
    return twoImages(Choice<nmbPhases16C>(), src1, width, height, src1Stride, src2, src2Stride, dst,
                     dstStride);
}
