// Perspective warps: a pixel of the result lies at (X / W, Y / W) in the source, all three of which are
// reached by repeated addition along the rows and from row to row.
#pragma once

#include "resampling/source.h"

namespace nmb::resampling {

struct Homogeneous {
    float x, y, w;

    void operator+=(const Homogeneous& step)
    {
        x += step.x;
        y += step.y;
        w += step.w;
    }
};

// Column i of the matrix: 0 and 1 are the steps to the right and down, 2 is the first point.
inline Homogeneous columnOf(const float* matrix, size_t i)
{
    return {matrix[i], matrix[i + 3], matrix[i + 6]};
}

// Outside the source it is 0. The last column and row have no neighbours and lie outside.
template <size_t Channels>
void sampleBilinear(const Source& src, const Homogeneous& point, uint8_t* to)
{
    const float part = 1 / point.w, x = point.x * part, y = point.y * part;
    const int32_t column = toInteger<int32_t>(x), row = toInteger<int32_t>(y);
    const bool isInside =
        x >= 0 && y >= 0 && column < int64_t(src.width) - 1 && row < int64_t(src.height) - 1;
    for (size_t c = 0; c < Channels; ++c) {
        const uint8_t* top = isInside ? src.pixels.row(size_t(row)) + Channels * size_t(column) + c : nullptr;
        to[c] = isInside ? mixTruncated(top, top + src.pixels.stride, Channels,
                                        x - static_cast<float>(column), y - static_cast<float>(row))
                         : 0;
    }
}

inline void sampleNearest(const Source& src, const Homogeneous& point, uint8_t* to)
{
    const float part = 1 / point.w;
    const int32_t column = toInteger<int32_t>(point.x * part + 0.5f),
                  row = toInteger<int32_t>(point.y * part + 0.5f);
    const bool isInside =
        column >= 0 && row >= 0 && uint32_t(column) < src.width && uint32_t(row) < src.height;
    *to = isInside ? src.pixels.row(size_t(row))[column] : 0;
}

// row(first point, destination row) for each row
template <class Row>
void warpPerspective(const float* matrix, Plane<uint8_t> dst, uint32_t height, Row&& row)
{
    Homogeneous start = columnOf(matrix, 2);
    for (size_t y = 0; y < height; ++y, start += columnOf(matrix, 1))
        row(start, dst.row(y));
}

} // namespace nmb::resampling
