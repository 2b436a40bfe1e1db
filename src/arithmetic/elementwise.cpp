#include "arithmetic/images.h"

using namespace nmb::arithmetic;

// ---- Functions that log rejected arguments

// Defines the body of the functions in this section. sourceRow and resultRow are the sizes of packed rows in
// bytes: they become part of the text that NMB_CHECK logs, so their wording must stay. The DSP only takes
// images of at least leastWidth columns.

// clang-format off
#define LOGGED(sourceRow, resultRow, leastWidth, portable)                                                   \
    defaultStride(src1Stride, sourceRow);                                                                    \
    defaultStride(src2Stride, sourceRow);                                                                    \
    defaultStride(dstStride, resultRow);                                                                     \
    Choice<portable> choice;                                                                                 \
    choice.row(uint64_t(width) * sizeof *dst);                                                               \
    choice.dspNeeds(sourceRow * height > smallImage && width >= leastWidth &&                                \
                    multiples(8, src1, src2, dst, src1Stride, src2Stride, dstStride));                       \
    choice.gpuNeeds(multiples(16, src1, src2, dst) && multiples(8, src1Stride, src2Stride, dstStride));      \
    NMB_CHECK(choice, src1 && src2 && dst && width && height && (src1Stride >= sourceRow) &&                 \
                          (src2Stride >= sourceRow) && (dstStride >= resultRow));                            \
    choice.call(src1, width, height, src1Stride, src2, src2Stride, dst, dstStride)

void nmbAddf32(const float* src1, uint32_t width, uint32_t height, uint32_t src1Stride, const float* src2,
               uint32_t src2Stride, float* dst, uint32_t dstStride)
{
    LOGGED(width*4, width*4, 4, nmbAddf32C);
}

void nmbAdds16(const int16_t* src1, uint32_t width, uint32_t height, uint32_t src1Stride, const int16_t* src2,
               uint32_t src2Stride, int16_t* dst, uint32_t dstStride)
{
    LOGGED(width*2, width*2, 8, nmbAdds16C);
}

void nmbAddu8u16(const uint8_t* src1, uint32_t width, uint32_t height, uint32_t src1Stride,
                 const uint8_t* src2, uint32_t src2Stride, uint16_t* dst, uint32_t dstStride)
{
    LOGGED(width, width*2, 8, nmbAddu8u16C);
}

void nmbElementMultiplyf32(const float* src1, uint32_t width, uint32_t height, uint32_t src1Stride,
                           const float* src2, uint32_t src2Stride, float* dst, uint32_t dstStride)
{
    LOGGED(width*4, width*4, 4, nmbElementMultiplyf32C);
}

void nmbElementMultiplyu8u16(const uint8_t* src1, uint32_t width, uint32_t height, uint32_t src1Stride,
                             const uint8_t* src2, uint32_t src2Stride, uint16_t* dst, uint32_t dstStride)
{
    LOGGED(width, width*2, 16, nmbElementMultiplyu8u16C);
}

// clang-format on

// ---- Functions that return a status

nmbResult nmbAddScalarf32(const float* src, uint32_t width, uint32_t height, uint32_t srcStride, float scalar,
                          float* dst, uint32_t dstStride)
{
    return oneImage(Choice<nmbAddScalarf32C>(), src, width, height, srcStride, dst, dstStride, scalar);
}

nmbResult nmbAddScalars16(const int16_t* src, uint32_t width, uint32_t height, uint32_t srcStride,
                          int16_t scalar, int16_t* dst, uint32_t dstStride)
{
    return oneImage(Choice<nmbAddScalars16C>(), src, width, height, srcStride, dst, dstStride, scalar);
}

nmbResult nmbMultiplyScalarf32(const float* src, uint32_t width, uint32_t height, uint32_t srcStride,
                               float scalar, float* dst, uint32_t dstStride)
{
    return oneImage(Choice<nmbMultiplyScalarf32C>(), src, width, height, srcStride, dst, dstStride, scalar);
}

nmbResult nmbMultiplyScalars16(const int16_t* src, uint32_t width, uint32_t height, uint32_t srcStride,
                               int16_t scalar, int32_t shift, int16_t* dst, uint32_t dstStride)
{
    return oneImage(Choice<nmbMultiplyScalars16C>(), src, width, height, srcStride, dst, dstStride, scalar,
                    shift);
}

nmbResult nmbAddu8(const uint8_t* src1, uint32_t width, uint32_t height, uint32_t src1Stride,
                   const uint8_t* src2, uint32_t src2Stride, nmbOverflowPolicy policy, uint8_t* dst,
                   uint32_t dstStride)
{
    return twoImages(Choice<nmbAddu8C>(), src1, width, height, src1Stride, src2, src2Stride, dst, dstStride,
                     policy);
}

