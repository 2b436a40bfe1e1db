// Local binary patterns: each bit compares a pixel with a sample on a circle around it, which is interpolated
// between four pixels.
#pragma once

#include "core/rows.h"
#include "nimbro/export.h"

#include <algorithm>
#include <cstdint>

NIMBRO_BEGIN

// Sines and cosines of the angles of n points on a circle, for n from 1 to 8, in 1/32768. Those for n points
// begin at index IND_T[n - 1].
NIMBRO_API extern const int16_t SINTQ[36], COSTQ[36];
NIMBRO_API extern const int32_t IND_T[8];

NIMBRO_END

namespace nmb::matching {

// A sample on the circle, as weighted taps: pixels at (x, y) from the centre. Weights are in Q24, so the
// sample is at least as bright as the centre when the weighted sum reaches centre << 24.
struct Sample {
    struct Tap {
        int32_t x, y;
        uint32_t weight;
    };
    // Each weight is rounded down by up to 1, and multiplied by up to 255. Adding the largest possible loss
    // keeps samples that are as bright as the centre from falling below it.
    static constexpr uint32_t roundingLoss = 4 * 255;

    Tap taps[4] = {};
    int count = 0; // the number of taps whose weight isn't 0; these come first
    // Sample number "index" of "points" samples on the circle.
    Sample(int32_t radius, uint32_t points, uint32_t index)
    {
        const int32_t entry = IND_T[points - 1] + static_cast<int32_t>(index);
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

// Clears dst, then sets one bit after the other, in bands of a few rows that stay in the cache.
// setBit(center, stride, width, sample, bit, codes) does so for a row of "width" pixels from "center" on: it
// sets "bit" in the codes of those pixels for which the sample on their circle is at least as bright as the
// pixel. The stride is that of the image.
template <class SetBit>
void setPatterns(Plane<const uint8_t> src, uint32_t width, uint32_t height, uint32_t radius, uint32_t points,
                 Plane<uint8_t> dst, SetBit setBit)
{
    const uint64_t border = 2 * uint64_t(radius);
    for (uint64_t begin = border, end; begin < height; begin = end) {
        end = std::min<uint64_t>(begin + 8, height);
        for (size_t y = begin; y < end; ++y)
            std::fill_n(dst.row(y - border), dst.stride, uint8_t(0));
        for (uint32_t k = 0; k < points && border < width; ++k) {
            const Sample sample(static_cast<int32_t>(radius), points, k);
            for (size_t y = begin; y < end; ++y)
                setBit(src.row(y - radius) + radius, src.stride, width - border, sample, uint8_t(1 << k),
                       dst.row(y - border));
        }
    }
}

// Writes the addresses of a sample's taps for the pixel "center".
inline void locateTaps(const uint8_t* center, uint32_t stride, const Sample& sample,
                       const uint8_t* (&taps)[4])
{
    for (int t = 0; t < 4; ++t)
        taps[t] = center + ptrdiff_t(sample.taps[t].y) * ptrdiff_t(stride) + sample.taps[t].x;
}

} // namespace nmb::matching
