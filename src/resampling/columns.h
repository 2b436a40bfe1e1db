// The loop over a row's columns for work on eight of them that waits for its own results.
#pragma once

#include <cstddef>

namespace nmb::resampling {

// Calls two(x) for blocks of 16 columns and one(x) for a last one of 8, which together cover n columns. The
// last ones may overlap those before them, so nothing that is read may be written. False, without a call, for
// fewer than 8 columns.
template <class One, class Two>
bool coverColumns(size_t n, One&& one, Two&& two)
{
    if (n < 8)
        return false;
    size_t x = 0;
    for (; x + 16 <= n; x += 16)
        two(x);
    if (x == n)
        return true;
    if (n - x > 8 && n >= 16) {
        two(n - 16);
    } else {
        if (n - x > 8)
            one(x);
        one(n - 8);
    }
    return true;
}

} // namespace nmb::resampling