nmbResult nmbAdds16_v2(const int16_t* src1, uint32_t width, uint32_t height, uint32_t src1Stride,
                       const int16_t* src2, uint32_t src2Stride, nmbOverflowPolicy policy, int16_t* dst,
                       uint32_t dstStride)
{
    return twoImages(Choice<nmbAdds16_v2C>(), src1, width, height, src1Stride, src2, src2Stride, dst,
                     dstStride, policy);
}

nmbResult nmbAddu16u8u16(const uint16_t* src1, uint32_t width, uint32_t height, uint32_t src1Stride,
                         const uint8_t* src2, uint32_t src2Stride, nmbOverflowPolicy policy, uint16_t* dst,
                         uint32_t dstStride)
{
    return twoImages(Choice<nmbAddu16u8u16C>(), src1, width, height, src1Stride, src2, src2Stride, dst,
                     dstStride, policy);
}

nmbResult nmbSubtractu8(const uint8_t* src1, uint32_t width, uint32_t height, uint32_t src1Stride,
                        const uint8_t* src2, uint32_t src2Stride, nmbOverflowPolicy policy, uint8_t* dst,
                        uint32_t dstStride)
{
    return twoImages(Choice<nmbSubtractu8C>(), src1, width, height, src1Stride, src2, src2Stride, dst,
                     dstStride, policy);
}

nmbResult nmbSubtracts16(const int16_t* src1, uint32_t width, uint32_t height, uint32_t src1Stride,
                         const int16_t* src2, uint32_t src2Stride, nmbOverflowPolicy policy, int16_t* dst,
                         uint32_t dstStride)
{
    return twoImages(Choice<nmbSubtracts16C>(), src1, width, height, src1Stride, src2, src2Stride, dst,
                     dstStride, policy);
}

nmbResult nmbSubtractu8s16(const uint8_t* src1, uint32_t width, uint32_t height, uint32_t src1Stride,
                           const uint8_t* src2, uint32_t src2Stride, int16_t* dst, uint32_t dstStride)
{
    return twoImages(Choice<nmbSubtractu8s16C>(), src1, width, height, src1Stride, src2, src2Stride, dst,
                     dstStride);
}

nmbResult nmbElementMultiplys16(const int16_t* src1, uint32_t width, uint32_t height, uint32_t src1Stride,
                                const int16_t* src2, uint32_t src2Stride, int32_t shift,
                                nmbOverflowPolicy policy, int16_t* dst, uint32_t dstStride)
{
    return twoImages(Choice<nmbElementMultiplys16C>(), src1, width, height, src1Stride, src2, src2Stride, dst,
                     dstStride, shift, policy);
}

nmbResult nmbElementMultiplyu8s16(const uint8_t* src1, uint32_t width, uint32_t height, uint32_t src1Stride,
                                  const uint8_t* src2, uint32_t src2Stride, int32_t shift,
                                  nmbOverflowPolicy policy, int16_t* dst, uint32_t dstStride)
{
    return twoImages(Choice<nmbElementMultiplyu8s16C>(), src1, width, height, src1Stride, src2, src2Stride,
                     dst, dstStride, shift, policy);
}

nmbResult nmbElementMultiplyu8(const uint8_t* src1, uint32_t width, uint32_t height, uint32_t src1Stride,
                               const uint8_t* src2, uint32_t src2Stride, int32_t shift,
                               nmbOverflowPolicy policy, uint8_t* dst, uint32_t dstStride)
{
    return twoImages(Choice<nmbElementMultiplyu8C>(), src1, width, height, src1Stride, src2, src2Stride, dst,
                     dstStride, shift, policy);
}

nmbResult nmbAddWeightedu8(const uint8_t* src1, uint32_t width, uint32_t height, uint32_t src1Stride,
                           const uint8_t* src2, uint32_t src2Stride, float alpha, float beta, uint8_t* dst,
                           uint32_t dstStride)
{
    return twoImages(Choice<nmbAddWeightedu8C>(), src1, width, height, src1Stride, src2, src2Stride, dst,
                     dstStride, alpha, beta);
}

nmbResult nmbAddSquaredu8u16(const uint8_t* src1, uint32_t width, uint32_t height, uint32_t src1Stride,
                             const uint16_t* src2, uint32_t src2Stride, int32_t shift, uint16_t* dst,
                             uint32_t dstStride)
{
    return twoImages(Choice<nmbAddSquaredu8u16C>(), src1, width, height, src1Stride, src2, src2Stride, dst,
                     dstStride, shift);
}
