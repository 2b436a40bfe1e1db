/*
 * Checks the arguments of element-by-element sums, differences and products of images, then passes
 * each call to an accelerator or a portable function. The older functions go through LOGGED, which
 * settles the strides, states what the DSP and the GPU need of size and alignment, checks the
 * arguments and makes the call, in that order. The newer ones go through ONE_IMAGE or TWO_IMAGES,
 * which put the conditions into one expression and return an nmbResult. Each wrapper names an id
 * and a portable function, and the two have to stand for the same operation.
 */
#include "frame/dispatch.h"

using namespace nmb;

// ---- Older functions, which log what they reject. Rows are in bytes and packed, written as in the log.

// clang-format off
#define LOGGED(id, sourceRow, resultRow, leastWidth, portable)                                               \
    defaultStride(src1Stride, sourceRow);                                                                    \
    defaultStride(src2Stride, sourceRow);                                                                    \
    defaultStride(dstStride, resultRow);                                                                     \
    Choice choice(id);                                                                                       \
    choice.dspNeeds(sourceRow * height > smallImage && width >= leastWidth &&                                \
                    multiples(8, src1, src2, dst, src1Stride, src2Stride, dstStride));                       \
    choice.gpuNeeds(multiples(16, src1, src2, dst) && multiples(8, src1Stride, src2Stride, dstStride));      \
    NMB_CHECK(choice, src1 && src2 && dst && width && height && (src1Stride >= sourceRow) &&                 \
                          (src2Stride >= sourceRow) && (dstStride >= resultRow));                            \
    choice.call(portable, src1, width, height, src1Stride, src2, src2Stride, dst, dstStride)

// The strides are parameters taken by value, so the defaults LOGGED puts into them stay within the
// call. With a width of 640 and strides of 0, all three become 2560 before the rules and the check
// see them.
void nmbAddf32(const float* src1, uint32_t width, uint32_t height, uint32_t src1Stride, const float* src2,
               uint32_t src2Stride, float* dst, uint32_t dstStride)
{
    // LOGGED multiplies the row length by height without brackets around it. A product such as
    // width*4 comes out right there, but a sum like width+8 would turn into width+8 * height.
    LOGGED(21, width*4, width*4, 4, nmbAddf32C);
}

void nmbAdds16(const int16_t* src1, uint32_t width, uint32_t height, uint32_t src1Stride, const int16_t* src2,
               uint32_t src2Stride, int16_t* dst, uint32_t dstStride)
{
    // The least width of 8 elements makes 16 bytes a row, as 4 floats do in nmbAddf32. An image 7
    // wide misses the DSP rule but still passes the check.
    LOGGED(22, width*2, width*2, 8, nmbAdds16C);
}

// Result rows are twice as long as source rows, so the defaults differ. With a width of 100 and
// strides of 0, the sources get 100 and dst gets 200. As 100 is no multiple of 8, valid packed
// images of this width miss the rules of both accelerators.
void nmbAddu8u16(const uint8_t* src1, uint32_t width, uint32_t height, uint32_t src1Stride,
                 const uint8_t* src2, uint32_t src2Stride, uint16_t* dst, uint32_t dstStride)
{
    LOGGED(23, width, width*2, 8, nmbAddu8u16C);
}

void nmbElementMultiplyf32(const float* src1, uint32_t width, uint32_t height, uint32_t src1Stride,
                           const float* src2, uint32_t src2Stride, float* dst, uint32_t dstStride)
{
    LOGGED(197, width*4, width*4, 4, nmbElementMultiplyf32C);
}

void nmbElementMultiplyu8u16(const uint8_t* src1, uint32_t width, uint32_t height, uint32_t src1Stride,
                             const uint8_t* src2, uint32_t src2Stride, uint16_t* dst, uint32_t dstStride)
{
    // The DSP rule asks for 16 elements here against 8 in nmbAddu8u16, with the same row lengths.
    // The largest product of two bytes, 255 * 255 = 65025, fits a uint16_t.
    LOGGED(198, width, width*2, 16, nmbElementMultiplyu8u16C);
}
// clang-format on

// ---- Newer functions, of one image or two. The portable form is followed by what stands before dst.

// clang-format off
#define ONE_IMAGE(id, portable, ...)                                                                         \
    NMB_STATUS(id, height && isImage(src, width, srcStride) && isImage(dst, width, dstStride), portable,     \
               src, width, height, srcStride, __VA_ARGS__, dst, dstStride)

// height is tested apart because isImage gets only a pointer, a width and a stride. __VA_OPT__
// drops its comma when no extra arguments are given. ONE_IMAGE has a plain comma there and so
// needs at least one extra argument.
#define TWO_IMAGES(id, portable, ...)                                                                        \
    NMB_STATUS(id,                                                                                           \
               height && isImage(src1, width, src1Stride) && isImage(src2, width, src2Stride) &&             \
                   isImage(dst, width, dstStride),                                                           \
               portable, src1, width, height, src1Stride, src2, src2Stride __VA_OPT__(,) __VA_ARGS__, dst,   \
               dstStride)
// clang-format on

nmbResult nmbAddScalarf32(const float* src, uint32_t width, uint32_t height, uint32_t srcStride, float scalar,
                          float* dst, uint32_t dstStride)
{
    ONE_IMAGE(396, nmbAddScalarf32C, scalar);
}

