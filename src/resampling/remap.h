// Remapping: a map gives the source position of each pixel of the result.
#pragma once

#include "resampling/source.h"

#include <algorithm>

namespace nmb::resampling {

// The source column and row of each pixel of the result
struct Maps {
    Plane<const float> x, y;
};

template <size_t Channels>
void copyNearest(const Source& src, float x, float y, uint8_t* to)
{
    // Rounds halves away from zero. Negative columns and rows become huge unsigned numbers, so one comparison
    // finds the points outside on either side.
    const auto nearest = [](float position) {
        return static_cast<uint32_t>(toInteger<int32_t>(double(position) + (position >= 0 ? 0.5 : -0.5)));
    };
    const uint32_t column = nearest(x), row = nearest(y);
    if (column < src.width && row < src.height)
        std::copy_n(src.pixels.row(row) + Channels * size_t(column), Channels, to);
    else
        std::fill_n(to, Channels, uint8_t(0));
}

// Interpolates between the four source pixels around (x, y). Those outside the source count as 0.
template <size_t Channels>
void mixNeighbours(const Source& src, float x, float y, uint8_t* to)
{
    const auto floor = [](float position) {
        const int32_t whole = toInteger<int32_t>(position);
        return static_cast<uint32_t>(whole) - (static_cast<float>(whole) > position);
    };
    const uint32_t column = floor(x), row = floor(y);
    const float right = x - static_cast<float>(int32_t(column)), down = y - static_cast<float>(int32_t(row));
    const float weights[] = {(1 - right) * (1 - down), right * (1 - down), (1 - right) * down, right * down};
    float sums[Channels] = {};
    for (uint32_t i = 0; i < 4; ++i) {
        const uint32_t atColumn = column + i % 2, atRow = row + i / 2;
        if (atColumn < src.width && atRow < src.height)
            for (size_t c = 0; c < Channels; ++c)
                sums[c] += weights[i] * src.pixels.row(atRow)[Channels * size_t(atColumn) + c];
    }
    for (size_t c = 0; c < Channels; ++c)
        to[c] = static_cast<uint8_t>(toInteger<int32_t>(double(sums[c]) + (sums[c] >= 0 ? 0.5 : -0.5)));
}

} // namespace nmb::resampling
