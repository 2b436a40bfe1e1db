// The Canny detector on Sobel derivatives, for both variants. Lines has what they do with a row of pixels:
//
//     strengths(n, to, gx, gy, squared)      |gx| + |gy|, or the square of their length
//     eachAbove(n, strengths, low, mark)     calls mark(x) for the pixels beyond the threshold
#pragma once

#include "core/neighbours.h"
#include "core/rows.h"
#include "core/scratch.h"

#include <algorithm>
#include <cstdlib>
#include <cstring>

namespace nmb {

using SobelDerivative = __typeof__(nmbFilterSobel3x3u8s16);

template <class Lines>
nmbResult detectOnDerivatives(const uint8_t* src, uint32_t width, uint32_t height, uint32_t srcStride,
                              int32_t kernelSize, int32_t low, int32_t high, uint32_t normType, uint8_t* dst,
                              uint32_t dstStride, int16_t* gx, int16_t* gy, uint32_t gradStride)
{
    if (kernelSize != 3 && kernelSize != 5 && kernelSize != 7)
        return NIMBRO_RESULT_BAD_ARGUMENT;
    const nmbResult derived = Lines::derivatives[kernelSize / 2 - 1](src, width, height, srcStride, gx, gy,
                                                                     gradStride, NIMBRO_BORDER_CLAMP, 0);
    if (derived != NIMBRO_RESULT_OK)
        return derived;

    // The maps have a pixel more on each side.
    const Size around = Size(width) + 2;
    const Scratch<uint8_t> map(around * (Size(height) + 2));
    const Scratch<uint32_t> stack(Size(width) * height);
    const Scratch<uint32_t> ring(around * 3);
    if (!map || !stack || !ring)
        return NIMBRO_RESULT_NO_MEMORY;
    constexpr uint8_t weak = 128, strong = 255;
    const size_t pitch = around.value();
    memset(map, 0, pitch * (size_t(height) + 2));
    memset(ring, 0, 3 * pitch * sizeof(uint32_t));

    const bool squared = normType == 1;
    const auto threshold = [=](int32_t value) {
        const uint32_t most = uint32_t(std::min<int64_t>(std::abs(int64_t(value)), INT16_MAX));
        return squared ? most * most : most;
    };
    const uint32_t least = threshold(low), enough = threshold(high);
    const Plane<const int16_t> planeX(gx, gradStride), planeY(gy, gradStride);
    uint32_t *above = ring + 1, *here = above + pitch, *below = here + pitch;
    uint32_t* top = stack;
    Lines::strengths(width, here, planeX.row(0), planeY.row(0), squared);
    for (size_t y = 0; y < height; ++y) {
        if (y + 1 < height)
            Lines::strengths(width, below, planeX.row(y + 1), planeY.row(y + 1), squared);
        else
            std::fill_n(below, width, 0);
        const int16_t *const rowX = planeX.row(y), *const rowY = planeY.row(y);
        const size_t at = (y + 1) * pitch + 1;
        Lines::eachAbove(width, here, least, [&](ptrdiff_t x) {
            // The tangents of 22.5 and 67.5 degrees, in 1/32768.
            constexpr uint32_t flat = 13573, steep = 79109;
            const uint32_t m = here[x], acrossLength = uint32_t(std::abs(rowX[x])),
                           downLength = uint32_t(std::abs(rowY[x]));
            bool isLargest;
            if (downLength << 15 < acrossLength * flat)
                isLargest = m > here[x - 1] && m >= here[x + 1];
            else if (downLength << 15 > acrossLength * steep)
                isLargest = m > above[x] && m >= below[x];
            else if ((rowX[x] ^ rowY[x]) < 0 && rowX[x] && rowY[x])
                isLargest = m > above[x + 1] && m > below[x - 1];
            else
                isLargest = m > above[x - 1] && m > below[x + 1];
            if (!isLargest)
                return;
            map[at + size_t(x)] = m > enough ? strong : weak;
            if (m > enough)
                *top++ = uint32_t(at + size_t(x));
        });
        std::swap(above, here);
        std::swap(here, below);
    }

    // Edges grow through all neighbours that are weak.
    while (top > stack) {
        const size_t at = *--top;
        for (const size_t row : {at - pitch, at, at + pitch})
            for (size_t i = row - 1; i <= row + 1; ++i)
                if (map[i] == weak) {
                    map[i] = strong;
                    *top++ = uint32_t(i);
                }
    }
    Lines::threshold(map + pitch + 1, width, height, uint32_t(pitch), dst, dstStride, weak + 1);
    return NIMBRO_RESULT_OK;
}

} // namespace nmb
