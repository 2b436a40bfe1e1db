// Integral images, row by row.
#pragma once

#include "core/rows.h"

#include <algorithm>

namespace nmb::statistics {

constexpr auto square = [](uint32_t value) { return value * value; };

// Adds a row of n values to the sums of the rows above it, if there are any. "row" is the sum of the values
// before them. Sums wrap.
template <class Sum, class Value>
inline void addRow(size_t n, Value value, const Sum* above, Sum* sums, Sum row = 0)
{
    if (above)
        for (size_t x = 0; x < n; ++x)
            sums[x] = above[x] + (row += value(x));
    else
        for (size_t x = 0; x < n; ++x)
            sums[x] = row += value(x);
}

// Calls add(row of src, sums above, sums) for a table with a first row and column of zeros.
template <class Add>
inline void integrateBordered(Plane<const uint8_t> src, uint32_t width, uint32_t height,
                              Plane<uint32_t> table, Add add)
{
    std::fill_n(table.row(0), size_t(width) + 1, 0);
    for (size_t y = 0; y < height; ++y) {
        *table.row(y + 1) = 0;
        add(src.row(y), table.row(y) + 1, table.row(y + 1) + 1);
    }
}

// The same without them: the first row has no sums above it.
template <class Sum, class Add>
inline void integrateUnbordered(Plane<const uint8_t> src, uint32_t height, Plane<Sum> table, Add add)
{
    const Sum* above = nullptr;
    for (size_t y = 0; y < height; ++y) {
        add(src.row(y), above, table.row(y));
        above = table.row(y);
    }
}

// Bytes of a packed row of a patch's table.
constexpr uint32_t packedSums(uint32_t width)
{
    return 4 * width + 4;
}

} // namespace nmb::statistics