nmbResult nmbAddScalars16(const int16_t* src, uint32_t width, uint32_t height, uint32_t srcStride,
                          int16_t scalar, int16_t* dst, uint32_t dstStride)
{
    ONE_IMAGE(397, nmbAddScalars16C, scalar);
}

nmbResult nmbMultiplyScalarf32(const float* src, uint32_t width, uint32_t height, uint32_t srcStride,
                               float scalar, float* dst, uint32_t dstStride)
{
    ONE_IMAGE(423, nmbMultiplyScalarf32C, scalar);
}

nmbResult nmbMultiplyScalars16(const int16_t* src, uint32_t width, uint32_t height, uint32_t srcStride,
                               int16_t scalar, int32_t shift, int16_t* dst, uint32_t dstStride)
{
    ONE_IMAGE(424, nmbMultiplyScalars16C, scalar, shift);
}

nmbResult nmbAddu8(const uint8_t* src1, uint32_t width, uint32_t height, uint32_t src1Stride,
                   const uint8_t* src2, uint32_t src2Stride, nmbOverflowPolicy policy, uint8_t* dst,
                   uint32_t dstStride)
{
    TWO_IMAGES(442, nmbAddu8C, policy);
}

// Unlike nmbAdds16 this takes the overflow policy from the caller, reports through nmbResult and
// calls no defaultStride: the strides go to isImage as given.
nmbResult nmbAdds16_v2(const int16_t* src1, uint32_t width, uint32_t height, uint32_t src1Stride,
                       const int16_t* src2, uint32_t src2Stride, nmbOverflowPolicy policy, int16_t* dst,
                       uint32_t dstStride)
{
    TWO_IMAGES(443, nmbAdds16_v2C, policy);
}

nmbResult nmbAddu16u8u16(const uint16_t* src1, uint32_t width, uint32_t height, uint32_t src1Stride,
                         const uint8_t* src2, uint32_t src2Stride, nmbOverflowPolicy policy, uint16_t* dst,
                         uint32_t dstStride)
{
    TWO_IMAGES(444, nmbAddu16u8u16C, policy);
}

nmbResult nmbSubtractu8(const uint8_t* src1, uint32_t width, uint32_t height, uint32_t src1Stride,
                        const uint8_t* src2, uint32_t src2Stride, nmbOverflowPolicy policy, uint8_t* dst,
                        uint32_t dstStride)
{
    TWO_IMAGES(445, nmbSubtractu8C, policy);
}

nmbResult nmbSubtracts16(const int16_t* src1, uint32_t width, uint32_t height, uint32_t src1Stride,
                         const int16_t* src2, uint32_t src2Stride, nmbOverflowPolicy policy, int16_t* dst,
                         uint32_t dstStride)
{
    TWO_IMAGES(446, nmbSubtracts16C, policy);
}

nmbResult nmbSubtractu8s16(const uint8_t* src1, uint32_t width, uint32_t height, uint32_t src1Stride,
                           const uint8_t* src2, uint32_t src2Stride, int16_t* dst, uint32_t dstStride)
{
    // The extra arguments are empty here. The difference of two bytes lies between -255 and 255,
    // which an int16_t holds, and no policy is taken.
    TWO_IMAGES(447, nmbSubtractu8s16C);
}

nmbResult nmbElementMultiplys16(const int16_t* src1, uint32_t width, uint32_t height, uint32_t src1Stride,
                                const int16_t* src2, uint32_t src2Stride, int32_t shift,
                                nmbOverflowPolicy policy, int16_t* dst, uint32_t dstStride)
{
    TWO_IMAGES(449, nmbElementMultiplys16C, shift, policy);
}

nmbResult nmbElementMultiplyu8s16(const uint8_t* src1, uint32_t width, uint32_t height, uint32_t src1Stride,
                                  const uint8_t* src2, uint32_t src2Stride, int32_t shift,
                                  nmbOverflowPolicy policy, int16_t* dst, uint32_t dstStride)
{
    // A product of two bytes can reach 65025, beyond the 32767 of an int16_t, so both shift and
    // policy matter to the result.
    TWO_IMAGES(450, nmbElementMultiplyu8s16C, shift, policy);
}

nmbResult nmbElementMultiplyu8(const uint8_t* src1, uint32_t width, uint32_t height, uint32_t src1Stride,
                               const uint8_t* src2, uint32_t src2Stride, int32_t shift,
                               nmbOverflowPolicy policy, uint8_t* dst, uint32_t dstStride)
{
    TWO_IMAGES(451, nmbElementMultiplyu8C, shift, policy);
}

nmbResult nmbAddWeightedu8(const uint8_t* src1, uint32_t width, uint32_t height, uint32_t src1Stride,
                           const uint8_t* src2, uint32_t src2Stride, float alpha, float beta, uint8_t* dst,
                           uint32_t dstStride)
{
    // alpha and beta are both floats, so the compiler would not notice them swapped; the order
    // must follow the portable function.
    TWO_IMAGES(452, nmbAddWeightedu8C, alpha, beta);
}

nmbResult nmbAddSquaredu8u16(const uint8_t* src1, uint32_t width, uint32_t height, uint32_t src1Stride,
                             const uint16_t* src2, uint32_t src2Stride, int32_t shift, uint16_t* dst,
                             uint32_t dstStride)
{
    TWO_IMAGES(453, nmbAddSquaredu8u16C, shift);
}
