// The Canny detector on the smoothed image (nmbFilterCanny3x3u8), for the portable and the vector variant.
#pragma once

#include "core/assertion.h"
#include "core/marks.h"
#include "core/rows.h"
#include "core/scratch.h"
#include "edges/canny.h"
#include "filters/offers.h"
#include "lanes/blocks.h"

#include <algorithm>
#include <array>
#include <concepts>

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

// For each direction of a gradient, the distance in the map of codes from a pixel to its neighbour along the
// edge. The index is code & direction.
constexpr std::array<ptrdiff_t, direction + 1> stepsAlongEdge(ptrdiff_t width)
{
    return {width - 1, width, 1, 0, width + 1, width, 1, 0};
}

// The code of a variant for n pixels of a row. "smoothed" points to the first of them in the smoothed image,
// whose rows are "width" pixels apart. A gradient is the difference from the left and from the upper
// neighbour, a strength its squared length. Strengths fit 16 bits: after smoothing with the weights 1 2 1,
// neighbours differ by 128 at most.
template <class Steps>
concept StepsOnSmoothed = requires(size_t n, const uint8_t* smoothed, size_t width, uint16_t* strengths,
                                   int16_t* gradients, uint8_t* codes, CannyStrengths<uint16_t> around,
                                   uint32_t threshold)
{
    // Writes the strengths, and returns the largest.
    requires std::same_as<decltype(Steps::strengths(n, smoothed, width, strengths)), uint32_t>;
    // Writes the gradients along x and along y.
    Steps::gradients(n, smoothed, width, gradients, gradients);
    // Writes the codes; the last two arguments are the low and the high threshold.
    Steps::suppress(n, smoothed, width, around, codes, threshold, threshold);
    // The variant of nmbFilterThresholdu8_v2
    requires std::same_as<decltype(*Steps::threshold), decltype((nmbFilterThresholdu8_v2))>;
};

struct CannyCall {
    uint32_t width, height;
    Plane<const uint8_t> src;
    Plane<uint8_t> dst;
    Plane<int16_t> gx, gy; // optional, and used only when both are given

    bool withGradients() const { return gx.data && gy.data; }
};

// Clears the two outermost rows and columns of the results, and where there are no others, all of them.
inline void clearFrame(const CannyCall& call)
{
    for (size_t y = 0; y < call.height; ++y) {
        const bool hasInterior = call.width >= 5 && y >= 2 && y + 2 < call.height;
        const auto clear = [=, right = hasInterior ? call.width - 2 : 0](auto* row, size_t n) {
            std::fill_n(row, hasInterior ? 2 : 0, 0);
            std::fill_n(row + right, n - right, 0);
        };
        clear(call.dst.row(y), call.width);
        if (call.withGradients())
            for (const Plane<int16_t>& plane : {call.gx, call.gy})
                // Clears the gaps between the rows too, but nothing after the last row.
                clear(plane.row(y), y + 1 < call.height ? plane.stride / sizeof(int16_t) : call.width);
    }
}

// Smooths the image, and writes the gradients where the caller wants them. Returns the largest strength.
// "strengths" has room for a row.
template <StepsOnSmoothed Steps>
uint32_t smoothImage(const CannyCall& call, uint8_t* smoothed, uint16_t* strengths)
{
    const size_t width = call.width, end = call.height - 2;
    // Smooths a few rows at once, so that they are still in the cache when their gradients are calculated.
    const size_t atOnce = filters::isSmooth3x3Observed() ? 1 : 16;
    uint32_t strongest = 0;
    size_t y = 1;
    do { // row 1 is smoothed even if no row has gradients, because traces show the call
        const size_t rows = std::min(atOnce, std::max(end, y + 1) - y);
        filters::smooth3x3(call.src.row(y - 1), call.width, uint32_t(rows + 2), call.src.stride,
                           smoothed + (y - 1) * width, call.width, 0);
        for (const size_t next = y + rows; y < next; ++y) {
            if (y == 1)
                continue;
            const uint8_t* const row = smoothed + y * width + 2;
            strongest = std::max(strongest, Steps::strengths(width - 4, row, width, strengths));
            if (call.withGradients())
                Steps::gradients(width - 4, row, width, call.gx.row(y) + 2, call.gy.row(y) + 2);
        }
    } while (y < end);
    return strongest;
}

// Writes the codes. The strengths are calculated once more, into three rows that stay in the L1 cache:
// those of the whole image would have to come from memory. The frame of codes and strengths is 0.
template <StepsOnSmoothed Steps>
void findMaxima(const CannyCall& call, const uint8_t* smoothed, uint16_t* strengths, uint8_t* codes,
                uint32_t low, uint32_t high)
{
    const size_t width = call.width, n = width - 4, end = call.height - 2;
    std::fill_n(strengths, 3 * width, 0);
    uint16_t *above = strengths + 2, *here = above + width, *below = here + width;
    Steps::strengths(n, smoothed + 2 * width + 2, width, here);
    std::fill_n(codes, 2 * width, 0);
    for (size_t y = 2; y < end; ++y) {
        const size_t at = y * width + 2;
        if (y + 1 < end)
            Steps::strengths(n, smoothed + at + width, width, below);
        else
            std::fill_n(below, n, 0);
        std::fill_n(codes + at - 2, 2, 0);
        Steps::suppress(n, smoothed + at, width, {above, here, below}, codes + at, low, high);
        std::fill_n(codes + at + n, 2, 0);
        std::swap(above, here);
        std::swap(here, below);
    }
    std::fill_n(codes + end * width, 2 * width, 0);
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

// A variant of nmbFilterCanny3x3u8_v3. If the buffer "smoothed", "codes" or "strengths" can't be allocated,
// logs an error with the line number lines[0], [1] or [2], unless "lines" is null. thresholdOf(strongest,
// fraction) returns the strength of a gradient that is fraction / 256 as long as the longest one.
template <StepsOnSmoothed Steps, class Threshold>
void detectOnSmoothed(const int* lines, Threshold thresholdOf, const uint8_t* src, uint32_t width,
                      uint32_t height, uint32_t srcStride, uint8_t* dst, uint32_t dstStride, int16_t* gx,
                      int16_t* gy, uint32_t gradStride, int32_t low, int32_t high)
{
    const Plane dx(gx, gradStride), dy(gy, gradStride);
    const CannyCall call = {width, height, {src, srcStride}, {dst, dstStride}, dx, dy};
    const Size pixels = Size(call.width) * call.height;
    const Scratch<uint8_t> smoothed(pixels, unalignedScratch);
    const Scratch<uint8_t> codes(pixels, unalignedScratch);
    const Scratch<uint16_t> strengths(Size(call.width) * 3);
    const bool has[] = {bool(smoothed), bool(codes), bool(strengths)};
    constexpr const char* names[] = {"smooth", "dir", "mag"};
    for (int i = 0; i < 3; ++i)
        if (!has[i]) {
            if (lines)
                logAssertion("src/cpu/nimbroEdgeC", lines[i], names[i]);
            return;
        }

    clearFrame(call);
    if (call.width < 5)
        return;
    const uint32_t strongest = smoothImage<Steps>(call, smoothed, strengths);
    if (call.height < 5)
        return;
    findMaxima<Steps>(call, smoothed, strengths, codes, thresholdOf(strongest, uint32_t(low)),
                      thresholdOf(strongest, uint32_t(high)));
    const auto alongEdge = stepsAlongEdge(call.width);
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
