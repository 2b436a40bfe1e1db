#include "arithmetic/images.h"

using namespace nmb::arithmetic;

// Defines the body of nmbBitwiseOru8 and nmbBitwiseOrs32. A stride of 0 is refused, instead of meaning packed
// rows. For s32 the check is too weak: it compares strides in bytes with a width in elements, and so accepts
// strides at which rows overlap. It stays so, because its text is logged and callers may pass such strides.
// clang-format off
#define OR(portable)                                                                                         \
    Choice<portable> choice;                                                                                 \
    choice.row(uint64_t(srcWidth) * sizeof *dst);                                                            \
    choice.dspNeeds(srcWidth * srcHeight > smallImage &&                                                     \
                    multiples(8, src1, src2, dst, srcStride, dstStride));                                    \
    NMB_CHECK(choice, src1 && src2 && srcWidth && srcHeight && (srcStride >= srcWidth) && dst &&             \
                          (dstStride >=srcWidth));                                                           \
    choice.call(src1, src2, srcWidth, srcHeight, srcStride, dst, dstStride, mask, maskStride)
// clang-format on

void nmbBitwiseOrs32(const int32_t* src1, const int32_t* src2, uint32_t srcWidth, uint32_t srcHeight,
                     uint32_t srcStride, int32_t* dst, uint32_t dstStride, const uint8_t* mask,
                     uint32_t maskStride)
{
    OR(nmbBitwiseOrs32C);
}

void nmbBitwiseOru8(const uint8_t* src1, const uint8_t* src2, uint32_t srcWidth, uint32_t srcHeight,
                    uint32_t srcStride, uint8_t* dst, uint32_t dstStride, const uint8_t* mask,
                    uint32_t maskStride)
{
    OR(nmbBitwiseOru8C);
}

// Checks the arguments of nmbBitwiseAndu8 or nmbBitwiseXoru8 and calls the variant. dst may be one of the
// sources, if it has the same stride; another stride is refused for src1 only.
template <auto& portable>
static nmbResult combine(Choice<portable> choice, const uint8_t* src1, uint32_t width, uint32_t height,
                         uint32_t src1Stride, const uint8_t* src2, uint32_t src2Stride, uint8_t* dst,
                         uint32_t dstStride)
{
    if (!choice.accepts(height && isImage(src1, width, src1Stride) && isImage(src2, width, src2Stride) &&
                        isImage(dst, width, dstStride) && (src1 != dst || src1Stride == dstStride)))
        return NIMBRO_RESULT_BAD_ARGUMENT;
    return choice.callStatus(src1, width, height, src1Stride, src2, src2Stride, dst, dstStride);
}

nmbResult nmbBitwiseAndu8(NMB_SOURCES(uint8_t, uint8_t), NMB_RESULT(uint8_t))
{
    return combine(NMB_FROM_TWO(nmbBitwiseAndu8C));
}

nmbResult nmbBitwiseXoru8(NMB_SOURCES(uint8_t, uint8_t), NMB_RESULT(uint8_t))
{
    return combine(NMB_FROM_TWO(nmbBitwiseXoru8C));
}

nmbResult nmbBitwiseNotu8(NMB_SOURCE(uint8_t), NMB_RESULT(uint8_t))
{
    Choice<nmbBitwiseNotu8C> choice;
    if (!choice.accepts(height && isImage(src, width, srcStride) && isImage(dst, width, dstStride) &&
                        (src != dst || srcStride == dstStride)))
        return NIMBRO_RESULT_BAD_ARGUMENT;
    return choice.callStatus(src, width, height, srcStride, dst, dstStride);
}
