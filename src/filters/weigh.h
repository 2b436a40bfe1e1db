// Sums of weighted pixels, on which the filters with a caller's kernel stand.
#pragma once

#include <algorithm>
#include <array>
#include <cstddef>
#include <cstdint>

namespace nmb {

// Sets to[x], for n columns, to finish(the sum of taps[i * width + j] * rows(i)[x + j]) over a kernel of so
// many rows and columns. Integer sums are unsigned, so that they may wrap; float ones add in the order of the
// taps.
template <class Sum, class D, class Rows, class Tap, class Finish>
void weigh(size_t n, D* to, Rows rows, size_t height, size_t width, const Tap* taps, Finish finish)
{
    constexpr size_t part = 256;
    for (size_t from = 0; from < n; from += part) {
        const size_t count = std::min(part, n - from);
        std::array<Sum, part> sums = {};
        const Tap* tap = taps;
        for (size_t i = 0; i < height; ++i)
            for (size_t j = 0; j < width; ++j) {
                const auto* const row = rows(i) + from + j;
                const Sum weight = static_cast<Sum>(*tap++);
                for (size_t x = 0; x < count; ++x)
                    sums[x] += weight * static_cast<Sum>(row[x]);
            }
        for (size_t x = 0; x < count; ++x)
            to[from + x] = static_cast<D>(finish(sums[x]));
    }
}

} // namespace nmb
