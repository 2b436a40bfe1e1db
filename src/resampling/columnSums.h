// Sums of the pixels in each column of several rows, in vectors
#pragma once

#include "lanes/blocks.h"
#include "lanes/neon.h"

namespace nmb::resampling {

constexpr size_t mostRows = UINT16_MAX / 255; // a column's sum over more rows may not fit 16 bits

// The sums of 16 neighbouring columns over up to mostRows rows
inline uint16x8x2_t sumColumns(const uint8_t* from, size_t stride, size_t rows)
{
    uint16x8x2_t sums = {{vdupq_n_u16(0), vdupq_n_u16(0)}};
    for (size_t i = 0; i < rows; ++i, from += stride) {
        prefetchAhead<16>(from);
        const uint8x16_t bytes = vld1q_u8(from);
        sums.val[0] = vaddw_u8(sums.val[0], vget_low_u8(bytes));
        sums.val[1] = vaddw_u8(sums.val[1], vget_high_u8(bytes));
    }
    return sums;
}

// Stores the sums of n columns, at least 16, over up to mostRows rows.
inline void storeColumnSums(const uint8_t* from, size_t stride, size_t rows, uint16_t* to, size_t n)
{
    coverBlocks<16>(0, n, [=](size_t x) {
        const uint16x8x2_t sums = sumColumns(from + x, stride, rows);
        vst1q_u16(to + x, sums.val[0]);
        vst1q_u16(to + x + 8, sums.val[1]);
    });
}

} // namespace nmb::resampling
