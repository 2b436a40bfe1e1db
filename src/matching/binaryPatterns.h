// Local binary patterns: where samples lie around a pixel, and how their four neighbours weigh.
#pragma once

#include "core/rows.h"
#include "nimbro/export.h"

#include <algorithm>
#include <cstdint>

NIMBRO_BEGIN

// Sines and cosines for 1 to 8 points on a circle, in 1/32768, and where those of each number begin.
NIMBRO_API extern const int16_t SINTQ[36], COSTQ[36];
NIMBRO_API extern const int32_t IND_T[8];

NIMBRO_END

namespace nmb::matching {

// A point between pixels. It is at least as bright as its centre when the weighted neighbours reach 2^24
// times that; weights sum up to a little less.
struct Sample {
    struct Tap {
        int32_t x, y;
        uint32_t weight;
    };
    static constexpr uint32_t missing = 4 * 255;

    Tap taps[4] = {};
    int count = 0; // those with a weight stand first

    Sample(int32_t radius, uint32_t points, uint32_t number)
    {
        const int32_t entry = IND_T[points - 1] + static_cast<int32_t>(number);
        const int64_t x = -int64_t(radius) * SINTQ[entry], y = int64_t(radius) * COSTQ[entry];
        const uint32_t right = x & 32767, below = y & 32767, left = 32768 - right, above = 32768 - below;
        const int32_t column = static_cast<int32_t>(x >> 15), row = static_cast<int32_t>(y >> 15);
        const auto add = [&](int32_t dx, int32_t dy, uint32_t horizontal, uint32_t vertical) {
            if (const uint32_t weight = (horizontal * vertical) >> 6)
                taps[count++] = {column + dx, row + dy, weight};
        };
        add(0, 0, left, above);
        add(1, 0, right, above);
        add(0, 1, left, below);
        add(1, 1, right, below);
    }
};

// Clears dst and adds every bit: row(center, stride, width, sample, bit, codes) adds one to a row.
template <class Row>
void addSamples(Plane<const uint8_t> src, uint32_t width, uint32_t height, uint32_t radius, uint32_t points,
                Plane<uint8_t> dst, Row row)
{
    const uint64_t border = 2 * uint64_t(radius);
    for (uint64_t y = border; y < height; ++y)
        std::fill_n(dst.row(y - border), dst.stride, uint8_t(0));
    if (border >= width || border >= height)
        return;
    for (uint32_t k = 0; k < points; ++k) {
        const Sample sample(static_cast<int32_t>(radius), points, k);
        for (size_t y = 0; y < height - border; ++y)
            row(src.row(y + radius) + radius, src.stride, width - border, sample, uint8_t(1 << k),
                dst.row(y));
    }
}

// The pixels that the sample's neighbours begin with.
inline void findTaps(const uint8_t* center, uint32_t stride, const Sample& sample, const uint8_t* (&taps)[4])
{
    for (int t = 0; t < 4; ++t)
        taps[t] = center + ptrdiff_t(sample.taps[t].y) * ptrdiff_t(stride) + sample.taps[t].x;
}

} // namespace nmb::matching
