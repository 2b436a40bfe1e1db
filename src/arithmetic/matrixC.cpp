/*
 * Portable matrix and dot products, written as plain loops in two templates that the public
 * signatures instantiate for bytes and floats. The vector variants in matrixV.cpp fall back on the
 * matrix functions here, so these must cope with whatever part of a product is left to them.
 */
#include "arithmetic/dotProduct.h"
#include "arithmetic/functions.h"
#include "core/rows.h"

using namespace nmb::arithmetic;

namespace {

// Element (y, x) is the dot product of row y of src1 and column x of src2, which therefore has
// "inner" rows. dst must not overlap the sources, as it is written while they are still being
// read. A width of 0 does nothing, which nmbMatrixMultiplyf32V relies on.
template <class T>
void multiply(Plane<const T> src1, uint32_t inner, uint32_t height, Plane<const T> src2, uint32_t width,
              Plane<DotSum<T>> dst)
{
    for (size_t y = 0; y < height; ++y)
        for (size_t x = 0; x < width; ++x) {
            // For int8_t, 131072 products of -128 * -128 reach 2^31, one more than int32_t holds.
            // Hence the sum has its own type and is converted only at the end.
            WrappingSum<T> sum = 0;
            for (size_t k = 0; k < inner; ++k)
                sum += src1.row(y)[k] * src2.row(k)[x];
            dst.row(y)[x] = static_cast<DotSum<T>>(sum);
        }
}

template <class T>
DotSum<T> blockDotProduct(Plane<const T> src1, uint32_t width, uint32_t height, Plane<const T> src2)
{
    // Floats are added strictly in row order, so regrouping the additions can change the rounding.
    DotSum<T> sum = 0;
    for (size_t y = 0; y < height; ++y)
        for (size_t x = 0; x < width; ++x)
            sum += src1.row(y)[x] * src2.row(y)[x];
    return sum;
}

} // namespace

void nmbMatrixMultiplys8s32C(const int8_t* src1, uint32_t src1Width, uint32_t src1Height, uint32_t src1Stride,
                             const int8_t* src2, uint32_t src2Width, uint32_t src2Stride, int32_t* dst,
                             uint32_t dstStride)
{
    multiply<int8_t>({src1, src1Stride}, src1Width, src1Height, {src2, src2Stride}, src2Width,
                     {dst, dstStride});
}

void nmbMatrixMultiplyf32C(const float* src1, uint32_t src1Width, uint32_t src1Height, uint32_t src1Stride,
                           const float* src2, uint32_t src2Width, uint32_t src2Stride, float* dst,
                           uint32_t dstStride)
{
    multiply<float>({src1, src1Stride}, src1Width, src1Height, {src2, src2Stride}, src2Width,
                    {dst, dstStride});
}

uint32_t nmbBlockDotProductu8C(const uint8_t* src1, uint32_t width, uint32_t height, uint32_t src1Stride,
                               const uint8_t* src2, uint32_t src2Stride)
{
    return blockDotProduct<uint8_t>({src1, src1Stride}, width, height, {src2, src2Stride});
}

float nmbBlockDotProductf32C(const float* src1, uint32_t width, uint32_t height, uint32_t src1Stride,
                             const float* src2, uint32_t src2Stride)
{
    return blockDotProduct<float>({src1, src1Stride}, width, height, {src2, src2Stride});
}
