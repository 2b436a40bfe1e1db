#include "arithmetic/functions.h"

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

// Defines the body of the functions that compare an image with one pixel. "bytes" is the size of a packed
// row: it becomes part of the text that NMB_CHECK logs, so its wording must stay. "portable" is the portable
// variant. The arguments behind it, src and the pixel's values, are the first ones of the variant that is
// called.
// clang-format off
#define FROM_PIXEL(bytes, portable, ...)                                                                     \
    defaultStride(srcStride, bytes);                                                                         \
    defaultStride(dstStride, bytes);                                                                         \
    Choice<portable> choice;                                                                                 \
    choice.row([](uint64_t srcWidth) { return bytes; }(srcWidth));                                           \
    choice.dspNeeds(uint32_t(bytes) * srcHeight > smallImage &&                                              \
                    multiples(sizeof *src == 1 ? 8 : 4, src, dst, srcStride, dstStride));                    \
    NMB_CHECK(choice, src && dst && srcWidth && srcHeight && (srcStride >= bytes) && (dstStride >= bytes));  \
    choice.call(__VA_ARGS__, srcWidth, srcHeight, srcStride, dst, dstStride)
// clang-format on

void nmbAbsDiffVc3f32(const float* src, float value1, float value2, float value3, uint32_t srcWidth,
                      uint32_t srcHeight, uint32_t srcStride, float* dst, uint32_t dstStride)
{
    FROM_PIXEL(srcWidth * 3 * sizeof(float32_t), nmbAbsDiffVc3f32C, src, value1, value2, value3);
}

void nmbAbsDiffVc3s32(const int32_t* src, int32_t value1, int32_t value2, int32_t value3, uint32_t srcWidth,
                      uint32_t srcHeight, uint32_t srcStride, int32_t* dst, uint32_t dstStride)
{
    FROM_PIXEL(srcWidth * 3 * sizeof(int32_t), nmbAbsDiffVc3s32C, src, value1, value2, value3);
}

void nmbAbsDiffVc3u8(const uint8_t* src, uint8_t value1, uint8_t value2, uint8_t value3, uint32_t srcWidth,
                     uint32_t srcHeight, uint32_t srcStride, uint8_t* dst, uint32_t dstStride)
{
    FROM_PIXEL(srcWidth * 3, nmbAbsDiffVc3u8C, src, value1, value2, value3);
}

void nmbAbsDiffVc4f32(const float* src, float value1, float value2, float value3, float value4,
                      uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride, float* dst,
                      uint32_t dstStride)
{
    FROM_PIXEL(srcWidth * 4 * sizeof(float32_t), nmbAbsDiffVc4f32C, src, value1, value2, value3, value4);
}

void nmbAbsDiffVc4s32(const int32_t* src, int32_t value1, int32_t value2, int32_t value3, int32_t value4,
                      uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride, int32_t* dst,
                      uint32_t dstStride)
{
    FROM_PIXEL(srcWidth * 4 * sizeof(int32_t), nmbAbsDiffVc4s32C, src, value1, value2, value3, value4);
}

void nmbAbsDiffVc4u8(const uint8_t* src, uint8_t value1, uint8_t value2, uint8_t value3, uint8_t value4,
                     uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride, uint8_t* dst,
                     uint32_t dstStride)
{
    FROM_PIXEL(srcWidth * 4, nmbAbsDiffVc4u8C, src, value1, value2, value3, value4);
}

void nmbAbsDiffVf32(const float* src, float value, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                    float* dst, uint32_t dstStride)
{
    FROM_PIXEL(srcWidth * sizeof(float32_t), nmbAbsDiffVf32C, src, value);
}

void nmbAbsDiffVs32(const int32_t* src, int32_t value, uint32_t srcWidth, uint32_t srcHeight,
                    uint32_t srcStride, int32_t* dst, uint32_t dstStride)
{
    FROM_PIXEL(srcWidth * sizeof(int32_t), nmbAbsDiffVs32C, src, value);
}

void nmbAbsDiffVu8(const uint8_t* src, uint8_t value, uint32_t srcWidth, uint32_t srcHeight,
                   uint32_t srcStride, uint8_t* dst, uint32_t dstStride)
{
    FROM_PIXEL(srcWidth, nmbAbsDiffVu8C, src, value);
}
