// Searches a row in two steps: vector code marks the columns that may have a corner, then the marked ones are
// visited one by one.
#pragma once

#include "core/marks.h"

#include <algorithm>
#include <cstdint>
#include <cstring>

namespace nmb::features {

constexpr uint32_t columnsPerPart = 512;

// Divides the columns from "begin" to "end" - 1 into parts. For each part it calls mark(first, n, marks),
// which sets the marks of the n columns from "first" on to 0 or 255, and then found(x) for every marked
// column, until found returns false. Marks go through memory, a whole part at a time, because moving a
// vector's lanes to the core registers takes long.
template <class Mark, class Found>
void eachMarkedColumn(uint32_t begin, uint32_t end, Mark mark, Found found)
{
    alignas(16) uint8_t marks[columnsPerPart + 16];
    for (; begin < end; begin += columnsPerPart) {
        const uint32_t n = std::min(columnsPerPart, end - begin);
        mark(begin, n, marks);
        const uint32_t whole = (n + 15) & ~15u; // eachMarked() is faster for whole blocks
        memset(marks + n, 0, 16);               // no call, as the size is fixed
        if (!eachMarked<128>(marks, whole, [=](size_t x) { return found(begin + uint32_t(x)); }))
            return;
    }
}

} // namespace nmb::features
