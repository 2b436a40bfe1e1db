/*
 * Checks the arguments of the corner refinement and passes them on unchanged to the variant that
 * Choice holds, so that refineCorners() can rely on a non-empty window and at least one corner.
 */
#include "features/functions.h"

using namespace nmb::features;

nmbResult nmbCornerRefineSubPixu8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                  uint32_t srcStride, uint32_t halfWindowWidth, uint32_t halfWindowHeight,
                                  uint32_t maxIterations, float minShift, const uint32_t* xyInitial,
                                  uint32_t nCorners, float* xyOut)
{
    // The size is compared with 4 first because size - 4 is unsigned and would wrap around. A
    // width of 20 allows half windows from 1 to 16.
    const auto fits = [](uint32_t half, uint32_t size) { return half && size >= 4 && half <= size - 4; };
    Choice<nmbCornerRefineSubPixu8C> choice;
    if (!choice.accepts(isImage(src, srcWidth, srcStride) && fits(halfWindowWidth, srcWidth) &&
                        fits(halfWindowHeight, srcHeight) && maxIterations && minShift > 0 && xyInitial &&
                        nCorners && xyOut))
        return NIMBRO_RESULT_BAD_ARGUMENT;
    return choice.callStatus(src, srcWidth, srcHeight, srcStride, halfWindowWidth, halfWindowHeight,
                             maxIterations, minShift, xyInitial, nCorners, xyOut);
}
