// The derivatives of a window: what the portable and the vector variant share
#pragma once

#include <cstddef>
#include <cstdint>

namespace nmb::motion {

// Scharr's filters: the difference of the pixels on either side, smoothed at right angles with the weights 3,
// 10 and 3. dx is 1 where values rise by 1 from column to column. inColumns(n, work) is the variant's own: it
// calls work(columns) for blocks that cover n columns, with the members of Columns in lanes/columns.h.
template <class InColumns>
inline void windowGradients(InColumns inColumns, const float* src, float* dx, float* dy, float* tmp,
                            int32_t width, int32_t height)
{
    if (width < 3)
        return;
    const auto smooth = [](auto before, auto at, auto after) {
        return 0.3125f * at + 0.09375f * (after + before);
    };
    const size_t n = static_cast<size_t>(width), inner = n - 2;
    float *const smoothed = tmp, *const differences = tmp + n;
    for (int32_t y = 2; y < height; ++y, src += n, dx += inner, dy += inner) {
        inColumns(n, [=, beside = src + n, below = src + 2 * n](auto columns) {
            columns.prefetchAhead(below);
            const auto a = columns.load(src), b = columns.load(beside), c = columns.load(below);
            columns.store(smoothed, smooth(a, b, c));
            columns.store(differences, c - a);
        });
        inColumns(inner, [=](auto columns) {
            columns.store(dx, columns.load(smoothed + 2) - columns.load(smoothed));
            columns.store(dy, smooth(columns.load(differences), columns.load(differences + 1),
                                     columns.load(differences + 2)));
        });
    }
}

} // namespace nmb::motion
