// The OR of two images where a mask isn't 0: what the portable and the vector variant share.
#pragma once

#include "arithmetic/elementwise.h"

// Defines a variant's function "name" for elements of type T. row(n, to, a, b) calculates the OR of n
// elements; with a mask it is called as row(n, to, a, b, mask).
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
