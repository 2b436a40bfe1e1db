// Reductions by whole ratios, in vectors.
#pragma once

#include "core/rows.h"
#include "lanes/blocks.h"
#include "lanes/neon.h"

#include <type_traits>

namespace nmb::resampling {

// The sums of eight neighbouring groups of Across columns, added to others.
template <size_t Across>
uint16x8_t addGroups(uint16x8_t sums, const uint8_t* from)
{
    if constexpr (Across == 1) {
        return vaddw_u8(sums, vld1_u8(from));
    } else if constexpr (Across == 2) {
        return vpadalq_u8(sums, vld1q_u8(from));
    } else if constexpr (Across == 3) {
        const uint8x8x3_t columns = vld3_u8(from);
        return vaddw_u8(vaddq_u16(sums, vaddl_u8(columns.val[0], columns.val[1])), columns.val[2]);
    } else {
        const auto four = [](const uint8_t* part) {
            const uint16x8_t a = vpaddlq_u8(vld1q_u8(part));
            const uint16x4_t pairs = vpadd_u16(vget_low_u16(a), vget_high_u16(a));
            if constexpr (Across == 4) {
                return pairs;
            } else {
                const uint16x8_t b = vpaddlq_u8(vld1q_u8(part + 16));
                return vpadd_u16(pairs, vpadd_u16(vget_low_u16(b), vget_high_u16(b)));
            }
        };
        return vaddq_u16(sums, vcombine_u16(four(from), four(from + 4 * Across)));
    }
}

template <size_t Across, class Means, class Rows>
bool reduceWhole(Plane<const uint8_t> src, Rows down, Plane<uint8_t> dst, uint32_t width, uint32_t height)
{
    const Means means(static_cast<uint32_t>(Across * down));
    for (size_t y = 0; y < height; ++y) {
        uint8_t* to = dst.row(y);
        const auto eight = [&](size_t x) {
            uint16x8_t sums = vdupq_n_u16(0);
            for (size_t i = 0; i < down; ++i)
                sums = addGroups<Across>(sums, src.row(y * down + i) + Across * x);
            vst1_u8(to + x, means(sums));
        };
        if (!coverBlocks<8>(0, width, eight))
            return false;
    }
    return true;
}

// Blocks of across x down pixels. Means(pixels of a block)(eight sums) divides. False, with nothing done, for
// fewer than eight columns, blocks of more than 255 pixels, and some widths of them.
template <class Means>
bool reduceWhole(Plane<const uint8_t> src, uint32_t across, uint32_t down, Plane<uint8_t> dst, uint32_t width,
                 uint32_t height)
{
    if (uint64_t(across) * down > 255)
        return false;
    switch (across) {
    case 1:
        return reduceWhole<1, Means>(src, down, dst, width, height);
    case 2:
        if (down == 2)
            return reduceWhole<2, Means>(src, std::integral_constant<uint32_t, 2>(), dst, width, height);
        return reduceWhole<2, Means>(src, down, dst, width, height);
    case 3:
        return reduceWhole<3, Means>(src, down, dst, width, height);
    case 4:
        return reduceWhole<4, Means>(src, down, dst, width, height);
    case 8:
        return reduceWhole<8, Means>(src, down, dst, width, height);
    default:
        return false;
    }
}

} // namespace nmb::resampling
