#include "lanes/blocks.h"
#include "lanes/lanes.h"
#include "nimbro/unprefixed.h"
#include "statistics/functions.h"
#include "statistics/moments.h"

#include <algorithm>

using namespace nmb::statistics;

#define POWERS(power)                                                                                        \
    {                                                                                                        \
        power(0), power(1), power(2), power(3), power(4), power(5), power(6), power(7), power(8), power(9),  \
            power(10), power(11), power(12), power(13), power(14), power(15), power(16), power(17),          \
            power(18), power(19), power(20), power(21), power(22), power(23), power(24), power(25),          \
            power(26), power(27), power(28), power(29), power(30), power(31)                                 \
    }
#define FIRST(i) i
#define SQUARE(i) i* i
#define CUBE(i) i* i* i

const int32_t idx_LUTs32[32] = POWERS(FIRST);
const int32_t idxSq_LUTs32[32] = POWERS(SQUARE);
const int32_t idxCu_LUTs32[32] = POWERS(CUBE);
const float idx_LUTf32[32] = POWERS(FIRST);
const float idxSq_LUTf32[32] = POWERS(SQUARE);
const float idxCu_LUTf32[32] = POWERS(CUBE);

namespace {

// Converts sums as signed numbers: those of s32 pixels are signed, and those of u8 pixels stay below 2^31.
float32x4_t toFloat(uint32x4_t sums)
{
    return vcvtq_f32_s32(vreinterpretq_s32_u32(sums));
}
float32x4_t toFloat(float32x4_t sums)
{
    return sums;
}

// Adds the eight products to the four sums in any order: only the total of the lanes is used.
int32x4_t addProducts(int32x4_t sums, int16x8_t a, int16x8_t b)
{
#ifdef __ARM_NEON
    return vmlal_s16(vmlal_s16(sums, vget_low_s16(a), vget_low_s16(b)), vget_high_s16(a), vget_high_s16(b));
#else
    return sums + (int32x4_t)_mm_madd_epi16((__m128i)a, (__m128i)b);
#endif
}

// Calculates a tile's moments. sumRow(row) returns a vector with the sums of a row's 32 pixels times 1, x,
// x^2 and x^3. numbers[y] is y as a float or, where the sums must wrap, as an integer. All rows are
// summed before the first sum is used, because an in-order processor would wait for it.
template <class T, class Number, class SumRow>
int32_t momentsInLanes(const T* tile, uint32_t width, uint32_t height, uint32_t stride, float* moments,
                       const Number* numbers, SumRow sumRow)
{
    // Tiles narrower than leastWidth are left to the portable variant. It is faster for few columns, and
    // float sums must be added in its order to round alike. Rows of other narrow tiles are padded with zeros.
    constexpr uint32_t leastWidth = std::is_same_v<T, float> ? tileSize : 5 * sizeof(T);
    if (width < leastWidth || width > tileSize || height > tileSize)
        return momentsInTile(tile, width, height, stride, moments);
    const Plane image{tile, stride};
    using Sums = decltype(sumRow(tile));
    Sums rows[tileSize];
    if (width < tileSize) {
        T padded[tileSize] = {};
        for (uint32_t y = 0; y < height; ++y) {
            copyFew(reinterpret_cast<uint8_t*>(padded), reinterpret_cast<const uint8_t*>(image.row(y)),
                    width * sizeof(T));
            rows[y] = sumRow(padded);
        }
    } else {
        // Two rows of bytes are summed at once, because an in-order processor would wait for products that it
        // adds to a single row's sums. Two rows of words would need more registers than there are.
        constexpr int rowsAtOnce = std::is_same_v<T, uint8_t> ? 2 : 1;
#pragma clang loop unroll_count(rowsAtOnce)
        for (uint32_t y = 0; y < height; ++y)
            rows[y] = sumRow(image.row(y));
    }
    // Lane p of "constant" becomes the moment x^p, of "linear" x^p y. "higher" gets the moments y^2, x y^2
    // and y^3.
    //
    // For u8 pixels, floats give the same moments as integers. They are exact below 2^24. Only sums and
    // products that aren't multiplied any further get larger: they are rounded once, like an integer that is
    // converted.
    float32x4_t constant = vdupq_n_f32(0), linear = constant, higher = constant;
#pragma clang loop unroll_count(4)
    for (uint32_t row = 0; row < height; ++row) {
        // Prefetches the same row of the next tile, up to its last byte. These prefetches cost no time here,
        // where an in-order processor waits for the sums anyway.
        constexpr int bytes = tileSize * sizeof(T);
        prefetchAhead<bytes, bytes + 31>(image.row(row));
        const auto sums = [&] {
            if constexpr (std::is_same_v<Number, float>)
                return toFloat(rows[row]);
            else
                return rows[row];
        }();
        const auto y = numbers[row];
        const auto low = [](auto v) { return __builtin_shufflevector(v, v, 0, 1); };
        const auto timesY = sums * y;
        const auto timesY2 = low(timesY) * y, timesY3 = timesY2 * y;
        constant = vaddq_f32(constant, toFloat(sums));
        linear = vaddq_f32(linear, toFloat(timesY));
        higher = vaddq_f32(higher, toFloat(__builtin_shufflevector(timesY2, timesY3, 0, 1, 2, 3)));
    }
    const float all[] = {constant[0], constant[1], linear[0], constant[2], linear[1],
                         higher[0],   constant[3], linear[2], higher[1],   higher[2]};
    std::copy_n(all, 10, moments);
    return 0;
}

} // namespace

