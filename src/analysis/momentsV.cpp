/*
 * Sums each row of an image tile in vector lanes, plain and weighted by x, x squared and x cubed,
 * for 8-bit, 32-bit integer and float pixels. Each public function hands momentsInVectors() a
 * lambda for one row of tileSize pixels, and momentsInTile() then gets either that lambda or the
 * general rowMoments(). The weights come from constant tables indexed by x, with 32 entries each,
 * so x must stay below 32.
 */
#include "analysis/functions.h"
#include "analysis/moments.h"
#include "lanes/lanes.h"

using namespace nmb;

#define POWERS(power)                                                                                        \
    {                                                                                                        \
        power(0), power(1), power(2), power(3), power(4), power(5), power(6), power(7), power(8), power(9),  \
            power(10), power(11), power(12), power(13), power(14), power(15), power(16), power(17),          \
            power(18), power(19), power(20), power(21), power(22), power(23), power(24), power(25),          \
            power(26), power(27), power(28), power(29), power(30), power(31)                                 \
    }
#define FIRST(i) i
// Nothing brackets i here, so an argument such as 1+1 would give 1+1* 1+1 = 3; POWERS passes plain
// numbers only.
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
// 16 bits are enough for both tables, whose last entries are 31 * 31 = 961 and 31 * 31 * 31 =
// 29791.
constexpr uint16_t squares[32] = POWERS(SQUARE), cubes[32] = POWERS(CUBE);

// Rows of a whole tile; others are too few to matter.
template <class T, class Row>
int32_t momentsInVectors(const T* tile, uint32_t width, uint32_t height, uint32_t stride, float* moments,
                         Row wholeRow)
{
    // wholeRow gets no width and reads tileSize pixels regardless, so a tile of another width must
    // not reach it.
    if (width != tileSize)
        return momentsInTile(tile, width, height, stride, moments, rowMoments<T>);
    return momentsInTile(tile, width, height, stride, moments,
                         [=](const T* row, uint32_t) { return wholeRow(row); });
}

} // namespace

int32_t nmbMomentsInTileu8V(const uint8_t* tile, uint32_t width, uint32_t height, uint32_t stride,
                            float* moments)
{
    return momentsInVectors(tile, width, height, stride, moments, [](const uint8_t* row) {
        // A lane of m0 or m1 takes one pixel in eight: with 32 in a row, the last lane of m1
        // reaches at most 255 * (7 + 15 + 23 + 31) = 19380, which fits in 16 bits. Squares and
        // cubes need 32, as 255 * 961 is already 245055.
        uint16x8_t m0 = vdupq_n_u16(0), m1 = m0;
        uint32x4_t m2 = vdupq_n_u32(0), m3 = m2;
#pragma clang loop unroll(full)
        for (uint32_t x = 0; x < tileSize; x += 8) {
            const uint8x8_t pixels = vld1_u8(row + x);
            const uint16x8_t wide = vmovl_u8(pixels);
            const uint16x8_t square = vld1q_u16(squares + x), cube = vld1q_u16(cubes + x);
            m0 = vaddq_u16(m0, wide);
            m1 = vmlal_u8(m1, pixels, vld1_u8(places + x));
            m2 = vmlal_u16(m2, vget_low_u16(wide), vget_low_u16(square));
            m3 = vmlal_u16(m3, vget_low_u16(wide), vget_low_u16(cube));
            m2 = vmlal_u16(m2, vget_high_u16(wide), vget_high_u16(square));
            m3 = vmlal_u16(m3, vget_high_u16(wide), vget_high_u16(cube));
        }
        return RowMoments<uint32_t>{total(m0), total(m1), total(m2), total(m3)};
    });
}

int32_t nmbMomentsInTiles32V(const int32_t* tile, uint32_t width, uint32_t height, uint32_t stride,
                             float* moments)
{
    return momentsInVectors(tile, width, height, stride, moments, [](const int32_t* row) {
        int32x4_t m0 = vdupq_n_s32(0), m1 = m0, m2 = m0, m3 = m0;
#pragma clang loop unroll(full)
        for (uint32_t x = 0; x < tileSize; x += 4) {
            const int32x4_t pixels = vld1q_s32(row + x);
            m0 = vaddq_s32(m0, pixels);
            m1 = vmlaq_s32(m1, pixels, vld1q_s32(idx_LUTs32 + x));
            m2 = vmlaq_s32(m2, pixels, vld1q_s32(idxSq_LUTs32 + x));
            m3 = vmlaq_s32(m3, pixels, vld1q_s32(idxCu_LUTs32 + x));
        }
        // The lanes wrap modulo 2^32 and the casts keep their bits, so the sums go on as unsigned
        // numbers, for which wrapping is defined.
        return RowMoments<uint32_t>{uint32_t(total(m0)), uint32_t(total(m1)), uint32_t(total(m2)),
                                    uint32_t(total(m3))};
    });
}

int32_t nmbMomentsInTilef32V(const float* tile, uint32_t width, uint32_t height, uint32_t stride,
                             float* moments)
{
    return momentsInVectors(tile, width, height, stride, moments, [](const float* row) {
        // Each lane adds up every fourth pixel and the lanes meet only in total(), so rounding can
        // differ from a sum taken from left to right.
        float32x4_t m0 = vdupq_n_f32(0), m1 = m0, m2 = m0, m3 = m0;
#pragma clang loop unroll(full)
        for (uint32_t x = 0; x < tileSize; x += 4) {
            const float32x4_t pixels = vld1q_f32(row + x);
            m0 = vaddq_f32(m0, pixels);
            m1 = vmlaq_f32(m1, pixels, vld1q_f32(idx_LUTf32 + x));
            m2 = vmlaq_f32(m2, pixels, vld1q_f32(idxSq_LUTf32 + x));
            m3 = vmlaq_f32(m3, pixels, vld1q_f32(idxCu_LUTf32 + x));
        }
        return RowMoments<float>{total(m0), total(m1), total(m2), total(m3)};
    });
}
