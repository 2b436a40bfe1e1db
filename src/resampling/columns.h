// Loops over columns in blocks of 8 and 16
#pragma once

#include <cstddef>

namespace nmb::resampling {

// Covers n columns with calls of two(x) for columns x to x + 15 and one(x) for x to x + 7. Use it where eight
// columns alone would wait for their own results. The last blocks may overlap those before them, so they must
// not read what others write. Returns false, without a call, for fewer than 8 columns.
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
