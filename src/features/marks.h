// Rows sifted in vectors: a byte for each column says whether something is there.
#pragma once

#include "lanes/blocks.h"

#include <algorithm>
#include <cstdint>
#include <cstring>

namespace nmb::features {

// Calls mark(begin, n, marks) for parts of a row, which sets n bytes from column "begin" on to 0 or 255, then
// found(x) for each marked column until that returns false. Processors wait long for a vector's lanes, so a
// whole part is sifted before the first mark is looked at.
template <class Mark, class Found>
void eachMarked(uint32_t begin, uint32_t end, Mark mark, Found found)
{
    constexpr uint32_t part = 512;
    alignas(16) uint8_t marks[part];
    for (; begin < end; begin += part) {
        const uint32_t n = std::min(part, end - begin);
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
