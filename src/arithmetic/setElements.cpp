#include "arithmetic/images.h"

using namespace nmb::arithmetic;

// Defines a function. "Values" is that of images.h for its channels. "bytes" is the size of a packed row: it
// becomes part of the text that NMB_CHECK logs, so its wording must stay. A stride of 0 is passed on to the
// variants, which take it for that of packed rows.
// clang-format off
#define SET(function, T, Values, bytes)                                                                      \
    void function(T* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride, Values(T),              \
                  const uint8_t* mask, uint32_t maskStride)                                                  \
    {                                                                                                        \
        Choice<function##C> choice;                                                                          \
        choice.row([](uint64_t srcWidth) { return bytes; }(srcWidth));                                       \
        choice.dspNeeds(uint32_t(sizeof *src) * srcWidth * srcHeight > smallImage);                          \
        NMB_CHECK(choice, src && srcWidth && srcHeight && (srcStride == 0 || srcStride >= bytes));           \
        choice.call(src, srcWidth, srcHeight, srcStride, Values(), mask, maskStride);                        \
    }

SET(nmbSetElementsf32, float, NMB_ONE, srcWidth * sizeof(float32_t))
SET(nmbSetElementsc3f32, float, NMB_THREE, srcWidth*3*sizeof(float32_t))
SET(nmbSetElementsc4f32, float, NMB_FOUR, srcWidth*4*sizeof(float32_t))
SET(nmbSetElementss32, int32_t, NMB_ONE, srcWidth * sizeof(int32_t))
SET(nmbSetElementsc3s32, int32_t, NMB_THREE, srcWidth*3*sizeof(int32_t))
SET(nmbSetElementsc4s32, int32_t, NMB_FOUR, srcWidth*4*sizeof(int32_t))
SET(nmbSetElementsu8, uint8_t, NMB_ONE, srcWidth)
SET(nmbSetElementsc3u8, uint8_t, NMB_THREE, srcWidth*3)
SET(nmbSetElementsc4u8, uint8_t, NMB_FOUR, srcWidth*4)
// clang-format on
