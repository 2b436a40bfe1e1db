// Loops over columns in blocks of 8 and 16
#pragma once

#include <cstddef>

namespace nmb::resampling {

// Covers n columns with calls of two(x) for columns x to x + 15 and one(x) for x to x + 7. With 16 columns at
// once, a processor can work on eight while it waits for results of the others. The last block may overlap
// the one before it, so a block mustn't write what it reads. Returns false, without a call, for fewer than 8
// columns.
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
