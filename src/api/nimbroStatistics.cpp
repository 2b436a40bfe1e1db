#include "frame/dispatch.h"

using namespace nmb;

void nmbAverageu8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                  float* avgValue)
{
    defaultStride(srcStride, srcWidth);
    Choice choice(25);
    choice.dspNeeds(srcWidth * srcHeight > smallImage && multiples(8, src, srcWidth, srcStride) &&
                    srcWidth >= 16);
    choice.gpuNeeds(multiples(16, src) && multiples(8, srcStride) && srcStride >= srcWidth);
    // clang-format off
    NMB_CHECK(choice, src && avgValue && ( srcStride >= srcWidth ));
    // clang-format on
    choice.call(nmbAverageu8C, src, srcWidth, srcHeight, srcStride, avgValue);
}

void nmbAverages32(const int32_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                   float* avgValue)
{
    defaultStride(srcStride, 4 * srcWidth);
    Choice choice(24);
    choice.dspNeeds(4 * srcWidth * srcHeight > smallImage && multiples(8, src, srcWidth, srcStride));
    choice.gpuNeeds(multiples(16, src) && multiples(8, srcStride) && srcStride >= 4 * srcWidth);
    // clang-format off
    NMB_CHECK(choice, src && avgValue && ( srcStride >= srcWidth * sizeof(uint32_t) ));
    // clang-format on
    choice.call(nmbAverages32C, src, srcWidth, srcHeight, srcStride, avgValue);
}

#define MIN_MAX_LOC(id, function, T, widest)                                                                 \
    nmbResult function(const T* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride, T* minVal,   \
                       T* maxVal, uint32_t* minLocX, uint32_t* minLocY, uint32_t* maxLocX,                   \
                       uint32_t* maxLocY)                                                                    \
    {                                                                                                        \
        defaultStride(srcStride, srcWidth * sizeof(T));                                                      \
        NMB_STATUS(id,                                                                                       \
                   (src && minVal && maxVal && minLocX && minLocY && maxLocX && maxLocY && srcWidth &&       \
                    srcHeight && srcStride >= srcWidth && srcWidth <= widest),                               \
                   function##C, src, srcWidth, srcHeight, srcStride, minVal, maxVal, minLocX, minLocY,       \
                   maxLocX, maxLocY);                                                                        \
    }

MIN_MAX_LOC(422, nmbMinMaxLocu8, uint8_t, 4096)
MIN_MAX_LOC(420, nmbMinMaxLocu16, uint16_t, UINT32_MAX)
MIN_MAX_LOC(418, nmbMinMaxLocs16, int16_t, UINT32_MAX)
MIN_MAX_LOC(421, nmbMinMaxLocu32, uint32_t, UINT32_MAX)
MIN_MAX_LOC(419, nmbMinMaxLocs32, int32_t, UINT32_MAX)
MIN_MAX_LOC(417, nmbMinMaxLocf32, float, UINT32_MAX)
