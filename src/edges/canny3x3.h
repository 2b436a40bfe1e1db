// The Canny detector on the smoothed image (nmbFilterCanny3x3u8), for the portable and the vector variant.
// Steps is a class with the variant's code for n pixels of a row:
//
//     gradients(n, smoothed, above, row)      writes codes, strengths and gradients to "row", from a row of
//                                             the smoothed image and the one above it; returns the largest
//                                             strength
//     suppress(n, row, width, low, high)      adds "weak", or "weak" and "strong", to the codes of local
//                                             maxima; the rows of the maps are "width" pixels apart
#pragma once

#include "core/assertion.h"
#include "core/rows.h"
#include "core/scratch.h"
#include "edges/marks.h"
#include "filters/offers.h"

#include <algorithm>
#include <cstring>

namespace nmb::edges {

// The code of a pixel. Its lower bits ("direction") are the direction of the gradient, 0 if there is none:
// along the row, along the column, or along one of the diagonals, which fall or rise to the right. "weak" is
// added if the strength is a local maximum that reaches the low threshold, "strong" too if it reaches the
// high one.
enum CannyCode : uint8_t { across = 1, down, falling, rising, direction = 7, weak = 0x20, strong = 0x40 };

// Pointers to one pixel in the maps of codes, strengths and gradients. A gradient is the difference from the
// left and from the upper neighbour, a strength its squared length. It fits 16 bits: after smoothing with the
// weights 1 2 1, neighbours differ by 128 at most.
struct CannyRow {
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
// outermost rows and columns on each side.
struct CannyMaps {
    uint8_t* codes;
    uint16_t* strengths;

    // Returns pointers to column 2 of row y: columns 0 and 1 have no gradients.
    CannyRow row(const CannyCall& call, size_t y) const
    {
        const size_t at = y * call.width + 2;
        if (!call.withGradients())
            return {codes + at, strengths + at, nullptr, nullptr};
        return {codes + at, strengths + at, call.gx.row(y) + 2, call.gy.row(y) + 2};
    }
};

// The offset from a pixel to one of its two neighbours along the gradient; the other one lies at -offset.
inline ptrdiff_t alongGradient(uint8_t code, ptrdiff_t width)
{
    const ptrdiff_t steps[] = {0, 1, width, width + 1, width - 1};
    return steps[code & direction];
}

inline void clearResults(const CannyCall& call)
{
    for (size_t y = 0; y < call.height; ++y) {
        std::fill_n(call.dst.row(y), call.width, 0);
        if (call.withGradients()) {
            // Clears the gaps between the rows too, but nothing behind the last row.
            const size_t n = y + 1 < call.height ? call.gx.stride / sizeof(int16_t) : call.width;
            std::fill_n(call.gx.row(y), n, 0);
            std::fill_n(call.gy.row(y), n, 0);
        }
    }
}

inline void clearFrame(const CannyCall& call, const CannyMaps& maps)
{
    const size_t width = call.width;
    const auto clear = [&](size_t from, size_t n) {
        std::fill_n(maps.codes + from, n, 0);
        std::fill_n(maps.strengths + from, n, 0);
    };
    clear(0, 2 * width + 2);
    for (size_t y = 3; y < call.height - 2; ++y)
        clear(y * width - 2, 4);
    clear((call.height - 2) * width - 2, 2 * width + 2);
}

// cannyBand is the number of rows that are smoothed at once, cannyBandRows that of the buffer for them. The
// buffer also has a copy of the smoothed row above, and room for the first and the last row of the filter's
// result, which the filter doesn't write.
constexpr size_t cannyBand = 16, cannyBandRows = cannyBand + 3;

// Smooths the image in the buffer "band" and fills the maps, but for their two outermost rows and columns.
// Returns the largest strength.
template <class Steps>
uint32_t findGradients(const CannyCall& call, const CannyMaps& maps, uint8_t* band)
{
    const size_t width = call.width, end = call.height - 2;
    uint8_t *const rowAbove = band, *const smoothed = band + 2 * width;
    const auto smooth = [&](size_t y, size_t rows) {
        filters::smooth3x3(call.src.row(y - 1), call.width, uint32_t(rows + 2), call.src.stride,
                           smoothed - width, call.width, 0);
    };
    const size_t most = filters::isSmooth3x3Observed() ? 1 : cannyBand;
    uint32_t strongest = 0;
    smooth(1, 1);
    for (size_t top = 2, rows = 1; top < end; top += rows) {
        memcpy(rowAbove, smoothed + (rows - 1) * width, width);
        rows = std::min(most, end - top);
        smooth(top, rows);
        for (size_t i = 0; i < rows; ++i) {
            const uint8_t *const row = smoothed + i * width, *const above = i ? row - width : rowAbove;
            strongest =
                std::max(strongest, Steps::gradients(width - 4, row + 2, above + 2, maps.row(call, top + i)));
        }
    }
    return strongest;
}

// Marks a strong pixel in dst and the straight line through it along the edge, in both directions up to the
// first pixel that is no local maximum above the low threshold or that is marked already.
inline void traceEdge(const uint8_t* codes, ptrdiff_t codeStep, uint8_t* dst, ptrdiff_t dstStep)
{
    *dst = 255;
    for (const ptrdiff_t side : {1, -1})
        for (ptrdiff_t i = side; dst[i * dstStep] != 255 && codes[i * codeStep] & weak; i += side)
            dst[i * dstStep] = 255;
}

inline void traceEdges(const CannyCall& call, const CannyMaps& maps)
{
    const ptrdiff_t codeStep = call.width, dstStep = call.dst.stride;
    const ptrdiff_t codeSteps[] = {0, codeStep, 1, codeStep - 1, codeStep + 1};
    const ptrdiff_t dstSteps[] = {0, dstStep, 1, dstStep - 1, dstStep + 1};
    const size_t n = call.width - 4;
    for (size_t y = 2; y < call.height - 2; ++y) {
        const uint8_t* const codes = maps.row(call, y).codes;
        uint8_t* const dst = call.dst.row(y) + 2;
        eachMarked<strong>(codes, n, [&](size_t x) {
            const uint8_t along = codes[x] & direction;
            traceEdge(codes + x, codeSteps[along], dst + x, dstSteps[along]);
        });
    }
}

// Writes the edges in call.src to call.dst, and the gradients where the caller wants them. If the buffer
// "band", "codes" or "strengths" can't be allocated, logs an error with the line number lines[0], [1] or [2],
// unless "lines" is null. thresholdOf(strongest, fraction) returns the strength of a gradient that is
// fraction / 256 as long as the longest one.
template <class Steps, class Threshold>
void detectOnSmoothed(const CannyCall& call, const int* lines, Threshold thresholdOf)
{
    const Size pixels = Size(call.width) * call.height;
    const Scratch<uint8_t> band(Size(call.width) * cannyBandRows);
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
    clearFrame(call, maps);
    const uint32_t strongest = findGradients<Steps>(call, maps, band);
    const uint32_t low = thresholdOf(strongest, call.low), high = thresholdOf(strongest, call.high);
    for (size_t y = 2; y < call.height - 2; ++y)
        Steps::suppress(call.width - 4, maps.row(call, y), call.width, low, high);
    traceEdges(call, maps);
}

} // namespace nmb::edges
