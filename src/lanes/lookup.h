// Table look-ups. On ARMv7, NEON has none for tables of more than 32 bytes: they go through core registers.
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

// to[i] = table[from[i]]. Four bytes are loaded at once and two are stored, because the processor can do only
// one memory access in each cycle. An in-order processor would wait for bytes that it has only just loaded,
// so the next eight are loaded before the results are stored.
inline void lookUp(const uint8_t* table, size_t n, uint8_t* to, const uint8_t* from)
{
#ifdef __aarch64__
    // On 64-bit ARM, NEON looks up 16 bytes at once in a quarter of the table. vqtbx4q_u8 leaves a lane as it
    // is if its index, which may have wrapped, lies outside the quarter.
    if (n >= 16) {
        const uint8x16x4_t first = vld1q_u8_x4(table), second = vld1q_u8_x4(table + 64);
        const uint8x16x4_t third = vld1q_u8_x4(table + 128), fourth = vld1q_u8_x4(table + 192);
        for (; n >= 16; n -= 16, from += 16, to += 16) {
            const uint8x16_t bytes = vld1q_u8(from);
            uint8x16_t result = vqtbl4q_u8(first, bytes);
            result = vqtbx4q_u8(result, second, vsubq_u8(bytes, vdupq_n_u8(64)));
            result = vqtbx4q_u8(result, third, vsubq_u8(bytes, vdupq_n_u8(128)));
            result = vqtbx4q_u8(result, fourth, vsubq_u8(bytes, vdupq_n_u8(192)));
            vst1q_u8(to, result);
        }
    }
#endif
    if (size_t eights = n / 8) {
        uint32_t first, last;
        const auto load = [&] {
            memcpy(&first, from, 4);
            memcpy(&last, from + 4, 4);
            from += 8;
        };
        const auto two = [=](uint32_t bytes) { return table[bytes & 255] | table[bytes >> 8 & 255] << 8; };
        const auto lookUpEight = [&](auto loadNext) {
            const int pairs[] = {two(first), two(first >> 16), two(last), two(last >> 16)};
            loadNext();
            for (int i = 0; i < 4; ++i)
                memcpy(to + 2 * i, &pairs[i], 2);
            to += 8;
        };
        load();
        while (--eights)
            lookUpEight(load);
        lookUpEight([] {});
    }
    for (n %= 8; n; --n)
        *to++ = table[*from++];
}

} // namespace nmb
