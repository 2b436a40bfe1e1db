/*
 * Combines images bit by bit with OR, AND, XOR and NOT, by checking the arguments and passing them
 * to an accelerator or a portable function. The two ORs return nothing, take a mask and set up
 * their own Choice in the OR macro. The others take no mask and return an nmbResult through
 * NMB_STATUS.
 */
#include "frame/dispatch.h"

using namespace nmb;

// The whole of an OR. It takes no strides of 0, and compares them with the width whatever the element.
// clang-format off
#define OR(id, portable)                                                                                     \
    Choice choice(id);                                                                                       \
    choice.dspNeeds(srcWidth * srcHeight > smallImage &&                                                     \
                    multiples(8, src1, src2, dst, srcStride, dstStride));                                    \
    NMB_CHECK(choice, src1 && src2 && srcWidth && srcHeight && (srcStride >= srcWidth) && dst &&             \
                          (dstStride >=srcWidth));                                                           \
    choice.call(portable, src1, src2, srcWidth, srcHeight, srcStride, dst, dstStride, mask, maskStride)
// clang-format on

void nmbBitwiseOrs32(const int32_t* src1, const int32_t* src2, uint32_t srcWidth, uint32_t srcHeight,
                     uint32_t srcStride, int32_t* dst, uint32_t dstStride, const uint8_t* mask,
                     uint32_t maskStride)
{
    OR(38, nmbBitwiseOrs32C);
}

void nmbBitwiseOru8(const uint8_t* src1, const uint8_t* src2, uint32_t srcWidth, uint32_t srcHeight,
                    uint32_t srcStride, uint8_t* dst, uint32_t dstStride, const uint8_t* mask,
                    uint32_t maskStride)
{
    // mask and maskStride take no part in the check, so a null mask is passed on. The DSP rule
    // leaves them out as well: it wants multiples of 8 for the three image pointers and the two
    // image strides.
    OR(39, nmbBitwiseOru8C);
}

// In place both strides must be the same.
// clang-format off
#define TWO_IMAGES(id, portable)                                                                             \
    NMB_STATUS(id,                                                                                           \
               srcHeight && isImage(src1, srcWidth, src1Stride) && isImage(src2, srcWidth, src2Stride) &&    \
                   isImage(dst, srcWidth, dstStride) && (src1 != dst || src1Stride == dstStride),            \
               portable, src1, srcWidth, srcHeight, src1Stride, src2, src2Stride, dst, dstStride)
// clang-format on

nmbResult nmbBitwiseAndu8(const uint8_t* src1, uint32_t srcWidth, uint32_t srcHeight, uint32_t src1Stride,
                          const uint8_t* src2, uint32_t src2Stride, uint8_t* dst, uint32_t dstStride)
{
    TWO_IMAGES(439, nmbBitwiseAndu8C);
}

nmbResult nmbBitwiseXoru8(const uint8_t* src1, uint32_t srcWidth, uint32_t srcHeight, uint32_t src1Stride,
                          const uint8_t* src2, uint32_t src2Stride, uint8_t* dst, uint32_t dstStride)
{
    TWO_IMAGES(440, nmbBitwiseXoru8C);
}

// When src equals dst, unequal strides are rejected. With a width and source stride of 640 and a
// result stride of 704, row 1 would be written to bytes 704 to 1343 and overwrite the start of
// source row 2, at 1280, before it is read.
nmbResult nmbBitwiseNotu8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                          uint8_t* dst, uint32_t dstStride)
{
    NMB_STATUS(441,
               srcHeight && isImage(src, srcWidth, srcStride) && isImage(dst, srcWidth, dstStride) &&
                   (src != dst || srcStride == dstStride),
               nmbBitwiseNotu8C, src, srcWidth, srcHeight, srcStride, dst, dstStride);
}
