#include "arithmetic/functions.h"

using namespace nmb::arithmetic;

// Defines the body of the functions in this file. "bytes" is the size of a packed row: it becomes part of the
// text that NMB_CHECK logs, so its wording must stay. The last arguments are the pixel's values. A stride of
// 0 is passed on to the variants, which take it for that of packed rows.
// clang-format off
#define SET(bytes, portable, ...)                                                                            \
    Choice<portable> choice;                                                                                 \
    choice.row([](uint64_t srcWidth) { return bytes; }(srcWidth));                                           \
    choice.dspNeeds(uint32_t(sizeof *src) * srcWidth * srcHeight > smallImage);                              \
    NMB_CHECK(choice, src && srcWidth && srcHeight && (srcStride == 0 || srcStride >= bytes));               \
    choice.call(src, srcWidth, srcHeight, srcStride, __VA_ARGS__, mask, maskStride)

void nmbSetElementsc3f32(float* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride, float value1,
                         float value2, float value3, const uint8_t* mask, uint32_t maskStride)
{
    SET(srcWidth*3*sizeof(float32_t), nmbSetElementsc3f32C, value1, value2, value3);
}

void nmbSetElementsc3s32(int32_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride, int32_t value1,
                         int32_t value2, int32_t value3, const uint8_t* mask, uint32_t maskStride)
{
    SET(srcWidth*3*sizeof(int32_t), nmbSetElementsc3s32C, value1, value2, value3);
}

void nmbSetElementsc3u8(uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride, uint8_t value1,
                        uint8_t value2, uint8_t value3, const uint8_t* mask, uint32_t maskStride)
{
    SET(srcWidth*3, nmbSetElementsc3u8C, value1, value2, value3);
}

void nmbSetElementsc4f32(float* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride, float value1,
                         float value2, float value3, float value4, const uint8_t* mask, uint32_t maskStride)
{
    SET(srcWidth*4*sizeof(float32_t), nmbSetElementsc4f32C, value1, value2, value3, value4);
}

void nmbSetElementsc4s32(int32_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride, int32_t value1,
                         int32_t value2, int32_t value3, int32_t value4, const uint8_t* mask,
                         uint32_t maskStride)
{
    SET(srcWidth*4*sizeof(int32_t), nmbSetElementsc4s32C, value1, value2, value3, value4);
}

void nmbSetElementsc4u8(uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride, uint8_t value1,
                        uint8_t value2, uint8_t value3, uint8_t value4, const uint8_t* mask, uint32_t maskStride)
{
    SET(srcWidth*4, nmbSetElementsc4u8C, value1, value2, value3, value4);
}

void nmbSetElementsf32(float* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride, float value,
                       const uint8_t* mask, uint32_t maskStride)
{
    SET(srcWidth * sizeof(float32_t), nmbSetElementsf32C, value);
}

void nmbSetElementss32(int32_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride, int32_t value,
                       const uint8_t* mask, uint32_t maskStride)
{
    SET(srcWidth * sizeof(int32_t), nmbSetElementss32C, value);
}

void nmbSetElementsu8(uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride, uint8_t value,
                      const uint8_t* mask, uint32_t maskStride)
{
    SET(srcWidth, nmbSetElementsu8C, value);
}
// clang-format on
