// The Canny detector on Sobel derivatives (nmbFilterCannyu8), for the portable and the vector variant.
#pragma once

#include "core/marks.h"
#include "core/rows.h"
#include "core/scratch.h"
#include "edges/sobel.h"

#include <algorithm>
#include <concepts>
#include <cstdlib>
#include <cstring>

namespace nmb::edges {

// What is known of a pixel whose strength is a local maximum: weakEdge if it's above the low threshold only,
// edge if it's above both. All other pixels have the mark 0.
enum CannyMark : uint8_t { weakEdge = 128, edge = 255 };

struct CannyThresholds {
    uint32_t low, high;
};

// The tangent of 22.5 degrees in units of 1/32768. The tangent of 67.5 degrees is larger by exactly 2.
constexpr uint32_t cannyTangent = 13573;

// The strengths of the gradients in a row, in the row above and in the row below. Each row has a 0 before its
// first pixel and after its last.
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

// The code of a variant. Strengths have 16 bits if they fit, else 32.
template <class Steps>
concept StepsOnDerivatives = requires(const DerivedImage& image, int32_t kernelSize, size_t n,
                                      uint32_t* strengths, const int16_t* gradients, bool squared,
                                      uint8_t* marks, CannyStrengths<uint32_t> around,
                                      CannyThresholds thresholds)
{
    // Sets the derivatives in the rows from "top" to before "bottom", the last two arguments. Calls for
    // further rows may find them set.
    requires std::same_as<decltype(Steps::derive(image, kernelSize, n, n)), nmbResult>;
    // Sets the strength of each of n gradients (gx, gy): |gx| + |gy|, or if "squared" the square of its
    // length.
    Steps::strengths(n, strengths, gradients, gradients, squared);
    // Writes the CannyMark of each pixel.
    Steps::mark(n, marks, around, gradients, gradients, thresholds);
    // The variant of nmbFilterThresholdu8_v2
    requires std::same_as<decltype(*Steps::threshold), decltype((nmbFilterThresholdu8_v2))>;
};

// Turns each weakEdge in the map of marks into an edge if it touches an edge, also at a corner, until nothing
// changes. The stack holds the places in the map of those edges whose neighbours haven't been checked yet;
// "top" points past the last one. Edges that are found from place "end" on aren't checked.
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

template <StepsOnDerivatives Steps>
nmbResult detectOnDerivatives(const uint8_t* src, uint32_t width, uint32_t height, uint32_t srcStride,
                              int32_t kernelSize, int32_t low, int32_t high, uint32_t normType, uint8_t* dst,
                              uint32_t dstStride, int16_t* gx, int16_t* gy, uint32_t gradStride)
{
    if (kernelSize != 3 && kernelSize != 5 && kernelSize != 7)
        return NIMBRO_RESULT_BAD_ARGUMENT;
    // Derivatives are calculated a few rows at a time, so that they are still in the cache for the next
    // steps.
    constexpr size_t atOnce = 16;
    const DerivedImage image = {width, height, {src, srcStride}, {gx, gradStride}, {gy, gradStride}};
    const nmbResult derived = Steps::derive(image, kernelSize, 0, std::min<size_t>(atOnce, height));
    if (derived != NIMBRO_RESULT_OK)
        return derived;

    // The map of marks and the rows of strengths have a margin of one pixel on each side. growEdges() also
    // reads a byte past the map.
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
        Steps::strengths(width, here, gx, gy, squared);
        for (size_t y = 0; y < height; ++y) {
            const size_t next = y + 1;
            if (next < height && next % atOnce == 0)
                Steps::derive(image, kernelSize, next, std::min<size_t>(next + atOnce, height));
            if (next < height)
                Steps::strengths(width, below, image.dx.row(next), image.dy.row(next), squared);
            else
                std::fill_n(below, width, 0);
            const size_t row = (y + 1) * pitch;
            map[row] = map[row + width + 1] = 0;
            Steps::mark(width, map + row + 1, CannyStrengths<Strength>{above, here, below}, image.dx.row(y),
                        image.dy.row(y), thresholds);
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
