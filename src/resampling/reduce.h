// What both variants share of the reductions by fixed and whole ratios.
#pragma once

#include "core/rows.h"

#include <algorithm>

namespace nmb::resampling {

// The mean of a block, rounded down.
template <size_t Side>
inline uint8_t blockMean(Plane<const uint8_t> src, size_t x, size_t y)
{
    uint32_t sum = 0;
    for (size_t i = 0; i < Side; ++i)
        for (size_t j = 0; j < Side; ++j)
            sum += src.row(y * Side + i)[x * Side + j];
    return static_cast<uint8_t>(sum / (Side * Side));
}

// Three pixels of three rows give two of two: each a corner's, weighted 9, with its neighbours at the block's
// edges, 3 each, and the middle, 1.
struct ThreeToTwo {
    const uint8_t* from[3];
    uint8_t* to[2];

    // Blocks of three columns
    void single(size_t block) const
    {
        for (size_t down = 0; down < 2; ++down)
            for (size_t across = 0; across < 2; ++across) {
                const uint8_t *corner = from[2 * down] + 3 * block, *middle = from[1] + 3 * block;
                to[down][2 * block + across] = static_cast<uint8_t>(
                    (9 * corner[2 * across] + 3 * corner[1] + 3 * middle[2 * across] + middle[1]) >> 4);
            }
    }
};

// Calls rows(three rows with their destinations) from top to bottom. 1 when there is no block.
template <class Rows>
int32_t eachThreeRows(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                      uint8_t* dst, uint32_t dstStride, Rows&& rows)
{
    if (srcWidth < 3 || srcHeight < 3)
        return 1;
    const Plane from{src, srcStride ? srcStride : srcWidth};
    const Plane to{dst, dstStride ? dstStride : srcWidth / 3 * 2};
    for (size_t y = 0; y < srcHeight / 3; ++y)
        rows(ThreeToTwo{{from.row(3 * y), from.row(3 * y + 1), from.row(3 * y + 2)},
                        {to.row(2 * y), to.row(2 * y + 1)}});
    return 0;
}

} // namespace nmb::resampling
