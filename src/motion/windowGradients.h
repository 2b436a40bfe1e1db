// The derivatives of a window: what the portable and the vector variant share
#pragma once

#include <cstddef>
#include <cstdint>

namespace nmb::motion {

// Scharr's filters: the difference of the pixels on either side, smoothed at right angles with the weights 3,
// 10 and 3. dx is 1 where values rise by 1 from column to column. rows(operation) is the variant's own: it
// turns an operation on single elements into a function for whole rows.
template <class Rows>
inline void windowGradients(Rows rows, const float* src, float* dx, float* dy, float* tmp, int32_t width,
                            int32_t height)
{
    if (width < 3)
        return;
    const auto smooth =
        rows([](auto before, auto at, auto after) { return 0.3125f * at + 0.09375f * (after + before); });
    const auto subtract = rows([](auto before, auto after) { return after - before; });
    const size_t n = static_cast<size_t>(width), inner = n - 2;
    float *const smoothed = tmp, *const differences = tmp + n;
    for (int32_t y = 2; y < height; ++y, src += n, dx += inner, dy += inner) {
        smooth(n, smoothed, src, src + n, src + 2 * n);
        subtract(n, differences, src, src + 2 * n);
        subtract(inner, dx, smoothed, smoothed + 2);
        smooth(inner, dy, differences, differences + 1, differences + 2);
    }
}

} // namespace nmb::motion
