// Transposes elements of eight rows, a vector for each row. No loops: compilers keep an array in registers
// only if every index is a constant.
#pragma once

#include "lanes/neon.h"

#include <array>

namespace nmb {

inline std::array<int16x8_t, 8> transposed(std::array<int16x8_t, 8> rows)
{
    const auto singles = [&](int a, int b) {
        const int16x8x2_t pair = vtrnq_s16(rows[a], rows[b]);
        rows[a] = pair.val[0];
        rows[b] = pair.val[1];
    };
    const auto pairs = [&](int a, int b) {
        const int32x4x2_t pair = vtrnq_s32(vreinterpretq_s32_s16(rows[a]), vreinterpretq_s32_s16(rows[b]));
        rows[a] = vreinterpretq_s16_s32(pair.val[0]);
        rows[b] = vreinterpretq_s16_s32(pair.val[1]);
    };
    const auto halves = [&](int a, int b) {
        const int16x8_t upper = rows[a], lower = rows[b];
        rows[a] = vcombine_s16(vget_low_s16(upper), vget_low_s16(lower));
        rows[b] = vcombine_s16(vget_high_s16(upper), vget_high_s16(lower));
    };
    singles(0, 1), singles(2, 3), singles(4, 5), singles(6, 7);
    pairs(0, 2), pairs(1, 3), pairs(4, 6), pairs(5, 7);
    halves(0, 4), halves(1, 5), halves(2, 6), halves(3, 7);
    return rows;
}

inline std::array<uint8x8_t, 8> transposed(std::array<uint8x8_t, 8> rows)
{
    const auto singles = [&](int a, int b) {
        const uint8x8x2_t pair = vtrn_u8(rows[a], rows[b]);
        rows[a] = pair.val[0];
        rows[b] = pair.val[1];
    };
    const auto pairs = [&](int a, int b) {
        const uint16x4x2_t pair = vtrn_u16(vreinterpret_u16_u8(rows[a]), vreinterpret_u16_u8(rows[b]));
        rows[a] = vreinterpret_u8_u16(pair.val[0]);
        rows[b] = vreinterpret_u8_u16(pair.val[1]);
    };
    const auto halves = [&](int a, int b) {
        const uint32x2x2_t pair = vtrn_u32(vreinterpret_u32_u8(rows[a]), vreinterpret_u32_u8(rows[b]));
        rows[a] = vreinterpret_u8_u32(pair.val[0]);
        rows[b] = vreinterpret_u8_u32(pair.val[1]);
    };
    singles(0, 1), singles(2, 3), singles(4, 5), singles(6, 7);
    pairs(0, 2), pairs(1, 3), pairs(4, 6), pairs(5, 7);
    halves(0, 4), halves(1, 5), halves(2, 6), halves(3, 7);
    return rows;
}

inline std::array<int16x8_t, 4> transposed(const std::array<int16x4_t, 8>& rows)
{
    const int16x8x2_t upper = vtrnq_s16(vcombine_s16(rows[0], rows[4]), vcombine_s16(rows[1], rows[5])),
                      lower = vtrnq_s16(vcombine_s16(rows[2], rows[6]), vcombine_s16(rows[3], rows[7]));
    const auto pairs = [](int16x8_t a, int16x8_t b) {
        return vtrnq_s32(vreinterpretq_s32_s16(a), vreinterpretq_s32_s16(b));
    };
    const int32x4x2_t even = pairs(upper.val[0], lower.val[0]), odd = pairs(upper.val[1], lower.val[1]);
    return {vreinterpretq_s16_s32(even.val[0]), vreinterpretq_s16_s32(odd.val[0]),
            vreinterpretq_s16_s32(even.val[1]), vreinterpretq_s16_s32(odd.val[1])};
}

} // namespace nmb
