#include "frame/dispatch.h"

using namespace nmb;

void nmbMatrixMultiplys8s32(const int8_t* src1, uint32_t src1Width, uint32_t src1Height, uint32_t src1Stride,
                            const int8_t* src2, uint32_t src2Width, uint32_t src2Stride, int32_t* dst,
                            uint32_t dstStride)
{
    defaultStride(src1Stride, src1Width);
    defaultStride(src2Stride, src2Width);
    defaultStride(dstStride, src2Width * sizeof(int32_t));
    Choice choice(308);
    choice.dspNeeds(src1Width * src1Height > smallImage || src1Width * src2Width > smallImage);
    choice.gpuNeeds(multiples(16, src1, src2, dst));
    // clang-format off
    NMB_CHECK(choice, src1 && src2 && dst && src1Width && src1Height && src2Width && (src1Stride >= src1Width) && (src2Stride >= src2Width) && (dstStride >= src2Width*sizeof(int32_t)) && src1Width <= 131072);
    // clang-format on
    choice.call(nmbMatrixMultiplys8s32C, src1, src1Width, src1Height, src1Stride, src2, src2Width, src2Stride,
                dst, dstStride);
}

void nmbMatrixMultiplyf32(const float* src1, uint32_t src1Width, uint32_t src1Height, uint32_t src1Stride,
                          const float* src2, uint32_t src2Width, uint32_t src2Stride, float* dst,
                          uint32_t dstStride)
{
    defaultStride(src1Stride, src1Width * sizeof(float));
    defaultStride(src2Stride, src2Width * sizeof(float));
    defaultStride(dstStride, src2Width * sizeof(float));
    Choice choice(307);
    choice.dspNeeds(4 * src1Width * src1Height > smallImage || 4 * src1Width * src2Width > smallImage);
    choice.gpuNeeds(multiples(16, src1, src2, dst));
    // clang-format off
    NMB_CHECK(choice, src1 && src2 && dst && src1Width && src1Height && src2Width && (src1Stride >= src1Width*sizeof(float32_t)) && (src2Stride >= src2Width*sizeof(float32_t)) && (dstStride >= src2Width*sizeof(float32_t)));
    // clang-format on
    choice.call(nmbMatrixMultiplyf32C, src1, src1Width, src1Height, src1Stride, src2, src2Width, src2Stride,
                dst, dstStride);
}

uint32_t nmbBlockDotProductu8(const uint8_t* src1, uint32_t width, uint32_t height, uint32_t src1Stride,
                              const uint8_t* src2, uint32_t src2Stride)
{
    defaultStride(src1Stride, width);
    defaultStride(src2Stride, width);
    Choice choice(41);
    choice.gpuNeeds(multiples(8, src1Stride, src2Stride));
    NMB_CHECK_VALUE(choice, 0,
                    src1 && src2 && width && height && src1Stride >= width && src2Stride >= width &&
                        uint64_t(width) * height <= 65536);
    return choice.call(nmbBlockDotProductu8C, src1, width, height, src1Stride, src2, src2Stride);
}

float nmbBlockDotProductf32(const float* src1, uint32_t width, uint32_t height, uint32_t src1Stride,
                            const float* src2, uint32_t src2Stride)
{
    defaultStride(src1Stride, width * sizeof(float));
    defaultStride(src2Stride, width * sizeof(float));
    Choice choice(40);
    choice.gpuNeeds(multiples(8, src1Stride, src2Stride));
    NMB_CHECK_VALUE(choice, 0,
                    src1 && src2 && width && height && src1Stride / sizeof(float) >= width &&
                        src2Stride / sizeof(float) >= width);
    return choice.call(nmbBlockDotProductf32C, src1, width, height, src1Stride, src2, src2Stride);
}
