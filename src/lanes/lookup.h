// Table look-ups. NEON has none for tables of more than 32 bytes, so they go through core registers.
#pragma once

#include "lanes/neon.h"

#include <cstddef>
#include <cstdint>
#include <cstring>

namespace nmb {

// A vector of read(0), read(1), read(2) and read(3).
template <class Read>
inline uint32x4_t fourLanes(Read&& read)
{
    uint32x4_t lanes = vdupq_n_u32(read(0));
    lanes = vsetq_lane_u32(read(1), lanes, 1);
    lanes = vsetq_lane_u32(read(2), lanes, 2);
    return vsetq_lane_u32(read(3), lanes, 3);
}

// table[from[0]] to table[from[3]] as a word. Four bytes are loaded and stored at once, because the processor
// can do only one memory access in each cycle.
inline uint32_t lookUpFour(const uint8_t* table, const uint8_t* from)
{
    uint32_t bytes;
    memcpy(&bytes, from, 4);
    return table[bytes & 255] | table[bytes >> 8 & 255] << 8 | table[bytes >> 16 & 255] << 16 |
           uint32_t(table[bytes >> 24]) << 24;
}

// to[i] = table[from[i]]
inline void lookUp(const uint8_t* table, size_t n, uint8_t* to, const uint8_t* from)
{
    for (; n >= 8; n -= 8, to += 8, from += 8) {
        const uint32_t first = lookUpFour(table, from), second = lookUpFour(table, from + 4);
        memcpy(to, &first, 4);
        memcpy(to + 4, &second, 4);
    }
    for (; n; --n)
        *to++ = table[*from++];
}

} // namespace nmb
