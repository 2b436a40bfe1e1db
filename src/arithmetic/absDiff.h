// Absolute differences: what the portable and the vector variant share. NMB_ABSOLUTE_DIFFERENCES defines a
// variant's four functions for an element type. Its last four arguments are their names: "twoImages" compares
// two images, "one", "three" and "four" compare an image with a pixel of so many channels. "row" is the row
// function (core/pointwise.h) with which they calculate.
#pragma once

#include "arithmetic/images.h"
#include "core/pointwise.h"

namespace nmb::arithmetic {

// The difference wraps before its magnitude is taken: |a - b| is right up to 2^31 - 1.
inline int32_t wrappingDifference(uint32_t a, uint32_t b)
{
    return int32_t(a - b) < 0 ? b - a : a - b;
}

} // namespace nmb::arithmetic

#define NMB_ABSOLUTE_DIFFERENCES(T, row, twoImages, one, three, four)                                        \
    void twoImages(const T* src1, const T* src2, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,  \
                   T* dst, uint32_t dstStride)                                                               \
    {                                                                                                        \
        eachPlace(row, srcWidth, srcHeight, Plane{dst, dstStride}, Plane{src1, srcStride},                   \
                  Plane{src2, srcStride});                                                                   \
    }                                                                                                        \
    NMB_FROM_PIXEL(T, row, one, NMB_ONE)                                                                     \
    NMB_FROM_PIXEL(T, row, three, NMB_THREE)                                                                 \
    NMB_FROM_PIXEL(T, row, four, NMB_FOUR)

#define NMB_FROM_PIXEL(T, row, function, Values)                                                             \
    void function(const T* src, Values(T), uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,        \
                  T* dst, uint32_t dstStride)                                                                \
    {                                                                                                        \
        eachPlace(row, srcWidth, srcHeight, {Values()}, Plane{dst, dstStride}, Plane{src, srcStride});       \
    }
