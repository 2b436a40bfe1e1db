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
        memset(marks + n, 0, -n % 16);
        for (const uint8_t *at = marks, *const last = marks + n; at < last; at += 16) {
            uint64_t eights[2];
            memcpy(eights, at, sizeof eights);
            // Most pixels have no mark, so sixteen of them are skipped at a time.
            if (!((eights[0] | eights[1]) & 0x8080808080808080))
                continue;
            for (uint32_t i = 0; i < 2; ++i)
                for (uint64_t eight = eights[i] & 0x8080808080808080; eight; eight &= eight - 1)
                    if (!found(begin + uint32_t(at - marks) + 8 * i + uint32_t(__builtin_ctzll(eight)) / 8))
                        return;
        }
    }
}

} // namespace nmb::features
