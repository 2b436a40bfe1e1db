// Box filters, for the portable and the vector variant. The sums over the window's height are kept from row
// to row: for the next row the pixels that enter the window are added, and those that leave it subtracted.
// Pixels outside the image are 0.
#pragma once

#include "core/rows.h"
#include "core/scratch.h"

#include <algorithm>

namespace nmb::filters {

// Room behind the last column's sum, in elements. Vectors read it, but no result depends on it.
constexpr size_t boxMargin = 24;

// The most columns that are filtered at once: their sums lie on the stack.
constexpr size_t mostBoxColumns = 1024;

// The reciprocal of size * size, the window's area, in units of 1/65536.
template <uint32_t size>
constexpr uint32_t boxScale = (65536 * 2 / (size * size) + 1) / 2;

// Filters n columns from column "from" on. Steps is a class with the variant's code for a row:
//
//     move(n, sums, added, removed)   adds the pixels of the row "added" to n column sums, and subtracts
//                                     those of the row "removed"
//     mean<size>(n, to, sums)         sets to[x] to the mean of a window, from sums[x] to sums[x + size - 1]
//
// Not inlined, since its loops need all registers.
template <uint32_t size, class Steps>
[[gnu::noinline]] void filterBoxColumns(Plane<const uint8_t> src, uint32_t width, uint32_t height,
                                        Plane<uint8_t> dst, size_t from, size_t n)
{
    constexpr size_t reach = size / 2;
    static constexpr uint8_t outside[mostBoxColumns + 2 * reach] = {};
    const size_t first = from - std::min(from, reach),
                 columns = std::min(from + n + reach, size_t(width)) - first;
    uint16_t sums[mostBoxColumns + 2 * reach + boxMargin] = {};
    uint16_t* const inside = sums + (first + reach - from);
    const auto row = [&](size_t y) { return y < height ? src.row(y) + first : outside; };
    for (size_t y = 0; y < reach; ++y)
        Steps::move(columns, inside, row(y), outside);
    for (size_t y = 0; y < height; ++y) {
        // Above the image, y - reach - 1 wraps to a huge number, for which row() returns zeros.
        Steps::move(columns, inside, row(y + reach), row(y - reach - 1));
        Steps::template mean<size>(n, dst.row(y) + from, sums);
    }
}

template <uint32_t size, class Steps>
void filterBox(const uint8_t* src, uint32_t width, uint32_t height, uint32_t srcStride, uint8_t* dst,
               uint32_t dstStride)
{
    // Divides the image into parts of equal width, rounded up to a multiple of 8 columns, which fill vectors.
    // The last part ends with the image, so it may overlap the one before it.
    const size_t parts = (width + mostBoxColumns - 1) / mostBoxColumns,
                 part = ((width + parts - 1) / parts + 7) / 8 * 8, n = std::min<size_t>(width, part);
    for (size_t done = 0; done < width; done += part)
        filterBoxColumns<size, Steps>({src, srcStride}, width, height, {dst, dstStride},
                                      std::min(done, width - n), n);
}

// The box filter for floats. Float sums round, so results depend on the order of the additions. Both variants
// add in the same order, except in windows of 1 and 3 pixels. Steps is a class with the variant's code:
//
//     across(n, to, from, reach)                 for four rows of n pixels, sets to[i][x] to the sum of
//                                                from[i][x - reach] to from[i][x + reach]
//     down(n, to, sums, added, removed, scale)   adds the row "added" to n sums, subtracts the row "removed",
//                                                and sets to[x] to sums[x] * scale; both rows come from
//                                                across(), and are null where they lie outside the image
template <class Steps>
void filterBox(const float* source, uint32_t width, uint32_t height, uint32_t srcStride, uint32_t size,
               float* result, uint32_t dstStride)
{
    constexpr size_t four = 4;
    const size_t reach = size / 2, kept = std::min<uint64_t>(uint64_t(size) + four, height);
    const Plane src(source, srcStride);
    const Plane dst(result, dstStride);
    const ScratchParts<float, float> memory({Size(width) * kept, width});
    if (!memory)
        return;
    const auto [ring, sums] = memory.parts();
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
    for (size_t y = 0; y < height && y <= reach; ++y) {
        make(y);
        Steps::down(width, dst.row(0), sums, row(y), nullptr, scale);
    }
    for (size_t y = 1; y < height; ++y) {
        const bool enters = y + reach < height;
        const bool leaves = y > reach;
        if (enters)
            make(y + reach);
        Steps::down(width, dst.row(y), sums, enters ? row(y + reach) : nullptr,
                    leaves ? row(y - reach - 1) : nullptr, scale);
    }
}

} // namespace nmb::filters
