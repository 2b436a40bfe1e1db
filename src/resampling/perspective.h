// Perspective warps: pixel (i, j) of the result lies at (x / w, y / w) in the source, where (x, y, w) =
// matrix * (i, j, 1). x, y and w are added up from pixel to pixel, and results depend on the rounding.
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

// Column i of the 3 x 3 matrix. Columns 0 and 1 are the steps to the right and down, column 2 is the first
// pixel.
inline Homogeneous columnOf(const float* matrix, size_t i)
{
    return {matrix[i], matrix[i + 3], matrix[i + 6]};
}

// Interpolates, rounding down. Points outside the source give 0, and so do those on its last column or row,
// which have no right or lower neighbour.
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

// Calls row(start, to) for each row of the result: "start" is the source position of the row's first pixel,
// in homogeneous coordinates, "to" the row itself.
template <class Row>
void warpPerspective(const float* matrix, Plane<uint8_t> dst, uint32_t height, Row&& row)
{
    Homogeneous start = columnOf(matrix, 2);
    for (size_t y = 0; y < height; ++y, start += columnOf(matrix, 1))
        row(start, dst.row(y));
}

} // namespace nmb::resampling
