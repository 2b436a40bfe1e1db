#pragma once

#include <cstdint>
#include <cstring>

namespace nmb::shapes {

// Returns the first column from x on whose pixel differs from the value, or "end" when there is none.
inline uint32_t findOtherValue(const uint8_t* row, uint32_t x, uint32_t end, uint8_t value)
{
    const uint64_t same = value * uint64_t(0x0101010101010101);
    for (; x + 8 <= end; x += 8) {
        uint64_t pixels;
        memcpy(&pixels, row + x, 8);
        if (pixels != same)
            return x + uint32_t(__builtin_ctzll(pixels ^ same)) / 8;
    }
    while (x < end && row[x] == value)
        ++x;
    return x;
}

} // namespace nmb::shapes
