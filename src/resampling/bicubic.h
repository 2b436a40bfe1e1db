// The bicubic warp of images with three interleaved channels
#pragma once

#include "resampling/affine.h"

#include <algorithm>
#include <cmath>

namespace nmb::resampling {

// The cubic convolution kernel with a = -0.75. Results depend on the rounding of each step.
inline float cubicWeight(float distance)
{
    if (distance < 1)
        return 1 + distance * (distance * (distance * 1.25f - 2.25f));
    if (distance < 2)
        return 3 + distance * (-6 + distance * (3.75f + distance * -0.75f));
    return 0;
}

// The source pixels that the kernel covers along one axis, begin <= i < end, without those outside the
// source. The sampled point lies at pixel + part.
struct CubicTaps {
    int32_t pixel, begin, end;
    float part;

    // The kernel covers one source pixel before "pixel" and "after" (1 or 2) of them after it. "position"
    // is in Q16.
    CubicTaps(int64_t position, uint32_t size, int32_t after)
    {
        pixel = static_cast<int32_t>(std::clamp<int64_t>(position >> 16, 0, size - 1));
        // The point can lie a little outside the source, where "part" is negative or above 1.
        part = static_cast<float>(static_cast<int32_t>(position - int64_t(pixel) * 65536)) * (1 / 65536.0f);
        begin = std::max(pixel - 1, 0);
        end = static_cast<int32_t>(std::min<int64_t>(int64_t(pixel) + after + 1, size));
    }

    float weight(int32_t at) const { return cubicWeight(std::fabs(static_cast<float>(at - pixel) - part)); }
};

struct CubicSum {
    int32_t channels[3] = {};
    float weights = 0;

    CubicSum(const Source& src, const CubicTaps& column, const CubicTaps& row)
    {
        float across[4];
        for (int32_t x = column.begin; x < column.end; ++x)
            across[x - column.begin] = column.weight(x);
        for (int32_t y = row.begin; y < row.end; ++y) {
            const float down = row.weight(y);
            const uint8_t* at = src.pixels.row(static_cast<size_t>(y));
            for (int32_t x = column.begin; x < column.end; ++x) {
                const float weight = down * across[x - column.begin];
                weights += weight;
                for (int c = 0; c < 3; ++c)
                    channels[c] += static_cast<int32_t>(weight * at[3 * x + c]);
            }
        }
    }

    // Writes the first pixel of a span: divides by the sum of the weights unless that is 0.
    void writeFirst(uint8_t* to) const
    {
        for (int c = 0; c < 3; ++c)
            to[c] = weights == 0 ? static_cast<uint8_t>(channels[c])
                                 : static_cast<uint8_t>(
                                       std::clamp(static_cast<float>(channels[c]) / weights, 0.0f, 255.0f));
    }
    // Writes any other pixel of a span: divides only where the sum of the weights is at least 1 or at most
    // -1. Results depend on this difference to writeFirst().
    void write(uint8_t* to) const
    {
        for (int c = 0; c < 3; ++c) {
            const float sum = static_cast<float>(channels[c]);
            if (static_cast<int32_t>(weights) == 0)
                to[c] = static_cast<uint8_t>(channels[c]);
            else
                to[c] = std::signbit(sum) == std::signbit(weights)
                            ? static_cast<uint8_t>(std::min(sum / weights, 255.0f))
                            : 0;
        }
    }
};

// afterAtEnd is -1: where the end of a span is calculated, points on the last column or row of the source
// count as outside.
constexpr Reach bicubicReach = {0, 0, -1};

// Warps an image. In each row of the result, calls first(x, y, to) for the first pixel that lies inside the
// source, where (x, y) is its source position in Q16, and others(row, span) for the rest.
template <class First, class Others>
void warpBicubic(const Source& src, const float* matrix, Plane<uint8_t> dst, uint32_t dstWidth,
                 uint32_t dstHeight, uint32_t* border, First&& first, Others&& others)
{
    eachClippedRow<3>(src, matrix, dst, dstWidth, dstHeight, border, bicubicReach,
                      [&](uint8_t* to, ClippedSpan span) {
                          first(span.xAt(span.begin), span.yAt(span.begin), to + size_t(3) * span.begin);
                          ++span.begin;
                          others(to, span);
                      });
}

inline void sampleBicubic(const Source& src, int64_t x, int64_t y, uint8_t* to)
{
    CubicSum(src, {x, src.width, 1}, {y, src.height, 1}).write(to);
}

} // namespace nmb::resampling
