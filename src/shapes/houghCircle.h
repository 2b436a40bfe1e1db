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

// A ray from an edge pixel along its gradient, all in 1/1024 pixels. It moves by a step for each vote.
struct Ray {
    int32_t x, y, stepX, stepY;
    uint32_t votes = 0; // left to cast

    Ray reversed() const { return {x, y, -stepX, -stepY}; }

    // Moves to the radius "first". Sets and returns "votes": the number of radii from "first" to "last" at
    // which the ray is still inside the image.
    uint32_t start(int64_t first, int64_t last, uint32_t width, uint32_t height)
    {
        last = std::min({last, lastInside(x, stepX, first, width), lastInside(y, stepY, first, height)});
        x = int32_t(x + first * stepX);
        y = int32_t(y + first * stepY);
        return votes = uint32_t(std::max<int64_t>(last - first + 1, 0));
    }

    // The stride is the number of the accumulator's cells from row to row.
    void vote(uint32_t* accumulator, ptrdiff_t stride)
    {
        ++accumulator[(y >> 10) * stride + (x >> 10)];
        x += stepX;
        y += stepY;
        --votes;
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
