// Element-wise arithmetic: what the portable and the vector variant share.
#pragma once

#include "arithmetic/images.h"
#include "core/convert.h"
#include "core/pointwise.h"

#include <functional>

// Image differences are declared with NMB_DIFFERENCE alone: their two sources share a stride.
#define NMB_DIFFERENCE(S, D)                                                                                 \
    const S *src1, const S *src2, uint32_t width, uint32_t height, uint32_t srcStride, NMB_RESULT(D)

// In a function's body, three macros pass its images to apply() or applyUnder(), which calculate the result:
// NMB_ONE_IMAGE those of NMB_SOURCE, NMB_TWO_IMAGES those of NMB_SOURCES, NMB_TWO_ALIKE those of
// NMB_DIFFERENCE.
#define NMB_ONE_IMAGE width, height, Plane(dst, dstStride), Plane(src, srcStride)
#define NMB_TWO_IMAGES width, height, Plane(dst, dstStride), Plane(src1, src1Stride), Plane(src2, src2Stride)
#define NMB_TWO_ALIKE width, height, Plane(dst, dstStride), Plane(src1, srcStride), Plane(src2, srcStride)

namespace nmb::arithmetic {

// Calculates an image with a row function (core/pointwise.h).
template <class Row, class... Images>
nmbResult apply(Row row, Images... images)
{
    eachPlace(row, images...);
    return NIMBRO_RESULT_OK;
}

// Calculates an image under an overflow policy. makeRow(std::true_type()) must return a row function that
// saturates, makeRow(std::false_type()) one that wraps.
template <class MakeRow, class... Images>
nmbResult applyUnder(nmbOverflowPolicy policy, MakeRow makeRow, Images... images)
{
    switch (policy) {
    case NIMBRO_OVERFLOW_WRAP:
        return apply(makeRow(std::false_type()), images...);
    case NIMBRO_OVERFLOW_SATURATE:
        return apply(makeRow(std::true_type()), images...);
    default:
        return NIMBRO_RESULT_BAD_ARGUMENT;
    }
}

// Converts a weight to units of 1/256, halves rounded away from zero. Weights below -128, or of 128 and more,
// wrap.
inline int16_t fixedWeight(float weight)
{
    const float scaled = weight * 256;
    return static_cast<int16_t>(toInteger<int32_t>(scaled + (scaled < 0 ? -0.5 : 0.5)));
}

} // namespace nmb::arithmetic
