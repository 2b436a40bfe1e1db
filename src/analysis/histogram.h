// Counts of intensities, and what maps them.
#pragma once

#include "core/rows.h"

#include <cstring>

namespace nmb {

struct Histogram {
    uint32_t counts[256] = {};

    void add(Plane<const uint8_t> image, uint32_t width, uint32_t height)
    {
        // A processor waits before it counts the same value again: neighbours, which often have it, are
        // counted apart.
        uint32_t others[3][256] = {};
        const auto addRow = [&](const uint8_t* row, uint32_t n) {
            size_t x = 0;
            for (; x + 4 <= n; x += 4) {
                ++counts[row[x]];
                ++others[0][row[x + 1]];
                ++others[1][row[x + 2]];
                ++others[2][row[x + 3]];
            }
            for (; x < n; ++x)
                ++counts[row[x]];
        };
        eachRow(width, height, addRow, image);
        for (int value = 0; value < 256; ++value)
            counts[value] += others[0][value] + others[1][value] + others[2][value];
    }
};

// Spreads the intensities over the whole range: each becomes the share of pixels that are no brighter, as
// round(scale x their number) tells it.
template <class Round>
void equalize(Plane<const uint8_t> src, uint32_t width, uint32_t height, Plane<uint8_t> dst, Round round)
{
    Histogram histogram;
    histogram.add(src, width, height);
    uint32_t* const counts = histogram.counts;
    for (int value = 1; value < 256; ++value)
        counts[value] += counts[value - 1];
    uint8_t table[256];
    round(255.0f / static_cast<float>(counts[255]), counts, table);
    const auto map = [&](const uint8_t* from, uint8_t* to, uint32_t n) {
        for (size_t x = 0; x < n; ++x)
            to[x] = table[from[x]];
    };
    eachRow(width, height, map, src, dst);
}

} // namespace nmb
