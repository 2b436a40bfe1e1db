/*
 * Public entry points for matrix products and for dot products of two blocks. Each one fills in
 * default strides, tells a Choice what the DSP or GPU would need, checks the arguments and then
 * calls the chosen variant. The strides must be settled first, as both the checks and the call use
 * them.
 */
#include "arithmetic/functions.h"

#include <algorithm>

using namespace nmb::arithmetic;

void nmbMatrixMultiplys8s32(const int8_t* src1, uint32_t src1Width, uint32_t src1Height, uint32_t src1Stride,
                            const int8_t* src2, uint32_t src2Width, uint32_t src2Stride, int32_t* dst,
                            uint32_t dstStride)
{
    defaultStride(src1Stride, src1Width);
    defaultStride(src2Stride, src2Width);
    defaultStride(dstStride, src2Width * sizeof(int32_t));
    Choice<nmbMatrixMultiplys8s32C> choice;
    // Widened before the multiplication, as four times a large src2Width wouldn't fit 32 bits.
    choice.row(uint64_t(src2Width) * sizeof *dst);
    // The second matrix has src1Width rows, so the products are the sizes of the two sources. One
    // source above smallImage is enough.
    choice.dspNeeds(src1Width * src1Height > smallImage || src1Width * src2Width > smallImage);
    choice.gpuNeeds(multiples(16, src1, src2, dst));
    // src1Width is also the number of products in each sum. As a product is at most 128 * 128 =
    // 2^14, 131072 of them add up to at most 2^31.
    NMB_CHECK(choice, src1 && src2 && dst && src1Width && src1Height && src2Width &&
              (src1Stride >= src1Width) && (src2Stride >= src2Width) &&
              (dstStride >= src2Width*sizeof(int32_t)) && src1Width <= 131072);
    choice.call(src1, src1Width, src1Height, src1Stride, src2, src2Width, src2Stride, dst, dstStride);
}

void nmbMatrixMultiplyf32(const float* src1, uint32_t src1Width, uint32_t src1Height, uint32_t src1Stride,
                          const float* src2, uint32_t src2Width, uint32_t src2Stride, float* dst,
                          uint32_t dstStride)
{
    defaultStride(src1Stride, src1Width * sizeof(float));
    defaultStride(src2Stride, src2Width * sizeof(float));
    defaultStride(dstStride, src2Width * sizeof(float));
    Choice<nmbMatrixMultiplyf32C> choice;
    // All three matrices hold floats, and their rows are src1Width or src2Width long, so the
    // larger one counts.
    choice.row(uint64_t(std::max(src1Width, src2Width)) * sizeof *dst);
    choice.dspNeeds(4 * src1Width * src1Height > smallImage || 4 * src1Width * src2Width > smallImage);
    choice.gpuNeeds(multiples(16, src1, src2, dst));
    NMB_CHECK(choice, src1 && src2 && dst && src1Width && src1Height && src2Width &&
              (src1Stride >= src1Width*sizeof(float32_t)) && (src2Stride >= src2Width*sizeof(float32_t)) &&
              (dstStride >= src2Width*sizeof(float32_t)));
    choice.call(src1, src1Width, src1Height, src1Stride, src2, src2Width, src2Stride, dst, dstStride);
}

uint32_t nmbBlockDotProductu8(const uint8_t* src1, uint32_t width, uint32_t height, uint32_t src1Stride,
                              const uint8_t* src2, uint32_t src2Stride)
{
    defaultStride(src1Stride, width);
    defaultStride(src2Stride, width);
    Choice<nmbBlockDotProductu8C> choice;
    choice.gpuNeeds(multiples(8, src1Stride, src2Stride));
    // 65536 products of 255 * 255 make 4261478400, which still fits uint32_t. Without the cast, a
    // block of 65536 x 65536 would wrap to 0 and pass.
    if (!choice.accepts(src1 && src2 && width && height && src1Stride >= width && src2Stride >= width &&
                        uint64_t(width) * height <= 65536))
        return 0;
    return choice.call(src1, width, height, src1Stride, src2, src2Stride);
}

float nmbBlockDotProductf32(const float* src1, uint32_t width, uint32_t height, uint32_t src1Stride,
                            const float* src2, uint32_t src2Stride)
{
    defaultStride(src1Stride, width * sizeof(float));
    defaultStride(src2Stride, width * sizeof(float));
    Choice<nmbBlockDotProductf32C> choice;
    choice.gpuNeeds(multiples(8, src1Stride, src2Stride));
    // Dividing the stride can't overflow, unlike multiplying the width by 4 where size_t has 32
    // bits.
    if (!choice.accepts(src1 && src2 && width && height && src1Stride / sizeof(float) >= width &&
                        src2Stride / sizeof(float) >= width))
        return 0;
    return choice.call(src1, width, height, src1Stride, src2, src2Stride);
}
