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

void nmbAddf32(NMB_SOURCES(float, float), NMB_RESULT(float))
{
    LOGGED(width*4, width*4, 4, nmbAddf32C);
}

void nmbAdds16(NMB_SOURCES(int16_t, int16_t), NMB_RESULT(int16_t))
{
    LOGGED(width*2, width*2, 8, nmbAdds16C);
}

void nmbAddu8u16(NMB_SOURCES(uint8_t, uint8_t), NMB_RESULT(uint16_t))
{
    LOGGED(width, width*2, 8, nmbAddu8u16C);
}

void nmbElementMultiplyf32(NMB_SOURCES(float, float), NMB_RESULT(float))
{
    LOGGED(width*4, width*4, 4, nmbElementMultiplyf32C);
}

void nmbElementMultiplyu8u16(NMB_SOURCES(uint8_t, uint8_t), NMB_RESULT(uint16_t))
{
    LOGGED(width, width*2, 16, nmbElementMultiplyu8u16C);
}

// clang-format on

// ---- Functions that return a status

nmbResult nmbAddScalarf32(NMB_SOURCE(float), float scalar, NMB_RESULT(float))
{
    return oneImage(NMB_FROM_ONE(nmbAddScalarf32C), scalar);
}

nmbResult nmbAddScalars16(NMB_SOURCE(int16_t), int16_t scalar, NMB_RESULT(int16_t))
{
    return oneImage(NMB_FROM_ONE(nmbAddScalars16C), scalar);
}

nmbResult nmbMultiplyScalarf32(NMB_SOURCE(float), float scalar, NMB_RESULT(float))
{
    return oneImage(NMB_FROM_ONE(nmbMultiplyScalarf32C), scalar);
}

nmbResult nmbMultiplyScalars16(NMB_SOURCE(int16_t), int16_t scalar, int32_t shift, NMB_RESULT(int16_t))
{
    return oneImage(NMB_FROM_ONE(nmbMultiplyScalars16C), scalar, shift);
}

nmbResult nmbAddu8(NMB_SOURCES(uint8_t, uint8_t), nmbOverflowPolicy policy, NMB_RESULT(uint8_t))
{
    return twoImages(NMB_FROM_TWO(nmbAddu8C), policy);
}

nmbResult nmbAdds16_v2(NMB_SOURCES(int16_t, int16_t), nmbOverflowPolicy policy, NMB_RESULT(int16_t))
{
    return twoImages(NMB_FROM_TWO(nmbAdds16_v2C), policy);
}

nmbResult nmbAddu16u8u16(NMB_SOURCES(uint16_t, uint8_t), nmbOverflowPolicy policy, NMB_RESULT(uint16_t))
{
    return twoImages(NMB_FROM_TWO(nmbAddu16u8u16C), policy);
}

nmbResult nmbSubtractu8(NMB_SOURCES(uint8_t, uint8_t), nmbOverflowPolicy policy, NMB_RESULT(uint8_t))
{
    return twoImages(NMB_FROM_TWO(nmbSubtractu8C), policy);
}

nmbResult nmbSubtracts16(NMB_SOURCES(int16_t, int16_t), nmbOverflowPolicy policy, NMB_RESULT(int16_t))
{
    return twoImages(NMB_FROM_TWO(nmbSubtracts16C), policy);
}

nmbResult nmbSubtractu8s16(NMB_SOURCES(uint8_t, uint8_t), NMB_RESULT(int16_t))
{
    return twoImages(NMB_FROM_TWO(nmbSubtractu8s16C));
}

nmbResult nmbElementMultiplys16(NMB_SOURCES(int16_t, int16_t), int32_t shift, nmbOverflowPolicy policy,
                                NMB_RESULT(int16_t))
{
    return twoImages(NMB_FROM_TWO(nmbElementMultiplys16C), shift, policy);
}

nmbResult nmbElementMultiplyu8s16(NMB_SOURCES(uint8_t, uint8_t), int32_t shift, nmbOverflowPolicy policy,
                                  NMB_RESULT(int16_t))
{
    return twoImages(NMB_FROM_TWO(nmbElementMultiplyu8s16C), shift, policy);
}

nmbResult nmbElementMultiplyu8(NMB_SOURCES(uint8_t, uint8_t), int32_t shift, nmbOverflowPolicy policy,
                               NMB_RESULT(uint8_t))
{
    return twoImages(NMB_FROM_TWO(nmbElementMultiplyu8C), shift, policy);
}

nmbResult nmbAddWeightedu8(NMB_SOURCES(uint8_t, uint8_t), float alpha, float beta, NMB_RESULT(uint8_t))
{
    return twoImages(NMB_FROM_TWO(nmbAddWeightedu8C), alpha, beta);
}

nmbResult nmbAddSquaredu8u16(NMB_SOURCES(uint8_t, uint16_t), int32_t shift, NMB_RESULT(uint16_t))
{
    return twoImages(NMB_FROM_TWO(nmbAddSquaredu8u16C), shift);
}
