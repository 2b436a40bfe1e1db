// The box filters, for both variants: sums of columns that go down the rows, and of these the sums of
// neighbours. Outside the image lie zeros.
#pragma once

#include "core/rows.h"
#include "core/scratch.h"

#include <algorithm>

namespace nmb::filters {

// How much of the sums there is to read beyond the last window.
constexpr size_t boxMargin = 24;

// As many columns are worked on at once.
constexpr size_t mostBoxColumns = 1024;

// 65536 / (size * size), rounded.
template <uint32_t size>
constexpr uint32_t boxScale = (65536 * 2 / (size * size) + 1) / 2;

// Lines has what they do with the pixels of a row:
//
//     move(n, sums, added, removed)     replaces a row in n sums of columns by another one
//     mean<size>(n, to, sums)           n results, the first from the sums from the first on
//
// This filters n columns. It isn't inlined, since its loops need the registers.
template <uint32_t size, class Lines>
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
        Lines::move(columns, inside, row(y), outside);
    for (size_t y = 0; y < height; ++y) {
        Lines::move(columns, inside, row(y + reach), row(y - reach - 1)); // above the image too
        Lines::template mean<size>(n, dst.row(y) + from, sums);
    }
}

template <uint32_t size, class Lines>
void filterBox(const uint8_t* src, uint32_t width, uint32_t height, uint32_t srcStride, uint8_t* dst,
               uint32_t dstStride)
{
    // Equal parts, of whole vectors: the last one may overlap the one before it.
    const size_t parts = (width + mostBoxColumns - 1) / mostBoxColumns,
                 part = ((width + parts - 1) / parts + 7) / 8 * 8, n = std::min<size_t>(width, part);
    for (size_t done = 0; done < width; done += part)
        filterBoxColumns<size, Lines>({src, srcStride}, width, height, {dst, dstStride},
                                      std::min(done, width - n), n);
}

// The same for floats, whose sums depend on the order in which they are made:
//
//     across(n, to, from, reach)                       n sums of neighbours in each of four rows
//     down(n, to, sums, added, removed, scale)         n results; rows that come or go may be null
template <class Lines>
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
    const auto make = [&](size_t y) {
        float* to[four];
        const float* from[four];
        for (size_t i = 0; i < four; ++i) {
            to[i] = row(std::min<size_t>(y + i, height - 1));
            from[i] = src.row(std::min<size_t>(y + i, height - 1));
        }
        if (y % four == 0)
            Lines::across(width, to, from, reach);
    };

    const float scale = 1.0f / float(uint64_t(size) * size);
    std::fill_n(sums, width, 0.0f);
    for (size_t y = 0; y < height && y <= reach; ++y) {
        make(y);
        Lines::down(width, dst.row(0), sums, row(y), nullptr, scale);
    }
    for (size_t y = 1; y < height; ++y) {
        const bool comes = y + reach < height;
        const bool goes = y > reach;
        if (comes)
            make(y + reach);
        Lines::down(width, dst.row(y), sums, comes ? row(y + reach) : nullptr,
                    goes ? row(y - reach - 1) : nullptr, scale);
    }
}

} // namespace nmb::filters
