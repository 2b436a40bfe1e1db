// Reductions by 2, 4 and 3:2: what the portable and the vector variant share
#pragma once

#include "core/rows.h"

namespace nmb::resampling {

// Averages blocks of Side x Side pixels and rounds down. Width and height are those of the source.
template <size_t Side>
void reduceSquares(Plane<const uint8_t> src, uint32_t width, uint32_t height, Plane<uint8_t> dst)
{
    for (size_t y = 0; y < height / Side; ++y) {
        uint8_t* to = dst.row(y);
        for (size_t x = 0; x < width / Side; ++x) {
            uint32_t sum = 0;
            for (size_t i = 0; i < Side; ++i)
                for (size_t j = 0; j < Side; ++j)
                    sum += src.row(y * Side + i)[x * Side + j];
            to[x] = static_cast<uint8_t>(sum / (Side * Side));
        }
    }
}

// Three source rows and the two rows of the result that are made of them: blocks of 3 x 3 pixels become 2 x
// 2. Each pixel of the result is (9 * corner + 3 * both neighbours of the corner + middle) / 16.
struct ThreeToTwo {
    const uint8_t* from[3];
    uint8_t* to[2];

    // Reduces the block that begins at source column 3 * block.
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

// Calls rows(ThreeToTwo) for every three source rows, from top to bottom. Returns 1 if the image is too small
// for a block of 3 x 3 pixels, else 0.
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
