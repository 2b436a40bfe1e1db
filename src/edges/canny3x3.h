// The Canny detector on the smoothed image (nmbFilterCanny3x3u8), for the portable and the vector variant.
// Steps is a class with the variant's code for n pixels of a row; the rows of the maps are "width" pixels
// apart:
//
//     gradients(n, row, width)              writes strengths and gradients to "row", and returns the largest
//                                           strength
//     suppress(n, row, width, low, high)    writes the code of each pixel
//
// threshold() is its nmbFilterThresholdu8_v2.
#pragma once

#include "core/assertion.h"
#include "core/marks.h"
#include "core/rows.h"
#include "core/scratch.h"
#include "filters/offers.h"
#include "lanes/blocks.h"

#include <algorithm>
#include <array>

namespace nmb::edges {

// The code of a pixel, 0 unless its strength is a local maximum that reaches the low threshold. Then "weak"
// is set, and "strong" too if the strength reaches the high threshold. The gradient's direction is along the
// row if "across" is set, along the column if "down" is, else along the diagonal that rises to the right, or
// with "rising" unset along the one that falls. "onEdge" is set when an edge has been followed to the pixel.
enum CannyCode : uint8_t {
    across = 1,
    down = 2,
    rising = 4,
    direction = 7,
    strong = 8,
    weak = 16,
    onEdge = 128
};

// For each direction of a gradient, the distance in a map from a pixel to one of its neighbours. The index is
// code & direction.
using CannySteps = std::array<ptrdiff_t, direction + 1>;

constexpr CannySteps stepsAlongGradient(ptrdiff_t width)
{
    return {width + 1, 1, width, 0, width - 1, 1, width, 0};
}

constexpr CannySteps stepsAlongEdge(ptrdiff_t width)
{
    return {width - 1, width, 1, 0, width + 1, width, 1, 0};
}

// Pointers to one pixel in the smoothed image and in the maps of codes, strengths and gradients. A gradient
// is the difference from the left and from the upper neighbour, a strength its squared length. Strengths fit
// 16 bits: after smoothing with the weights 1 2 1, neighbours differ by 128 at most.
struct CannyRow {
    const uint8_t* smoothed;
    uint8_t* codes;
    uint16_t* strengths;
    int16_t *gx, *gy; // null unless the caller wants them
};

struct CannyCall {
    uint32_t width, height;
    Plane<const uint8_t> src;
    Plane<uint8_t> dst;
    Plane<int16_t> gx, gy; // optional, and used only when both are given
    uint32_t low, high;

    bool withGradients() const { return gx.data && gy.data; }
};

// The code of each pixel and the strength of its gradient, in packed rows. Both are 0 in the image's two
// outermost rows and columns on each side. Until findMaxima() writes the codes, "codes" holds the smoothed
// image. With a map for each, large images would take longer, because of cache misses and new pages.
struct CannyMaps {
    uint8_t* codes;
    uint16_t* strengths;

