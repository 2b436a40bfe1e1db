// What the portable and the vector variants of the box filters share. Pixels outside the image are 0.
#pragma once

#include "core/rows.h"
#include "core/scratch.h"

#include <algorithm>

namespace nmb::filters {

// The reciprocal of size * size, the window's area, in units of 1/65536.
template <uint32_t size>
constexpr uint32_t boxScale = (65536 * 2 / (size * size) + 1) / 2;

// The box filter for floats. The sums over the window's height are kept from row to row: for the next row the
// pixels that enter the window are added, and those that leave it subtracted. Float sums round, so results
// depend on the order of the additions. Both variants add in the same order, except in windows of 1 and 3
// pixels. Steps is a class with the variant's code:
//
//     across(n, to, from, reach)                 for four rows of n pixels, sets to[i][x] to the sum of
//                                                from[i][x - reach] to from[i][x + reach]
//     down(n, to, sums, added, removed, scale)   adds the row "added" to n sums, subtracts the row "removed",
//                                                and sets to[x] to sums[x] * scale; both rows come from
//                                                across(), or are zeros where they lie outside the image
template <class Steps>
void filterBox(const float* source, uint32_t width, uint32_t height, uint32_t srcStride, uint32_t size,
               float* result, uint32_t dstStride)
{
    constexpr size_t four = 4;
    const size_t reach = size / 2, kept = std::min<uint64_t>(uint64_t(size) + four, height);
    const Plane src(source, srcStride);
    const Plane dst(result, dstStride);
    const ScratchParts<float, float, float> memory({Size(width) * kept, width, width});
    if (!memory)
        return;
    const auto [ring, sums, outside] = memory.parts();
    const auto row = [&, ring = ring](size_t y) { return ring + y % kept * width; };
    // Must be called for each source row y, from the top. Every fourth call, for a y that is a multiple of 4,
    // sets row(y) to row(y + 3) to the sums along these source rows. The calls between do nothing.
    const auto make = [&](size_t y) {
        float* to[four];
        const float* from[four];
        for (size_t i = 0; i < four; ++i) {
            to[i] = row(std::min<size_t>(y + i, height - 1));
            from[i] = src.row(std::min<size_t>(y + i, height - 1));
        }
        if (y % four == 0)
            Steps::across(width, to, from, reach);
    };

    const float scale = 1.0f / float(uint64_t(size) * size);
    std::fill_n(sums, width, 0.0f);
    std::fill_n(outside, width, 0.0f);
    for (size_t y = 0; y < height && y <= reach; ++y) {
        make(y);
        Steps::down(width, dst.row(0), sums, row(y), outside, scale);
    }
    for (size_t y = 1; y < height; ++y) {
        const bool enters = y + reach < height;
        if (enters)
            make(y + reach);
        Steps::down(width, dst.row(y), sums, enters ? row(y + reach) : outside,
                    y > reach ? row(y - reach - 1) : outside, scale);
    }
}

} // namespace nmb::filters
