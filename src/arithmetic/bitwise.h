// What both variants of the bitwise logic share.
#pragma once

#include "arithmetic/functions.h"
#include "core/pointwise.h"

#include <functional>

// An OR. The row function takes the mask, if there is one, as a third source.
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

#define NMB_AND_XOR(name, row)                                                                               \
    nmbResult name(const uint8_t* src1, uint32_t srcWidth, uint32_t srcHeight, uint32_t src1Stride,          \
                   const uint8_t* src2, uint32_t src2Stride, uint8_t* dst, uint32_t dstStride)               \
    {                                                                                                        \
        eachPlace(row, srcWidth, srcHeight, Plane(dst, dstStride), Plane(src1, src1Stride),                  \
                  Plane(src2, src2Stride));                                                                  \
        return NIMBRO_RESULT_OK;                                                                             \
    }

#define NMB_NOT(name, row)                                                                                   \
    nmbResult name(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,            \
                   uint8_t* dst, uint32_t dstStride)                                                         \
    {                                                                                                        \
        eachPlace(row, srcWidth, srcHeight, Plane(dst, dstStride), Plane(src, srcStride));                   \
        return NIMBRO_RESULT_OK;                                                                             \
    }
