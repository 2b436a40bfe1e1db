// Integral images: what the portable and the vector variant share. "Table" stands for the integral image, to
// tell it from the source.
#pragma once

#include "core/rows.h"

#include <algorithm>

namespace nmb::statistics {

constexpr auto square = [](uint32_t value) { return value * value; };

// Writes n sums of a row of the table: sums[x] = above[x] + row + value(0) + ... + value(x). "above" is the
// table's previous row, or null for the first one, and "row" the sum of the values before value(0). Sums
// wrap.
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

// Fills a table whose first row and column are 0. add(from, above, sums) writes the other sums of a row from
// the image's row "from" and the table's previous row.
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

// Fills a table without a row and a column of zeros. add(from, above, sums) writes a row of it; "above" is
// null for the first one.
template <class Sum, class Add>
inline void integrateUnbordered(Plane<const uint8_t> src, uint32_t height, Plane<Sum> table, Add add)
{
    const Sum* above = nullptr;
    for (size_t y = 0; y < height; ++y) {
        add(src.row(y), above, table.row(y));
        above = table.row(y);
    }
}

// Size in bytes of a packed row of a bordered table, which has a column more than the image.
constexpr uint32_t packedSums(uint32_t width)
{
    return 4 * width + 4;
}

} // namespace nmb::statistics