int32_t nmbMomentsInTileu8V(const uint8_t* tile, uint32_t width, uint32_t height, uint32_t stride,
                            float* moments)
{
    // Column x = 8a + b is lane b of the row's vector a. s0 to s3 are the sums of the vectors times 1, a,
    // a(a - 1)/2 and a(a - 1)(a - 2)/6, which only takes additions. The sums with powers of x are
    // combinations of these four.
    const auto sumRow = [](const uint8_t* row) {
        const uint8x16_t left = vld1q_u8(row), right = vld1q_u8(row + 16);
        const uint8x8_t p0 = vget_low_u8(left), p1 = vget_high_u8(left), p2 = vget_low_u8(right),
                        p3 = vget_high_u8(right);
        const uint16x8_t sum23 = vaddl_u8(p2, p3), sum233 = vaddw_u8(sum23, p3), sum123 = vaddw_u8(sum23, p1);
        const int16x8_t s0 = vreinterpretq_s16_u16(vaddw_u8(sum123, p0)),
                        s1 = vreinterpretq_s16_u16(vaddq_u16(sum123, sum233)),
                        s2 = vreinterpretq_s16_u16(vaddw_u8(sum233, p3)),
                        s3 = vreinterpretq_s16_u16(vmovl_u8(p3)), b = {0, 1, 2, 3, 4, 5, 6, 7};
        const int32x4_t zero = vdupq_n_s32(0);
        const uint16x8_t m0 = vreinterpretq_u16_s16(s0), m1 = vreinterpretq_u16_s16(8 * s1 + b * s0);
        const int32x4_t m2 =
            addProducts(addProducts(addProducts(zero, s2, vdupq_n_s16(128)), s1, 64 + 16 * b), s0, b * b);
        const int32x4_t m3 =
            addProducts(addProducts(addProducts(addProducts(zero, s3, vdupq_n_s16(3072)), s2, 3072 + 384 * b),
                                    s1, 512 + 192 * b + 24 * b * b),
                        s0, b * b * b);
        return totals(vpaddlq_u16(m0), vpaddlq_u16(m1), vreinterpretq_u32_s32(m2), vreinterpretq_u32_s32(m3));
    };
    return momentsInLanes(tile, width, height, stride, moments, idx_LUTf32, sumRow);
}

int32_t nmbMomentsInTiles32V(const int32_t* tile, uint32_t width, uint32_t height, uint32_t stride,
                             float* moments)
{
    // As for u8 pixels, with x = 4a + b: far fewer multiplications than for each pixel. All sums wrap.
    const auto sumRow = [](const int32_t* row) {
        uint32x4_t s0 = vdupq_n_u32(0), s1 = s0, s2 = s0, s3 = s0;
#pragma clang loop unroll(full)
        for (uint32_t x = tileSize; x; x -= 4) {
            s3 += s2;
            s2 += s1;
            s1 += s0;
            s0 += vreinterpretq_u32_s32(vld1q_s32(row + x - 4));
        }
        const uint32x4_t b = {0, 1, 2, 3};
        const uint32x4_t m1 = 4 * s1 + b * s0;
        const uint32x4_t m2 = 32 * s2 + (16 + 8 * b) * s1 + b * b * s0;
        const uint32x4_t m3 =
            384 * s3 + (384 + 96 * b) * s2 + (64 + 48 * b + 12 * b * b) * s1 + b * b * b * s0;
        return totals(s0, m1, m2, m3);
    };
    return momentsInLanes(tile, width, height, stride, moments, idx_LUTs32, sumRow);
}

int32_t nmbMomentsInTilef32V(const float* tile, uint32_t width, uint32_t height, uint32_t stride,
                             float* moments)
{
    const auto sumRow = [](const float* row) {
        float32x4_t m0 = vdupq_n_f32(0), m1 = m0, m2 = m0, m3 = m0;
#pragma clang loop unroll(full)
        for (uint32_t x = 0; x < tileSize; x += 4) {
            const float32x4_t pixels = vld1q_f32(row + x);
            m0 = vaddq_f32(m0, pixels);
            m1 = vmlaq_f32(m1, pixels, vld1q_f32(idx_LUTf32 + x));
            m2 = vmlaq_f32(m2, pixels, vld1q_f32(idxSq_LUTf32 + x));
            m3 = vmlaq_f32(m3, pixels, vld1q_f32(idxCu_LUTf32 + x));
        }
        return totals(m0, m1, m2, m3);
    };
    return momentsInLanes(tile, width, height, stride, moments, idx_LUTf32, sumRow);
}
