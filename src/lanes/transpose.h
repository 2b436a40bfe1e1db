// Squares of 8 x 8 elements, a vector for each row.
#pragma once

#include "lanes/neon.h"

#include <utility>

namespace nmb {

inline void transpose(int16x8_t (&rows)[8])
{
    for (int i = 0; i < 8; i += 2) {
        const int16x8x2_t pair = vtrnq_s16(rows[i], rows[i + 1]);
        rows[i] = pair.val[0];
        rows[i + 1] = pair.val[1];
    }
    for (const int i : {0, 1, 4, 5}) {
        const int32x4x2_t pair =
            vtrnq_s32(vreinterpretq_s32_s16(rows[i]), vreinterpretq_s32_s16(rows[i + 2]));
        rows[i] = vreinterpretq_s16_s32(pair.val[0]);
        rows[i + 2] = vreinterpretq_s16_s32(pair.val[1]);
    }
    for (int i = 0; i < 4; ++i) {
        const int16x8_t upper = rows[i], lower = rows[i + 4];
        rows[i] = vcombine_s16(vget_low_s16(upper), vget_low_s16(lower));
        rows[i + 4] = vcombine_s16(vget_high_s16(upper), vget_high_s16(lower));
    }
}

inline void transpose(uint8x8_t (&rows)[8])
{
    for (int i = 0; i < 8; i += 2) {
        const uint8x8x2_t pair = vtrn_u8(rows[i], rows[i + 1]);
        rows[i] = pair.val[0];
        rows[i + 1] = pair.val[1];
    }
    for (const int i : {0, 1, 4, 5}) {
        const uint16x4x2_t pair = vtrn_u16(vreinterpret_u16_u8(rows[i]), vreinterpret_u16_u8(rows[i + 2]));
        rows[i] = vreinterpret_u8_u16(pair.val[0]);
        rows[i + 2] = vreinterpret_u8_u16(pair.val[1]);
    }
    for (int i = 0; i < 4; ++i) {
        const uint32x2x2_t pair = vtrn_u32(vreinterpret_u32_u8(rows[i]), vreinterpret_u32_u8(rows[i + 4]));
        rows[i] = vreinterpret_u8_u32(pair.val[0]);
        rows[i + 4] = vreinterpret_u8_u32(pair.val[1]);
    }
}

} // namespace nmb
