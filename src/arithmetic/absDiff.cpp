#include "arithmetic/images.h"

using namespace nmb::arithmetic;

void nmbAbsDifff32(const float* src1, const float* src2, uint32_t srcWidth, uint32_t srcHeight,
                   uint32_t srcStride, float* dst, uint32_t dstStride)
{
    defaultStride(srcStride, srcWidth * 4);
    defaultStride(dstStride, srcWidth * 4);
    Choice<nmbAbsDifff32C> choice;
    choice.row(uint64_t(srcWidth) * sizeof *src1);
    choice.dspNeeds(8 * srcWidth * srcHeight > smallImage &&
                    multiples(4, src1, src2, dst, srcStride, dstStride));
    NMB_CHECK(choice, src1 && src2 && dst && srcWidth && srcHeight &&
                          (srcStride >= srcWidth * sizeof(float32_t)) &&
                          (dstStride >= srcWidth * sizeof(float32_t)));
    choice.call(src1, src2, srcWidth, srcHeight, srcStride, dst, dstStride);
}

void nmbAbsDiffs32(const int32_t* src1, const int32_t* src2, uint32_t srcWidth, uint32_t srcHeight,
                   uint32_t srcStride, int32_t* dst, uint32_t dstStride)
{
    defaultStride(srcStride, srcWidth * 4);
    defaultStride(dstStride, srcWidth * 4);
    Choice<nmbAbsDiffs32C> choice;
    choice.row(uint64_t(srcWidth) * sizeof *src1);
    choice.dspNeeds(srcWidth * srcHeight > smallImage && multiples(8, src1, src2, dst, srcStride, dstStride));
    NMB_CHECK(choice,
              src1 && src2 && dst && srcWidth && srcHeight && (srcStride >= srcWidth * sizeof(int32_t)));
    choice.call(src1, src2, srcWidth, srcHeight, srcStride, dst, dstStride);
}

void nmbAbsDiffu8(const uint8_t* src1, const uint8_t* src2, uint32_t srcWidth, uint32_t srcHeight,
                  uint32_t srcStride, uint8_t* dst, uint32_t dstStride)
{
    defaultStride(srcStride, srcWidth);
    defaultStride(dstStride, srcWidth);
    Choice<nmbAbsDiffu8C> choice;
    choice.dspNeeds(srcWidth * srcHeight > smallImage &&
                    multiples(8, src1, src2, dst, srcStride, dstStride) && srcWidth >= 32);
    NMB_CHECK(choice, src1 && src2 && dst && srcWidth && srcHeight && (srcStride >= srcWidth) && dstStride);
    choice.call(src1, src2, srcWidth, srcHeight, srcStride, dst, dstStride);
}

// Defines a function that compares an image with one pixel. "Values" is that of images.h for its channels.
// "bytes" is the size of a packed row: it becomes part of the text that NMB_CHECK logs, so its wording must
// stay.
// clang-format off
#define FROM_PIXEL(function, T, Values, bytes)                                                               \
    void function(const T* src, Values(T), uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,        \
                  T* dst, uint32_t dstStride)                                                                \
    {                                                                                                        \
        defaultStride(srcStride, bytes);                                                                     \
        defaultStride(dstStride, bytes);                                                                     \
        Choice<function##C> choice;                                                                          \
        choice.row([](uint64_t srcWidth) { return bytes; }(srcWidth));                                       \
        choice.dspNeeds(uint32_t(bytes) * srcHeight > smallImage &&                                          \
                        multiples(sizeof *src == 1 ? 8 : 4, src, dst, srcStride, dstStride));                \
        NMB_CHECK(choice, src && dst && srcWidth && srcHeight && (srcStride >= bytes) &&                     \
                              (dstStride >= bytes));                                                         \
        choice.call(src, Values(), srcWidth, srcHeight, srcStride, dst, dstStride);                          \
    }
// clang-format on

FROM_PIXEL(nmbAbsDiffVf32, float, NMB_ONE, srcWidth * sizeof(float32_t))
FROM_PIXEL(nmbAbsDiffVc3f32, float, NMB_THREE, srcWidth * 3 * sizeof(float32_t))
FROM_PIXEL(nmbAbsDiffVc4f32, float, NMB_FOUR, srcWidth * 4 * sizeof(float32_t))
FROM_PIXEL(nmbAbsDiffVs32, int32_t, NMB_ONE, srcWidth * sizeof(int32_t))
FROM_PIXEL(nmbAbsDiffVc3s32, int32_t, NMB_THREE, srcWidth * 3 * sizeof(int32_t))
FROM_PIXEL(nmbAbsDiffVc4s32, int32_t, NMB_FOUR, srcWidth * 4 * sizeof(int32_t))
FROM_PIXEL(nmbAbsDiffVu8, uint8_t, NMB_ONE, srcWidth)
FROM_PIXEL(nmbAbsDiffVc3u8, uint8_t, NMB_THREE, srcWidth * 3)
FROM_PIXEL(nmbAbsDiffVc4u8, uint8_t, NMB_FOUR, srcWidth * 4)
