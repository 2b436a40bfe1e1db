// The votes of edge pixels for the centres of circles, which lie along the pixels' gradients.
#pragma once

#include "nimbro/shapes.h"

#include <algorithm>

NIMBRO_BEGIN

// Sorts the indices by their keys, the largest first: keys[indices[i]] descends. The order among equal keys
// affects which circles are found, so any change to it changes results.
NIMBRO_API void _houghSortDescent32s(int32_t* indices, uint32_t n, const int32_t* keys);

NIMBRO_END

namespace nmb::shapes {

// A ray from an edge pixel along its gradient. At radius r it is at (x + r * stepX, y + r * stepY), all in
// 1/1024 pixels.
struct Ray {
    int32_t x, y, stepX, stepY;

    Ray reversed() const { return {x, y, -stepX, -stepY}; }

    // The first radius, not below "first", at which the ray is in a row from 0 to height - 1. For a ray that
    // never is, any radius not below "first".
    int64_t enterRows(int64_t first, uint32_t height) const
    {
        const int64_t end = int64_t(height) * 1024, start = y + first * stepY;
        if (start < 0 && stepY > 0)
            return first + (stepY - 1 - start) / stepY;
        if (start >= end && stepY < 0)
            return first + (start - end) / -stepY + 1;
        return first;
    }

    // Returns how many radii, from "first" to at most "last", the ray stays inside the image.
    int64_t countInside(int64_t first, int64_t last, uint32_t width, uint32_t height) const
    {
        return std::max<int64_t>(
            std::min({last, lastInside(x, stepX, first, width), lastInside(y, stepY, first, height)}) -
                first + 1,
            0);
    }

    // Adds a vote at each of "count" radii from "first" on. The stride is the number of the accumulator's
    // cells from row to row.
    template <class Cell>
    void vote(int64_t first, int64_t count, Cell* accumulator, uint32_t stride) const
    {
        int32_t atX = int32_t(x + first * stepX), atY = int32_t(y + first * stepY);
#pragma clang loop unroll_count(4)
        for (uint32_t left = uint32_t(count); left; --left, atX += stepX, atY += stepY)
            ++accumulator[size_t(atY >> 10) * stride + size_t(atX >> 10)];
    }

private:
    // The last radius at which a coordinate is at least 0 and below size; first - 1 when it is outside
    // already at "first".
    static int64_t lastInside(int32_t from, int32_t step, int64_t first, uint32_t size)
    {
        const int64_t end = int64_t(size) * 1024, start = from + first * step;
        if (start < 0 || start >= end)
            return first - 1;
        return step > 0 ? first + (end - 1 - start) / step : step < 0 ? first + start / -step : INT64_MAX;
    }
};

} // namespace nmb::shapes
