#include "arithmetic/dotProductV.h"
#include "arithmetic/functions.h"
#include "core/rows.h"
#include "core/scratch.h"
#include "lanes/blocks.h"

#include <algorithm>

using namespace nmb;

namespace {

// Some rows of a product, as wide as some vectors. Every sum is formed in the portable order.
template <size_t Rows, size_t Vectors>
void multiplyTile(Plane<const float> src1, uint32_t inner, Plane<const float> src2, Plane<float> dst,
                  size_t y, size_t x)
{
    float32x4_t sums[Rows][Vectors] = {};
    for (size_t k = 0; k < inner; ++k)
        for (size_t v = 0; v < Vectors; ++v) {
            const float32x4_t row = vld1q_f32(src2.row(k) + x + 4 * v);
            for (size_t r = 0; r < Rows; ++r)
                sums[r][v] = vmlaq_n_f32(sums[r][v], row, src1.row(y + r)[k]);
        }
    for (size_t r = 0; r < Rows; ++r)
        for (size_t v = 0; v < Vectors; ++v)
            vst1q_f32(dst.row(y + r) + x + 4 * v, sums[r][v]);
}

template <size_t Vectors>
void multiplyColumns(Plane<const float> src1, uint32_t inner, uint32_t height, Plane<const float> src2,
                     Plane<float> dst, size_t x)
{
    size_t y = 0;
    for (; y + 4 <= height; y += 4)
        multiplyTile<4, Vectors>(src1, inner, src2, dst, y, x);
    for (; y < height; ++y)
        multiplyTile<1, Vectors>(src1, inner, src2, dst, y, x);
}

} // namespace

void nmbMatrixMultiplys8s32V(const int8_t* src1, uint32_t src1Width, uint32_t src1Height, uint32_t src1Stride,
                             const int8_t* src2, uint32_t src2Width, uint32_t src2Stride, int32_t* dst,
                             uint32_t dstStride)
{
    const auto multiplyInPlace = [&] {
        nmbMatrixMultiplys8s32C(src1, src1Width, src1Height, src1Stride, src2, src2Width, src2Stride, dst,
                                dstStride);
    };
    // Few rows aren't worth a copy of the columns, and a single packed one needs none.
    if (src1Height < 4 || src2Stride == 1)
        return multiplyInPlace();
    Scratch<int8_t> columns(Size(src1Width) * src2Width);
    if (!columns)
        return multiplyInPlace();
    for (size_t k = 0; k < src1Width; ++k)
        for (size_t x = 0; x < src2Width; ++x)
            columns[x * src1Width + k] = src2[k * src2Stride + x];
    for (size_t y = 0; y < src1Height; ++y) {
        int32_t* const to = Plane{dst, dstStride}.row(y);
        eachDot(
            src1 + y * src1Stride, src1Width, src2Width,
            [&](size_t x) -> const int8_t* { return columns + x * src1Width; },
            [=](size_t x, int32_t sum) { to[x] = sum; });
    }
}

void nmbMatrixMultiplyf32V(const float* src1, uint32_t src1Width, uint32_t src1Height, uint32_t src1Stride,
                           const float* src2, uint32_t src2Width, uint32_t src2Stride, float* dst,
                           uint32_t dstStride)
{
    if (src2Width < 4)
        return nmbMatrixMultiplyf32C(src1, src1Width, src1Height, src1Stride, src2, src2Width, src2Stride,
                                     dst, dstStride);
    const Plane first{src1, src1Stride}, second{src2, src2Stride};
    const Plane product{dst, dstStride};
    size_t x = 0;
    for (; x + 8 <= src2Width; x += 8)
        multiplyColumns<2>(first, src1Width, src1Height, second, product, x);
    // The last vector overlaps the one before it.
    for (; x < src2Width; x += 4)
        multiplyColumns<1>(first, src1Width, src1Height, second, product, std::min<size_t>(x, src2Width - 4));
}

uint32_t nmbBlockDotProductu8V(const uint8_t* src1, uint32_t width, uint32_t height, uint32_t src1Stride,
                               const uint8_t* src2, uint32_t src2Stride)
{
    uint32_t sum = 0;
    eachRow(
        width, height,
        [&](const uint8_t* a, const uint8_t* b, uint32_t n) { sum += dots(a, std::array{b}, n)[0]; },
        Plane{src1, src1Stride}, Plane{src2, src2Stride});
    return sum;
}

float nmbBlockDotProductf32V(const float* src1, uint32_t width, uint32_t height, uint32_t src1Stride,
                             const float* src2, uint32_t src2Stride)
{
    float32x4_t sums = vdupq_n_f32(0);
    float rest = 0; // what whole vectors leave of every row
    for (size_t y = 0; y < height; ++y) {
        const float *const a = Plane{src1, src1Stride}.row(y), *const b = Plane{src2, src2Stride}.row(y);
        eachBlock<4>(
            width, [&](size_t x) { sums = vmlaq_f32(sums, vld1q_f32(a + x), vld1q_f32(b + x)); },
            [&](size_t x) { rest += a[x] * b[x]; });
    }
    return rest + total(sums);
}
