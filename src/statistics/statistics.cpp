/*
 * Entry points for the average of an image and for its smallest and largest pixel with their
 * positions. Each settles the stride, describes the call to a Choice built on the portable
 * variant, checks the arguments and only then calls through it. The averages return nothing, while
 * minMaxLoc() reports bad arguments in its result.
 */
#include "statistics/functions.h"

using namespace nmb::statistics;

void nmbAverageu8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                  float* avgValue)
{
    // Comes first because the conditions and the check below read the stride.
    defaultStride(srcStride, srcWidth);
    Choice<nmbAverageu8C> choice;
    choice.dspNeeds(srcWidth * srcHeight > smallImage && multiples(8, src, srcWidth, srcStride) &&
                    srcWidth >= 16);
    choice.gpuNeeds(multiples(16, src) && multiples(8, srcStride) && srcStride >= srcWidth);
    NMB_CHECK(choice, src && avgValue && ( srcStride >= srcWidth ));
    choice.call(src, srcWidth, srcHeight, srcStride, avgValue);
}

void nmbAverages32(const int32_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                   float* avgValue)
{
    defaultStride(srcStride, 4 * srcWidth);
    Choice<nmbAverages32C> choice;
    // Widened before multiplying: in 32 bits, a row of 2^30 pixels of 4 bytes would wrap to 0.
    choice.row(uint64_t(srcWidth) * sizeof *src);
    // The size is compared in bytes, not pixels: 100 x 100 pixels count as 40000.
    choice.dspNeeds(4 * srcWidth * srcHeight > smallImage && multiples(8, src, srcWidth, srcStride));
    choice.gpuNeeds(multiples(16, src) && multiples(8, srcStride) && srcStride >= 4 * srcWidth);
    // Strides are in bytes, so a row of 10 pixels needs at least 40.
    NMB_CHECK(choice, src && avgValue && ( srcStride >= srcWidth * sizeof(uint32_t) ));
    choice.call(src, srcWidth, srcHeight, srcStride, avgValue);
}

template <auto& portable, class T>
static nmbResult minMaxLoc(Choice<portable> choice, uint32_t widest, const T* src, uint32_t width,
                           uint32_t height, uint32_t stride, T* minVal, T* maxVal, uint32_t* minLocX,
                           uint32_t* minLocY, uint32_t* maxLocX, uint32_t* maxLocY)
{
    choice.row(uint64_t(width) * sizeof(T));
    defaultStride(stride, width * sizeof(T));
    // An empty image is refused, as it has no pixel whose value and position could be returned.
    if (!choice.accepts(src && minVal && maxVal && minLocX && minLocY && maxLocX && maxLocY && width &&
                        height && stride >= width && width <= widest))
        return NIMBRO_RESULT_BAD_ARGUMENT;
    return choice.callStatus(src, width, height, stride, minVal, maxVal, minLocX, minLocY, maxLocX, maxLocY);
}

// Defines a public function and pastes C to its name for the portable variant: nmbMinMaxLocu8 uses
// nmbMinMaxLocu8C.
#define MIN_MAX_LOC(function, T, widest)                                                                     \
    nmbResult function(const T* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride, T* minVal,   \
                       T* maxVal, uint32_t* minLocX, uint32_t* minLocY, uint32_t* maxLocX,                   \
                       uint32_t* maxLocY)                                                                    \
    {                                                                                                        \
        return minMaxLoc(Choice<function##C>(), widest, src, srcWidth, srcHeight, srcStride, minVal, maxVal, \
                         minLocX, minLocY, maxLocX, maxLocY);                                                \
    }

// Only this function limits the width, to 4096 pixels; UINT32_MAX lets every width pass.
MIN_MAX_LOC(nmbMinMaxLocu8, uint8_t, 4096)
MIN_MAX_LOC(nmbMinMaxLocu16, uint16_t, UINT32_MAX)
MIN_MAX_LOC(nmbMinMaxLocs16, int16_t, UINT32_MAX)
MIN_MAX_LOC(nmbMinMaxLocu32, uint32_t, UINT32_MAX)
MIN_MAX_LOC(nmbMinMaxLocs32, int32_t, UINT32_MAX)
MIN_MAX_LOC(nmbMinMaxLocf32, float, UINT32_MAX)
