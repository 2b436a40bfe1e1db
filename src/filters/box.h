// Box filters for both variants: running sums down the columns, from which each row adds up neighbours.
// Pixels outside the image are 0.
#pragma once

#include "core/rows.h"
#include "core/scratch.h"

#include <algorithm>

namespace nmb::filters {

// Elements behind the last column sum, which vectors read although no result depends on them.
constexpr size_t boxMargin = 24;

// The most columns that are filtered at once: their sums lie on the stack.
constexpr size_t mostBoxColumns = 1024;

// 1 / (size * size) in 1/65536, rounded.
template <uint32_t size>
constexpr uint32_t boxScale = (65536 * 2 / (size * size) + 1) / 2;

// Filters n columns from "from" on. Steps has each variant's code for a row:
//
//     move(n, sums, added, removed)   moves n column sums down: adds one row and subtracts another
//     mean<size>(n, to, sums)         writes n means; the first window begins at sums[0]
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
        Steps::move(columns, inside, row(y + reach),
                    row(y - reach - 1)); // above the image row numbers wrap and are large
        Steps::template mean<size>(n, dst.row(y) + from, sums);
    }
}

template <uint32_t size, class Steps>
void filterBox(const uint8_t* src, uint32_t width, uint32_t height, uint32_t srcStride, uint8_t* dst,
               uint32_t dstStride)
{
    // Parts of equal width, rounded up to whole vectors. The last one may overlap the one before it.
    const size_t parts = (width + mostBoxColumns - 1) / mostBoxColumns,
                 part = ((width + parts - 1) / parts + 7) / 8 * 8, n = std::min<size_t>(width, part);
    for (size_t done = 0; done < width; done += part)
        filterBoxColumns<size, Steps>({src, srcStride}, width, height, {dst, dstStride},
                                      std::min(done, width - n), n);
}

// The box filter for floats, whose rounding depends on the order of additions. Steps has each variant's code:
//
//     across(n, to, from, reach)                 writes sums of 2 * reach + 1 neighbours, for four rows
//     down(n, to, sums, added, removed, scale)   moves n sums down and writes their means; "added" and
//                                                "removed" are null outside the image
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
    // Is called for each row. At every fourth one it sums up that row and the next three.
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