    // Returns pointers to column 2 of row y: columns 0 and 1 have no gradients. "smoothed" is row y of the
    // smoothed image.
    CannyRow row(const CannyCall& call, size_t y, const uint8_t* smoothed) const
    {
        const size_t at = y * call.width + 2;
        CannyRow row = {smoothed + 2, codes + at, strengths + at, nullptr, nullptr};
        if (call.withGradients()) {
            row.gx = call.gx.row(y) + 2;
            row.gy = call.gy.row(y) + 2;
        }
        return row;
    }
};

// Clears the edges, and the gradients as far as findGradients() doesn't write them.
inline void clearResults(const CannyCall& call)
{
    for (size_t y = 0; y < call.height; ++y) {
        std::fill_n(call.dst.row(y), call.width, 0);
        if (call.withGradients()) {
            // Clears the gaps between the rows too, but nothing behind the last row.
            const size_t n = y + 1 < call.height ? call.gx.stride / sizeof(int16_t) : call.width;
            const bool hasGradients = call.width >= 5 && y >= 2 && y + 2 < call.height;
            const size_t right = hasGradients ? call.width - 2 : 0;
            for (int16_t* const row : {call.gx.row(y), call.gy.row(y)}) {
                if (hasGradients)
                    row[0] = row[1] = 0;
                std::fill_n(row + right, n - right, 0);
            }
        }
    }
}

// Clears the two outermost rows and columns of a map.
template <class T>
void clearFrame(const CannyCall& call, T* map)
{
    const size_t width = call.width;
    std::fill_n(map, 2 * width + 2, 0);
    for (size_t y = 3; y < call.height - 2; ++y)
        std::fill_n(map + y * width - 2, 4, 0);
    std::fill_n(map + (call.height - 2) * width - 2, 2 * width + 2, 0);
}

// Smooths the image and fills the map of strengths, but for its two outermost rows and columns. Returns the
// largest strength.
template <class Steps>
uint32_t findGradients(const CannyCall& call, const CannyMaps& maps)
{
    const size_t width = call.width, end = call.height - 2;
    // Smooths a few rows at once, so that they are still in the cache when their gradients are calculated.
    const size_t atOnce = filters::isSmooth3x3Observed() ? 1 : 16;
    uint32_t strongest = 0;
    size_t y = 1;
    do { // row 1 is smoothed even if no row has gradients, because traces show the call
        const size_t rows = std::min(atOnce, std::max(end, y + 1) - y);
        filters::smooth3x3(call.src.row(y - 1), call.width, uint32_t(rows + 2), call.src.stride,
                           maps.codes + (y - 1) * width, call.width, 0);
        for (const size_t next = y + rows; y < next; ++y)
            if (y > 1)
                strongest = std::max(
                    strongest, Steps::gradients(width - 4, maps.row(call, y, maps.codes + y * width), width));
    } while (y < end);
    return strongest;
}

// The number of rows of the smoothed image that are copied at once, before codes overwrite them.
constexpr size_t cannyBand = 8;

// Writes the codes. "band" has room for cannyBand rows and for the smoothed row above them.
template <class Steps>
void findMaxima(const CannyCall& call, const CannyMaps& maps, uint8_t* band, uint32_t low, uint32_t high)
{
    const size_t width = call.width, end = call.height - 2;
    copyRow(band, maps.codes + width, width);
    for (size_t top = 2, rows; top < end; top += rows) {
        rows = std::min(cannyBand, end - top);
        copyRow(band + width, maps.codes + top * width, rows * width);
        for (size_t i = 0; i < rows; ++i)
            Steps::suppress(width - 4, maps.row(call, top + i, band + (i + 1) * width), width, low, high);
        copyRow(band, band + rows * width, width);
    }
    clearFrame(call, maps.codes);
}

// Marks a strong pixel as edge, and the straight line through it along the edge: in both directions up to the
// first pixel that isn't "weak" or that is marked already.
inline void traceEdge(uint8_t* code, ptrdiff_t step)
{
    *code |= onEdge;
    for (const ptrdiff_t side : {step, -step})
        for (uint8_t* at = code + side; (*at & (weak | onEdge)) == weak; at += side)
            *at |= onEdge;
}

// Writes the edges in call.src to call.dst, and the gradients where the caller wants them. If the buffer
// "band", "codes" or "strengths" can't be allocated, logs an error with the line number lines[0], [1] or
// [2], unless "lines" is null. thresholdOf(strongest, fraction) returns the strength of a gradient that is
// fraction / 256 as long as the longest one.
template <class Steps, class Threshold>
void detectOnSmoothed(const CannyCall& call, const int* lines, Threshold thresholdOf)
{
    const Size pixels = Size(call.width) * call.height;
    const Scratch<uint8_t> band(Size(call.width) * (cannyBand + 1));
    const Scratch<uint8_t> codes(pixels, unalignedScratch);
    const Scratch<uint16_t> strengths(pixels, unalignedScratch);
    const bool has[] = {bool(band), bool(codes), bool(strengths)};
    constexpr const char* names[] = {"smooth", "dir", "mag"};
    for (int i = 0; i < 3; ++i)
        if (!has[i]) {
            if (lines)
                logAssertion("src/cpu/nimbroEdgeC", lines[i], names[i]);
            return;
        }

    clearResults(call);
    if (call.width < 5)
        return;
    const CannyMaps maps{codes, strengths};
    clearFrame(call, maps.strengths);
    const uint32_t strongest = findGradients<Steps>(call, maps);
    if (call.height < 5)
        return;
    findMaxima<Steps>(call, maps, band, thresholdOf(strongest, call.low), thresholdOf(strongest, call.high));
    const CannySteps alongEdge = stepsAlongEdge(call.width);
    for (size_t y = 2; y < call.height - 2; ++y) {
        uint8_t* const row = codes + y * call.width + 2;
        eachMarked<strong>(row, call.width - 4, [&](size_t x) {
            traceEdge(row + x, alongEdge[row[x] & direction]);
            return true;
        });
    }
    Steps::threshold(codes + 2 * size_t(call.width) + 2, call.width - 4, call.height - 4, call.width,
                     call.dst.row(2) + 2, call.dst.stride, onEdge - 1);
}

} // namespace nmb::edges
