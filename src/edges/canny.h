// The Canny detector on Sobel derivatives (nmbFilterCannyu8), for the portable and the vector variant. Steps
// is a class with the variant's code. "derivatives" are its Sobel filters for windows of 3, 5 and 7 pixels,
// threshold() is its nmbFilterThresholdu8_v2. For a row of n pixels it has
//
//     strengths(n, to, gx, gy, squared)                sets the strength of each gradient (gx, gy): |gx| +
//                                                      |gy|, or if "squared" the square of its length
//     mark(n, marks, strengths, gx, gy, thresholds)    writes the CannyMark of each pixel
//
// Strengths have 16 bits if they fit, else 32.
#pragma once

#include "core/marks.h"
#include "core/rows.h"
#include "core/scratch.h"
#include "nimbro/edges.h"

#include <algorithm>
#include <cstdlib>
#include <cstring>

namespace nmb::edges {

using SobelDerivative = __typeof__(nmbFilterSobel3x3u8s16);

// What is known of a pixel whose strength is a local maximum: weakEdge if it's above the low threshold only,
// edge if it's above both. All other pixels have the mark 0.
enum CannyMark : uint8_t { weakEdge = 128, edge = 255 };

struct CannyThresholds {
    uint32_t low, high;
};

// The tangent of 22.5 degrees in units of 1/32768. The tangent of 67.5 degrees is larger by exactly 2.
constexpr uint32_t cannyTangent = 13573;

// The strengths of the gradients in a row, in the row above and in the row below. Each row has a 0 before its
// first pixel and behind its last.
template <class Strength>
struct CannyStrengths {
    const Strength *above, *here, *below;

    CannyStrengths operator+(size_t columns) const
    {
        return {above + columns, here + columns, below + columns};
    }

    CannyMark markOf(ptrdiff_t x, int16_t gx, int16_t gy, CannyThresholds thresholds) const
    {
        if (here[x] <= thresholds.low || !isLargest(x, gx, gy))
            return {};
        return here[x] > thresholds.high ? edge : weakEdge;
    }

private:
    // Whether the strength of pixel x is a local maximum in the direction of its gradient (gx, gy).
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

// Turns each weakEdge in the map of marks into an edge if it touches an edge, also at a corner, until nothing
// changes. The stack holds the places in the map of those edges whose neighbours haven't been checked yet;
// "top" points behind the last one. Edges that are found from place "end" on aren't checked.
inline void growEdges(uint8_t* map, size_t pitch, const uint32_t* stack, uint32_t* top, size_t end)
{
    while (top > stack) {
        const size_t at = *--top;
        for (const size_t left : {at - pitch - 1, at - 1, at + pitch - 1}) {
            uint32_t four; // the three marks in this row of the 3 x 3 window, and one that is ignored
            memcpy(&four, map + left, sizeof four);
            // Finds the marks that are weakEdge (128, only the highest bit) and not edge (255, all bits): the
            // shift moves each mark's lowest bit to its highest.
            for (uint32_t weak = four & ~(four << 7) & 0x808080; weak; weak &= weak - 1) {
                const size_t neighbour = left + size_t(__builtin_ctz(weak)) / 8;
                map[neighbour] = edge;
                *top = uint32_t(neighbour);
                top += neighbour < end;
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

    // The map of marks and the rows of strengths have a margin of one pixel on each side. growEdges() also
    // reads a byte behind the map.
    const Size around = Size(width) + 2;
    const ScratchParts<uint8_t, uint32_t, uint32_t> memory(
        {around * (Size(height) + 2) + Size(1), Size(width) * height, around * 3}, unalignedScratch);
    if (!memory)
        return NIMBRO_RESULT_NO_MEMORY;
    const auto [map, stack, ring] = memory.parts();
    const size_t pitch = around.value();
    memset(map, 0, pitch);
    memset(ring, 0, 3 * pitch * sizeof(uint32_t));

    const bool squared = normType == 1;
    const auto threshold = [=](int32_t value) {
        const uint32_t most = uint32_t(std::min<int64_t>(std::abs(int64_t(value)), INT16_MAX));
        return squared ? most * most : most;
    };
    const CannyThresholds thresholds = {threshold(low), threshold(high)};
    const Plane<const int16_t> planeX(gx, gradStride), planeY(gy, gradStride);
    // Checks the neighbours of the edges in a row of the map. The row below it has the last marks so far: its
    // edges come next.
    const auto growRow = [=, map = map, stack = stack](size_t row) {
        uint32_t* top = stack;
        eachMarked<edge & 1>(map + row, pitch, [&](size_t x) {
            *top++ = uint32_t(row + x);
            return true;
        });
        growEdges(map, pitch, stack, top, row + pitch);
    };
    const auto markRows = [&, map = map]<class Strength>(Strength* rows) {
        Strength *above = rows + 1, *here = above + pitch, *below = here + pitch;
        Steps::strengths(width, here, planeX.row(0), planeY.row(0), squared);
        for (size_t y = 0; y < height; ++y) {
            if (y + 1 < height)
                Steps::strengths(width, below, planeX.row(y + 1), planeY.row(y + 1), squared);
            else
                std::fill_n(below, width, 0);
            const size_t row = (y + 1) * pitch;
            map[row] = map[row + width + 1] = 0;
            Steps::mark(width, map + row + 1, CannyStrengths<Strength>{above, here, below}, planeX.row(y),
                        planeY.row(y), thresholds);
            growRow(row - pitch);
            std::swap(above, here);
            std::swap(here, below);
        }
    };
    // |gx| + |gy| fits 16 bits for windows of 3 and 5 pixels, whose derivatives are at most 48 * 255.
    if (squared || kernelSize == 7)
        markRows(static_cast<uint32_t*>(ring));
    else
        markRows(reinterpret_cast<uint16_t*>(static_cast<uint32_t*>(ring)));
    memset(map + (size_t(height) + 1) * pitch, 0, pitch + 1);
    growRow(height * pitch);
    Steps::threshold(map + pitch + 1, width, height, uint32_t(pitch), dst, dstStride, weakEdge + 1);
    return NIMBRO_RESULT_OK;
}

} // namespace nmb::edges
