/*
 * Checks the arguments for local binary patterns, then passes them on through a Choice.
 */
#include "matching/functions.h"

using namespace nmb::matching;

nmbResult nmbGLBPu8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                    uint32_t radius, uint32_t neighbors, uint8_t* dst, uint32_t dstStride)
{
    // In 64 bits, because doubling a radius of 2^31 in 32 bits would give 0, which fits any width.
    const uint64_t border = 2 * uint64_t(radius);
    const bool fits = border <= srcWidth;
    const uint32_t dstWidth = fits ? static_cast<uint32_t>(srcWidth - border) : 0;
    defaultStride(dstStride, dstWidth);
    Choice<nmbGLBPu8C> choice;
    if (!choice.accepts(fits && dstStride >= dstWidth && isImage(src, srcWidth, srcStride) && srcHeight &&
                        dst && neighbors >= 1 && neighbors <= 8))
        return NIMBRO_RESULT_BAD_ARGUMENT;
    return choice.callStatus(src, srcWidth, srcHeight, srcStride, radius, neighbors, dst, dstStride);
}
