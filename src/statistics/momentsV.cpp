#include "lanes/lanes.h"
#include "nimbro/unprefixed.h"
#include "statistics/functions.h"
#include "statistics/moments.h"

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

constexpr uint8_t places[32] = POWERS(FIRST);
constexpr int16_t squares[32] = POWERS(SQUARE), cubes[32] = POWERS(CUBE);

// Those of bytes have no need of a 32nd bit either.
float32x4_t realSums(uint32x4_t sums)
{
    return vcvtq_f32_s32(vreinterpretq_s32_u32(sums));
}

// Adds the products of all lanes, no matter to which of the sums.
int32x4_t addProducts(int32x4_t sums, int16x8_t a, int16x8_t b)
{
#ifdef __ARM_NEON
    return vmlal_s16(vmlal_s16(sums, vget_low_s16(a), vget_low_s16(b)), vget_high_s16(a), vget_high_s16(b));
#else
    return sums + (int32x4_t)_mm_madd_epi16((__m128i)a, (__m128i)b);
#endif
}

// Tiles of full width; others are too few to matter. wholeRow(row) gives the row's sums by powers of x in
// four lanes, which real() converts.
template <class T, class Row, class Real>
int32_t momentsInLanes(const T* tile, uint32_t width, uint32_t height, uint32_t stride, float* moments,
                       Row wholeRow, Real real)
{
    if (width != tileSize)
        return momentsInTile(tile, width, height, stride, moments);
    const Plane image{tile, stride};
    float32x4_t y0 = vdupq_n_f32(0), y1 = y0, y2 = y0, y3 = y0;
    for (uint32_t row = 0; row < height; ++row) {
        const auto sums = wholeRow(image.row(row));
        const auto y = decltype(sums){} + static_cast<MomentSum<T>>(row);
        const auto first = sums * y, second = first * y, third = second * y;
        y0 = vaddq_f32(y0, real(sums));
        y1 = vaddq_f32(y1, real(first));
        y2 = vaddq_f32(y2, real(second));
        y3 = vaddq_f32(y3, real(third));
    }
    const float all[] = {y0[0], y0[1], y1[0], y0[2], y1[1], y2[0], y0[3], y1[2], y2[1], y3[0]};
    std::copy_n(all, 10, moments);
    return 0;
}

} // namespace

int32_t nmbMomentsInTileu8V(const uint8_t* tile, uint32_t width, uint32_t height, uint32_t stride,
                            float* moments)
{
    const auto wholeRow = [](const uint8_t* row) {
        uint16x8_t m0 = vdupq_n_u16(0), m1 = m0;
        int32x4_t m2 = vdupq_n_s32(0), m3 = m2;
#pragma clang loop unroll(full)
        for (uint32_t x = 0; x < tileSize; x += 8) {
            const uint8x8_t pixels = vld1_u8(row + x);
            const uint16x8_t wide = vmovl_u8(pixels);
            m0 = vaddq_u16(m0, wide);
            m1 = vmlal_u8(m1, pixels, vld1_u8(places + x));
            m2 = addProducts(m2, vreinterpretq_s16_u16(wide), vld1q_s16(squares + x));
            m3 = addProducts(m3, vreinterpretq_s16_u16(wide), vld1q_s16(cubes + x));
        }
        return totals(vpaddlq_u16(m0), vpaddlq_u16(m1), vreinterpretq_u32_s32(m2), vreinterpretq_u32_s32(m3));
    };
    return momentsInLanes(tile, width, height, stride, moments, wholeRow, realSums);
}

int32_t nmbMomentsInTiles32V(const int32_t* tile, uint32_t width, uint32_t height, uint32_t stride,
                             float* moments)
{
    const auto wholeRow = [](const int32_t* row) {
        uint32x4_t m0 = vdupq_n_u32(0), m1 = m0, m2 = m0, m3 = m0;
#pragma clang loop unroll(full)
        for (uint32_t x = 0; x < tileSize; x += 4) {
            const auto power = [=](const int32_t* table) {
                return vreinterpretq_u32_s32(vld1q_s32(table + x));
            };
            const uint32x4_t pixels = power(row);
            m0 = vaddq_u32(m0, pixels);
            m1 = vmlaq_u32(m1, pixels, power(idx_LUTs32));
            m2 = vmlaq_u32(m2, pixels, power(idxSq_LUTs32));
            m3 = vmlaq_u32(m3, pixels, power(idxCu_LUTs32));
        }
        return totals(m0, m1, m2, m3);
    };
    return momentsInLanes(tile, width, height, stride, moments, wholeRow, realSums);
}

int32_t nmbMomentsInTilef32V(const float* tile, uint32_t width, uint32_t height, uint32_t stride,
                             float* moments)
{
    const auto wholeRow = [](const float* row) {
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
    return momentsInLanes(tile, width, height, stride, moments, wholeRow,
                          [](float32x4_t sums) { return sums; });
}
