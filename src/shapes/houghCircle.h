// How edge pixels vote for the centres of circles, which lie along their gradients.
#pragma once

#include "nimbro/shapes.h"

#include <algorithm>

NIMBRO_BEGIN

// Orders the indices by their keys, the largest first. Which of equal keys comes first shows in the circles
// found.
NIMBRO_API void _houghSortDescent32s(int32_t* indices, uint32_t n, const int32_t* keys);

NIMBRO_END

namespace nmb::shapes {

// Positions are in 1/1024 pixels.
struct Ray {
    int32_t x, y, stepX, stepY;

    Ray back() const { return {x, y, -stepX, -stepY}; }

    // The first radius from this one on whose row is inside, for a ray that leads there.
    int64_t enters(int64_t first, uint32_t height) const
    {
        const int64_t end = int64_t(height) * 1024, start = y + first * stepY;
        if (start < 0 && stepY > 0)
            return first + (stepY - 1 - start) / stepY;
        if (start >= end && stepY < 0)
            return first + (start - end) / -stepY + 1;
        return first;
    }

    // How many radii from the first on lie inside the image.
    int64_t inside(int64_t first, int64_t last, uint32_t width, uint32_t height) const
    {
        return std::max<int64_t>(
            std::min({last, reach(x, stepX, first, width), reach(y, stepY, first, height)}) - first + 1, 0);
    }

    template <class Cell>
    void vote(int64_t first, int64_t count, Cell* accumulator, uint32_t stride) const
    {
        int32_t atX = int32_t(x + first * stepX), atY = int32_t(y + first * stepY);
        for (; count > 0; --count, atX += stepX, atY += stepY)
            ++accumulator[size_t(atY >> 10) * stride + size_t(atX >> 10)];
    }

private:
    // The last radius at which a coordinate is inside; below the first when none is.
    static int64_t reach(int32_t from, int32_t step, int64_t first, uint32_t size)
    {
        const int64_t end = int64_t(size) * 1024, start = from + first * step;
        if (start < 0 || start >= end)
            return first - 1;
        return step > 0 ? first + (end - 1 - start) / step : step < 0 ? first + start / -step : INT64_MAX;
    }
};

} // namespace nmb::shapes
