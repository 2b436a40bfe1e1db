#include "resampling/functions.h"

using namespace nmb::resampling;

// clang-format off
#define REMAP(portable, gpuNeeds_, dspNeeds_)                                                                \
    defaultStride(srcStride, srcWidth * 4);                                                                  \
    defaultStride(dstStride, dstWidth * 4);                                                                  \
    defaultStride(mapStride, dstWidth * 4);                                                                  \
    Choice<portable> choice;                                                                                 \
    const bool isLarge = 4 * srcWidth * srcHeight > smallImage || 4 * dstWidth * dstHeight > smallImage;     \
    choice.gpuNeeds(gpuNeeds_);                                                                              \
    choice.dspNeeds(isLarge && dspNeeds_);                                                                   \
    choice.row(uint64_t(srcWidth) * 4);                                                                      \
    choice.row(uint64_t(dstWidth) * 4);                                                                      \
    NMB_CHECK(choice, src && (srcStride >= srcWidth*4) && dst && (dstStride >= dstWidth*4) && mapX &&        \
              mapY && (mapStride >= (dstWidth*sizeof(float32_t))));                                          \
    choice.call(src, srcWidth, srcHeight, srcStride, dst, dstWidth, dstHeight, dstStride, mapX, mapY,        \
                mapStride)
// clang-format on

void nmbRemapRGBA8888NNu8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                          uint8_t* dst, uint32_t dstWidth, uint32_t dstHeight, uint32_t dstStride,
                          const float* mapX, const float* mapY, uint32_t mapStride)
{
    REMAP(nmbRemapRGBA8888NNu8C, multiples(4, dstWidth),
          multiples(4, src, srcStride) && multiples(8, dst, mapX, mapY, dstStride, mapStride) &&
              multiples(2, dstWidth) && dstWidth >= 4);
}

void nmbRemapRGBA8888BLu8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                          uint8_t* dst, uint32_t dstWidth, uint32_t dstHeight, uint32_t dstStride,
                          const float* mapX, const float* mapY, uint32_t mapStride)
{
    REMAP(nmbRemapRGBA8888BLu8C,
          src && dst && mapX && mapY && multiples(16, src, dst, mapX, mapY) &&
              multiples(8, srcWidth, srcStride, dstStride, mapStride) && srcStride >= 4 * srcWidth &&
              dstStride >= 4 * dstWidth && mapStride >= 4 * dstWidth,
          multiples(4, dst, dstStride));
}

nmbResult nmbRemapu8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                     uint8_t* dst, uint32_t dstWidth, uint32_t dstHeight, uint32_t dstStride,
                     const float* mapX, const float* mapY, uint32_t mapStride,
                     nmbInterpolationType interpolation)
{
    defaultStride(srcStride, srcWidth);
    defaultStride(dstStride, dstWidth);
    defaultStride(mapStride, dstWidth * 4);
    Choice<nmbRemapu8C> choice;
    if (!choice.accepts(src && dst && mapX && mapY && srcStride >= srcWidth && dstStride >= dstWidth &&
                        mapStride >= uint64_t(dstWidth) * 4))
        return NIMBRO_RESULT_BAD_ARGUMENT;
    return choice.callStatus(src, srcWidth, srcHeight, srcStride, dst, dstWidth, dstHeight, dstStride, mapX,
                             mapY, mapStride, interpolation);
}
