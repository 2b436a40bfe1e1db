// The Canny detector on the smoothed image, for both variants. Lines has what they do with a row of pixels:
//
//     gradients(n, smoothed, above, row)     sets n pixels of the maps and returns the largest strength
//     suppress(n, row, width, low, high)     marks the local maxima among them
#pragma once

#include "core/assertion.h"
#include "core/neighbours.h"
#include "core/rows.h"
#include "core/scratch.h"

#include <algorithm>
#include <cstring>

namespace nmb {

// What is known of a pixel: the direction of its gradient, then whether it is a local maximum that reaches a
// threshold. A pixel without a gradient has no direction.
enum CannyCode : uint8_t { across = 1, down, falling, rising, direction = 7, weak = 0x20, strong = 0x40 };

// The maps at one pixel. The strength is the squared length of the gradient, which has less than 16 bits.
struct CannyRow {
    uint8_t* codes;
    uint16_t* strengths;
    int16_t *gx, *gy; // null when they aren't asked for
};

struct CannyCall {
    uint32_t width, height;
    Plane<const uint8_t> src;
    Plane<uint8_t> dst;
    int16_t *gx, *gy;
    uint32_t gradStride;
    uint32_t low, high;
};

// The steps from a pixel to its neighbour along the gradient, by direction.
inline ptrdiff_t alongGradient(uint8_t code, ptrdiff_t width)
{
    const ptrdiff_t steps[] = {0, 1, width, width + 1, width - 1};
    return steps[code & direction];
}

// Marks the straight line through a strong pixel, as far as pixels are weak and no other line has been there.
inline void traceEdge(const uint8_t* codes, ptrdiff_t codeStep, uint8_t* dst, ptrdiff_t dstStep)
{
    *dst = 255;
    for (const ptrdiff_t side : {1, -1})
        for (ptrdiff_t i = side; dst[i * dstStep] != 255 && codes[i * codeStep] & weak; i += side)
            dst[i * dstStep] = 255;
}

// lines: where the log places a lack of memory; null for no message. thresholdOf(strongest, fraction)
template <class Lines, class Threshold>
void detectEdges(const CannyCall& call, const int* lines, Threshold thresholdOf)
{
    constexpr size_t bandHeight = 16;
    const size_t width = call.width, height = call.height;
    const Scratch<uint8_t> band(Size(width) * (bandHeight + 3));
    const Scratch<uint8_t> codes(Size(width) * height);
    const Scratch<uint16_t> strengths(Size(width) * height);
    const bool has[] = {bool(band), bool(codes), bool(strengths)};
    constexpr const char* names[] = {"smooth", "dir", "mag"};
    for (int i = 0; i < 3; ++i)
        if (!has[i]) {
            if (lines)
                logAssertion("src/cpu/nimbroEdgeC", lines[i], names[i]);
            return;
        }
    const bool withGradients = call.gx && call.gy;
    const Plane gx(call.gx, call.gradStride), gy(call.gy, call.gradStride);
    for (size_t y = 0; y < height; ++y) {
        std::fill_n(call.dst.row(y), width, 0);
        if (withGradients) {
            // The gaps between the rows too.
            const size_t n = y + 1 < height ? call.gradStride / sizeof(int16_t) : width;
            std::fill_n(gx.row(y), n, 0);
            std::fill_n(gy.row(y), n, 0);
        }
    }
    if (width < 5 || height < 5)
        return;

    // The frame, two pixels wide, has no gradients.
    const size_t n = width - 4;
    memset(codes, 0, 2 * width);
    memset(strengths, 0, 2 * width * sizeof(uint16_t));
    memset(codes + (height - 2) * width, 0, 2 * width);
    memset(strengths + (height - 2) * width, 0, 2 * width * sizeof(uint16_t));
    uint32_t strongest = 0;
    for (size_t begin = 2, end; begin < height - 2; begin = end) {
        end = std::min(begin + bandHeight, height - 2);
        smooth3x3(call.src.row(begin - 2), call.width, uint32_t(end - begin + 3), call.src.stride, band,
                  call.width, 0);
        for (size_t y = begin; y < end; ++y) {
            const size_t at = y * width;
            for (const size_t x : {size_t(0), size_t(1), width - 2, width - 1})
                codes[at + x] = strengths[at + x] = 0;
            const uint8_t* const smoothed = band + (y - begin + 2) * width + 2;
            strongest = std::max(strongest, Lines::gradients(n, smoothed, smoothed - width,
                                                             {codes + at + 2, strengths + at + 2,
                                                              withGradients ? gx.row(y) + 2 : nullptr,
                                                              withGradients ? gy.row(y) + 2 : nullptr}));
        }
    }

    const uint32_t low = thresholdOf(strongest, call.low), high = thresholdOf(strongest, call.high);
    for (size_t y = 2; y < height - 2; ++y)
        Lines::suppress(n, {codes + y * width + 2, strengths + y * width + 2, nullptr, nullptr}, width, low,
                        high);

    const ptrdiff_t codeStep = ptrdiff_t(width), dstStep = ptrdiff_t(call.dst.stride);
    const ptrdiff_t codeSteps[] = {0, codeStep, 1, codeStep - 1, codeStep + 1};
    const ptrdiff_t dstSteps[] = {0, dstStep, 1, dstStep - 1, dstStep + 1};
    for (size_t y = 2; y < height - 2; ++y) {
        const uint8_t* const row = codes + y * width;
        const auto trace = [&](size_t x) {
            const uint8_t way = row[x] & direction;
            if (row[x] & strong)
                traceEdge(row + x, codeSteps[way], call.dst.row(y) + x, dstSteps[way]);
        };
        size_t x = 2;
        for (; x + 8 <= width - 2; x += 8) {
            uint64_t eight;
            memcpy(&eight, row + x, sizeof eight);
            if (eight & strong * 0x0101010101010101u)
                for (size_t i = 0; i < 8; ++i)
                    trace(x + i);
        }
        for (; x < width - 2; ++x)
            trace(x);
    }
}

} // namespace nmb
