// The OR of two images where a mask isn't 0, for both variants.
#pragma once

#include "arithmetic/elementwise.h"

// Defines the function "name" from a row function, which gets the mask, if there is one, as a third source.
#define NMB_OR(name, T, row)                                                                                 \
    void name(const T* src1, const T* src2, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,       \
              T* dst, uint32_t dstStride, const uint8_t* mask, uint32_t maskStride)                          \
    {                                                                                                        \
        const Plane to(dst, dstStride);                                                                      \
        const Plane a(src1, srcStride), b(src2, srcStride);                                                  \
        if (mask)                                                                                            \
            eachPlace(row, srcWidth, srcHeight, to, a, b, Plane(mask, maskStride));                          \
        else                                                                                                 \
            eachPlace(row, srcWidth, srcHeight, to, a, b);                                                   \
    }
