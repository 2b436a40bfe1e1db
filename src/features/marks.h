// Searches a row in two steps: vector code marks the columns that may have a corner, then the marked ones are
// visited one by one.
#pragma once

#include "lanes/blocks.h"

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
void eachMarked(uint32_t begin, uint32_t end, Mark mark, Found found)
{
    alignas(16) uint8_t marks[columnsPerPart];
    for (; begin < end; begin += columnsPerPart) {
        const uint32_t n = std::min(columnsPerPart, end - begin);
        mark(begin, n, marks);
        memset(marks + n, 0, -n % 8);
        for (uint32_t i = 0; i < n; i += 8) {
            uint64_t eight;
            memcpy(&eight, marks + i, 8);
            for (eight &= 0x8080808080808080; eight; eight &= eight - 1)
                if (!found(begin + i + uint32_t(__builtin_ctzll(eight)) / 8))
                    return;
        }
    }
}

} // namespace nmb::features
