// Bounding rectangles of regions.
#pragma once

#include "core/assertion.h"
#include "features/mser.h"

#include <algorithm>

namespace nmb::features {

// Writes the bounding rectangle of n points, at least one: first and last column, last and first row.
inline void setRectangle(const uint16_t* xy, size_t n, uint16_t* rectangle)
{
    uint16_t left = xy[0], right = left, top = xy[1], bottom = top;
    for (size_t i = 1; i < n; ++i) {
        left = std::min(left, xy[2 * i]);
        right = std::max(right, xy[2 * i]);
        top = std::min(top, xy[2 * i + 1]);
        bottom = std::max(bottom, xy[2 * i + 1]);
    }
    rectangle[0] = left, rectangle[1] = right, rectangle[2] = bottom, rectangle[3] = top;
}

} // namespace nmb::features
