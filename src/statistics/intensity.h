// Statistics of intensities: what the portable and the vector variant share.
#pragma once

#include "core/histogram.h"

#include <algorithm>

namespace nmb::statistics {

// Calculates the mean and the variance of a rectangle. addLine(pixels, n, sum, sumOfSquares) adds up n pixels
// and their squares in 32 bits. Long rows are passed in parts, for which the sums can't wrap.
template <class AddLine>
inline void intensityStats(Plane<const uint8_t> image, uint32_t left, uint32_t top, uint32_t width,
                           uint32_t height, float* mean, float* variance, AddLine addLine)
{
    constexpr uint32_t most = UINT32_MAX / 65025;
    uint64_t sum = 0, ofSquares = 0;
    const auto addRow = [&](const uint8_t* row, uint32_t n) {
        for (uint32_t x = 0; x < n; x += most) {
            uint32_t part, ofPartSquares;
            addLine(row + x, std::min(n - x, most), &part, &ofPartSquares);
            sum += part;
            ofSquares += ofPartSquares;
        }
    };
    eachRow(width, height, addRow, Plane{image.row(top) + left, image.stride});
    const uint32_t count = width * height;
    const float total = static_cast<float>(sum);
    *mean = total / static_cast<float>(count);
    const float variation = static_cast<float>(ofSquares) - total * *mean;
    // Rounding can make the variance of equal pixels negative.
    *variance = std::max(variation / static_cast<float>(count - 1), 0.f);
}

// Histogram equalisation: each intensity becomes 255 times the share of pixels that are no brighter.
// round(scale, counts, table) must set all 256 entries of the table: table[i] is scale * counts[i], rounded,
// and counts[i] the number of pixels up to intensity i. map(table, n, to, from) looks up n pixels.
template <class Round, class Map>
void equalize(Plane<const uint8_t> src, uint32_t width, uint32_t height, Plane<uint8_t> dst, Round round,
              Map map)
{
    Histogram histogram;
    histogram.add(src, width, height);
    uint32_t counts[256], sum = 0;
    for (int value = 0; value < 256; ++value)
        counts[value] = sum += histogram[value];
    uint8_t table[256];
    round(255.0f / static_cast<float>(sum), counts, table);
    eachRow(
        width, height, [&](const uint8_t* from, uint8_t* to, uint32_t n) { map(table, n, to, from); }, src,
        dst);
}

} // namespace nmb::statistics
