// The Canny detector on Sobel derivatives, for both variants. Lines has what they do with a row of pixels:
//
//     strengths(n, to, gx, gy, squared)      |gx| + |gy|, or the square of their length
//     eachAbove(n, strengths, low, mark)     calls mark(x) for the pixels beyond the threshold
#pragma once

#include "core/rows.h"
#include "core/scratch.h"
#include "nimbro/edges.h"

#include <algorithm>
#include <cstdlib>
#include <cstring>

namespace nmb::edges {

using SobelDerivative = __typeof__(nmbFilterSobel3x3u8s16);

// The strengths in three rows, each at the column that is worked on.
struct CannyStrengths {
    const uint32_t *above, *here, *below;

    // Whether the strength is a local maximum along the gradient.
    bool isLargest(int16_t gx, int16_t gy) const
    {
        // The tangents of 22.5 and 67.5 degrees, in 1/32768.
        constexpr uint32_t flat = 13573, steep = 79109;
        const uint32_t strength = *here, across = uint32_t(std::abs(gx)), down = uint32_t(std::abs(gy));
        if (down << 15 < across * flat)
            return strength > here[-1] && strength >= here[1];
        if (down << 15 > across * steep)
            return strength > *above && strength >= *below;
        if ((gx ^ gy) < 0 && gx && gy)
            return strength > above[1] && strength > below[-1];
        return strength > above[-1] && strength > below[1];
    }
};

// What is known of a pixel: nothing, or that it is a local maximum beyond a threshold.
enum CannyMark : uint8_t { weakEdge = 128, edge = 255 };

// Edges grow through all neighbours that are weak. The stack holds where they may still grow, up to its top.
inline void growEdges(uint8_t* map, size_t pitch, const uint32_t* stack, uint32_t* top)
{
    while (top > stack) {
        const size_t at = *--top;
        for (const size_t row : {at - pitch, at, at + pitch})
            for (size_t i = row - 1; i <= row + 1; ++i)
                if (map[i] == weakEdge) {
                    map[i] = edge;
                    *top++ = uint32_t(i);
                }
    }
}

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

    // The map and the rows of strengths have a pixel more on each side.
    const Size around = Size(width) + 2;
    const ScratchParts<uint8_t, uint32_t, uint32_t> memory(
        {around * (Size(height) + 2), Size(width) * height, around * 3}, unalignedScratch);
    if (!memory)
        return NIMBRO_RESULT_NO_MEMORY;
    const auto [map, stack, ring] = memory.parts();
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
        Lines::eachAbove(width, here, least, [&, map = map](ptrdiff_t x) {
            if (!CannyStrengths{above + x, here + x, below + x}.isLargest(rowX[x], rowY[x]))
                return;
            const bool isEdge = here[x] > enough;
            map[at + size_t(x)] = isEdge ? edge : weakEdge;
            if (isEdge)
                *top++ = uint32_t(at + size_t(x));
        });
        std::swap(above, here);
        std::swap(here, below);
    }
    growEdges(map, pitch, stack, top);
    Lines::threshold(map + pitch + 1, width, height, uint32_t(pitch), dst, dstStride, weakEdge + 1);
    return NIMBRO_RESULT_OK;
}

} // namespace nmb::edges
