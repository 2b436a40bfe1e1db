#include "frame/dispatch.h"

using namespace nmb;

nmbResult nmbMagnitudes16(const int16_t* src1, uint32_t width, uint32_t height, uint32_t src1Stride,
                          const int16_t* src2, uint32_t src2Stride, int16_t* dst, uint32_t dstStride)
{
    defaultStride(src1Stride, width * sizeof(int16_t));
    defaultStride(src2Stride, width * sizeof(int16_t));
    defaultStride(dstStride, width * sizeof(int16_t));
    NMB_STATUS(459,
               src1 && src2 && dst && width && height && src1Stride / 2 >= width && src2Stride / 2 >= width &&
                   dstStride / 2 >= width,
               nmbMagnitudes16C, src1, width, height, src1Stride, src2, src2Stride, dst, dstStride);
}

nmbResult nmbPhases16(const int16_t* src1, uint32_t width, uint32_t height, uint32_t src1Stride,
                      const int16_t* src2, uint32_t src2Stride, uint8_t* dst, uint32_t dstStride)
{
    defaultStride(src1Stride, width * sizeof(int16_t));
    defaultStride(src2Stride, width * sizeof(int16_t));
    defaultStride(dstStride, width);
    NMB_STATUS(460,
               src1 && src2 && dst && width && height && src1Stride / 2 >= width && src2Stride / 2 >= width &&
                   dstStride >= width,
               nmbPhases16C, src1, width, height, src1Stride, src2, src2Stride, dst, dstStride);
}
