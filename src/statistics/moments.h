// Moments of a tile: sums of its pixels times powers of their coordinates.
#pragma once

#include "core/rows.h"

#include <algorithm>
#include <type_traits>

namespace nmb::statistics {

// The type of the sums: unsigned for integers, whose sums may wrap.
template <class T>
using MomentSum = std::conditional_t<std::is_floating_point_v<T>, T, uint32_t>;

// The sums of a row's pixels times 1, x, x^2 and x^3.
template <class Sum>
struct RowMoments {
    Sum m0 = 0, m1 = 0, m2 = 0, m3 = 0;
};

template <class T>
inline RowMoments<MomentSum<T>> rowMoments(const T* row, uint32_t width)
{
    using Sum = MomentSum<T>;
    RowMoments<Sum> sums;
    for (uint32_t x = 0; x < width; ++x) {
        const Sum at = static_cast<Sum>(x), first = at * static_cast<Sum>(row[x]), second = at * first;
        sums.m0 += static_cast<Sum>(row[x]);
        sums.m1 += first;
        sums.m2 += second;
        sums.m3 += at * second;
    }
    return sums;
}

constexpr uint32_t tileSize = 32;

// Writes ten moments: m00, m10, m01, m20, m11, m02, m30, m21, m12, m03. Sums of signed pixels are taken as
// signed when they are converted to float.
template <class T>
inline int32_t momentsInTile(const T* tile, uint32_t width, uint32_t height, uint32_t stride, float* moments)
{
    using Sum = MomentSum<T>;
    const auto real = [](Sum sum) {
        if constexpr (std::is_same_v<T, int32_t>)
            return static_cast<float>(static_cast<int32_t>(sum));
        else
            return static_cast<float>(sum);
    };
    const Plane image{tile, stride};
    float m[10] = {};
    for (uint32_t row = 0; row < height; ++row) {
        const RowMoments<Sum> sums = rowMoments(image.row(row), width);
        const Sum y = static_cast<Sum>(row);
        m[0] += real(sums.m0);
        m[1] += real(sums.m1);
        m[2] += real(sums.m0 * y);
        m[3] += real(sums.m2);
        m[4] += real(sums.m1 * y);
        m[5] += real(sums.m0 * y * y);
        m[6] += real(sums.m3);
        m[7] += real(sums.m2 * y);
        m[8] += real(sums.m1 * y * y);
        m[9] += real(sums.m0 * y * y * y);
    }
    std::copy_n(m, 10, moments);
    return 0;
}

} // namespace nmb::statistics
