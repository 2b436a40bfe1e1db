#include "arithmetic/functions.h"

using namespace nmb::arithmetic;

void nmbImageDiffu8(const uint8_t* src1, const uint8_t* src2, uint32_t srcWidth, uint32_t srcHeight,
                    uint8_t* dst)
{
    Choice<nmbImageDiffu8C> choice;
    choice.dspNeeds(srcWidth * srcHeight > smallImage && multiples(8, srcWidth, src1, src2, dst));
    choice.gpuNeeds(multiples(16, src1, src2));
    NMB_CHECK(choice, src1 && src2 && dst && srcWidth && srcHeight);
    choice.call(src1, src2, srcWidth, srcHeight, srcWidth, dst, srcWidth);
}

// Defines the body of the functions that take strides. dspNeeds_ is the condition for using the DSP. "least"
// is the smallest stride that is accepted: it becomes part of the text that NMB_CHECK logs, so its wording
// must stay.
// clang-format off
#define DIFFERENCE(dspNeeds_, least, portable)                                                               \
    defaultStride(srcStride, srcWidth * sizeof *src1);                                                       \
    defaultStride(dstStride, srcWidth * sizeof *dst);                                                        \
    const bool aligned = multiples(8, srcStride, dstStride);                                                 \
    Choice<portable> choice;                                                                                 \
    choice.row(uint64_t(srcWidth) * sizeof *dst);                                                            \
    choice.dspNeeds(dspNeeds_);                                                                              \
    choice.gpuNeeds(aligned && multiples(16, src1, src2) && srcStride >= srcWidth && dstStride >= srcWidth); \
    NMB_CHECK(choice, src1 && src2 && dst && srcWidth && srcHeight && (srcStride >= least) &&                \
                          (dstStride >= least));                                                             \
    choice.call(src1, src2, srcWidth, srcHeight, srcStride, dst, dstStride)
// clang-format on

void nmbImageDifff32(const float* src1, const float* src2, uint32_t srcWidth, uint32_t srcHeight,
                     uint32_t srcStride, float* dst, uint32_t dstStride)
{
    DIFFERENCE(8 * srcWidth * srcHeight > smallImage && aligned && multiples(8, src1, src2, dst),
               srcWidth * sizeof(float), nmbImageDifff32C);
}

void nmbImageDiffs16(const int16_t* src1, const int16_t* src2, uint32_t srcWidth, uint32_t srcHeight,
                     uint32_t srcStride, int16_t* dst, uint32_t dstStride)
{
    DIFFERENCE(srcWidth * srcHeight > smallImage && aligned && multiples(8, src1, src2, dst) && srcWidth >= 8,
               srcWidth, nmbImageDiffs16C);
}

void nmbImageDiffu8_v2(const uint8_t* src1, const uint8_t* src2, uint32_t srcWidth, uint32_t srcHeight,
                       uint32_t srcStride, uint8_t* dst, uint32_t dstStride)
{
    DIFFERENCE(srcStride * srcHeight > smallImage && aligned && multiples(8, srcWidth, src1, src2, dst),
               srcWidth, nmbImageDiffu8C);
}

void nmbImageDiffu8f32(const uint8_t* src1, const uint8_t* src2, uint32_t srcWidth, uint32_t srcHeight,
                       uint32_t srcStride, float* dst, uint32_t dstStride)
{
    DIFFERENCE(srcWidth * srcHeight > smallImage, srcWidth, nmbImageDiffu8f32C);
}

void nmbImageDiffu8s8(const uint8_t* src1, const uint8_t* src2, uint32_t srcWidth, uint32_t srcHeight,
                      uint32_t srcStride, int8_t* dst, uint32_t dstStride)
{
    DIFFERENCE(srcStride * srcHeight > smallImage && aligned && multiples(8, srcWidth, src1, src2, dst),
               srcWidth, nmbImageDiffu8s8C);
}
