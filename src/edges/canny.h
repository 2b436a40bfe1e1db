// The Canny detector on Sobel derivatives, for both variants. Steps has each variant's code: the derivatives
// and the final threshold of an image, and for a row of n pixels
//
//     strengths(n, to, gx, gy, squared)                |gx| + |gy|, or the square of the gradient's length
//     mark(n, marks, strengths, gx, gy, thresholds)    marks pixels that may be edges; the others stay 0
#pragma once

#include "core/rows.h"
#include "core/scratch.h"
#include "edges/marks.h"
#include "nimbro/edges.h"

#include <algorithm>
#include <cstdlib>
#include <cstring>

namespace nmb::edges {

using SobelDerivative = __typeof__(nmbFilterSobel3x3u8s16);

// The mark of a pixel whose strength is a local maximum: above the low threshold only, or above both. All
// other pixels are 0.
enum CannyMark : uint8_t { weakEdge = 128, edge = 255 };

struct CannyThresholds {
    uint32_t low, high;
};

// The tangent of 22.5 degrees in 1/32768. That of 67.5 degrees is larger by 2.
constexpr uint32_t cannyTangent = 13573;

// The strengths in a row and in its two neighbours. Each row has one more pixel of strength 0 on both sides.
struct CannyStrengths {
    const uint32_t *above, *here, *below;

    CannyMark markOf(ptrdiff_t x, int16_t gx, int16_t gy, CannyThresholds thresholds) const
    {
        if (here[x] <= thresholds.low || !isLargest(x, gx, gy))
            return {};
        return here[x] > thresholds.high ? edge : weakEdge;
    }

private:
    // Whether the strength is a local maximum along the gradient.
    bool isLargest(ptrdiff_t x, int16_t gx, int16_t gy) const
    {
        const uint32_t strength = here[x], across = uint32_t(std::abs(gx)), down = uint32_t(std::abs(gy));
        if (down << 15 < across * cannyTangent)
            return strength > here[x - 1] && strength >= here[x + 1];
        if (down << 15 > across * (cannyTangent + 65536))
            return strength > above[x] && strength >= below[x];
        const ptrdiff_t right = (gx ^ gy) < 0 ? 1 : -1;
        return strength > above[x + right] && strength > below[x - right];
    }
};

// Turns weak edges into edges where they touch an edge, also at a corner, until nothing changes. The stack
// holds the places in the map of those edges whose neighbours haven't been checked yet; "top" is its end.
inline void growEdges(uint8_t* map, size_t pitch, const uint32_t* stack, uint32_t* top)
{
    while (top > stack) {
        const size_t at = *--top;
        for (const size_t left : {at - pitch - 1, at - 1, at + pitch - 1}) {
            uint32_t four; // the three neighbours and one pixel more
            memcpy(&four, map + left, sizeof four);
            // Edges have all bits, weak ones only the highest.
            for (uint32_t weak = four & ~(four << 7) & 0x808080; weak; weak &= weak - 1) {
                const size_t neighbour = left + size_t(__builtin_ctz(weak)) / 8;
                map[neighbour] = edge;
                *top++ = uint32_t(neighbour);
            }
        }
    }
}

template <class Steps>
nmbResult detectOnDerivatives(const uint8_t* src, uint32_t width, uint32_t height, uint32_t srcStride,
                              int32_t kernelSize, int32_t low, int32_t high, uint32_t normType, uint8_t* dst,
                              uint32_t dstStride, int16_t* gx, int16_t* gy, uint32_t gradStride)
{
    if (kernelSize != 3 && kernelSize != 5 && kernelSize != 7)
        return NIMBRO_RESULT_BAD_ARGUMENT;
    const nmbResult derived = Steps::derivatives[kernelSize / 2 - 1](src, width, height, srcStride, gx, gy,
                                                                     gradStride, NIMBRO_BORDER_CLAMP, 0);
    if (derived != NIMBRO_RESULT_OK)
        return derived;

    // The map and the rows of strengths have a margin of one pixel. growEdges() reads a byte behind the map.
    const Size around = Size(width) + 2;
    const ScratchParts<uint8_t, uint32_t, uint32_t> memory(
        {around * (Size(height) + 2) + Size(1), Size(width) * height, around * 3}, unalignedScratch);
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
    const CannyThresholds thresholds = {threshold(low), threshold(high)};
    const Plane<const int16_t> planeX(gx, gradStride), planeY(gy, gradStride);
    uint32_t *above = ring + 1, *here = above + pitch, *below = here + pitch;
    uint32_t* top = stack;
    Steps::strengths(width, here, planeX.row(0), planeY.row(0), squared);
    for (size_t y = 0; y < height; ++y) {
        if (y + 1 < height)
            Steps::strengths(width, below, planeX.row(y + 1), planeY.row(y + 1), squared);
        else
            std::fill_n(below, width, 0);
        const size_t at = (y + 1) * pitch + 1;
        Steps::mark(width, map + at, {above, here, below}, planeX.row(y), planeY.row(y), thresholds);
        eachMarked<edge & 1>(map + at, width, [&](size_t x) { *top++ = uint32_t(at + x); });
        std::swap(above, here);
        std::swap(here, below);
    }
    growEdges(map, pitch, stack, top);
    Steps::threshold(map + pitch + 1, width, height, uint32_t(pitch), dst, dstStride, weakEdge + 1);
    return NIMBRO_RESULT_OK;
}

} // namespace nmb::edges
