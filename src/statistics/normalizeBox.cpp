/*
 * Entry points for normalising each pixel of an image by the box around it, for 8-bit and for
 * float pixels. Both hand a Choice built on their portable variant to normalize(), which tests the
 * arguments before it passes them on.
 */
#include "statistics/functions.h"

using namespace nmb::statistics;

template <auto& portable, class S, class D>
static nmbResult normalize(Choice<portable> choice, const S* src, uint32_t width, uint32_t height,
                           uint32_t srcStride, uint32_t boxWidth, uint32_t boxHeight,
                           uint32_t divideByDeviation, D* dst, uint32_t dstStride)
{
    // Height is tested apart, as isImage() gets only width and stride. Boxes of size 0 must stop
    // here: the variants calculate 1 / columns and 1 / rows of each box.
    if (!choice.accepts(height && isImage(src, width, srcStride) && isImage(dst, width, dstStride) &&
                        boxWidth && boxHeight))
        return NIMBRO_RESULT_BAD_ARGUMENT;
    return choice.callStatus(src, width, height, srcStride, boxWidth, boxHeight, divideByDeviation, dst,
                             dstStride);
}

// Pixels below their box's mean give negative results, hence the signed output.
nmbResult nmbNormalizeLocalBoxu8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                 uint32_t srcStride, uint32_t boxWidth, uint32_t boxHeight,
                                 uint32_t divideByDeviation, int8_t* dst, uint32_t dstStride)
{
    return normalize(Choice<nmbNormalizeLocalBoxu8C>(), src, srcWidth, srcHeight, srcStride, boxWidth,
                     boxHeight, divideByDeviation, dst, dstStride);
}

nmbResult nmbNormalizeLocalBoxf32(const float* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                                  uint32_t boxWidth, uint32_t boxHeight, uint32_t divideByDeviation,
                                  float* dst, uint32_t dstStride)
{
    return normalize(Choice<nmbNormalizeLocalBoxf32C>(), src, srcWidth, srcHeight, srcStride, boxWidth,
                     boxHeight, divideByDeviation, dst, dstStride);
}
