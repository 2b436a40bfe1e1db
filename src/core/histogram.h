// Counts how often each byte value occurs.
#pragma once

#include "core/rows.h"

#include <cstring>

namespace nmb {

class Histogram {
public:
    uint32_t operator[](size_t value) const
    {
        return counts_[0][value] + counts_[1][value] + counts_[2][value] + counts_[3][value];
    }

    // Neighbouring pixels are often equal, and a processor must finish one increment before it starts the
    // next of the same counter. Four neighbours therefore count in four tables. All counters are loaded
    // before the first is stored, because an in-order processor would wait for each load.
    void add(const uint8_t* row, size_t n)
    {
        uint32_t *first = counts_[0], *second = counts_[1], *third = counts_[2], *fourth = counts_[3];
        // Keeps a register for each table, or compilers would add its offset for every pixel.
        asm("" : "+r"(first), "+r"(second), "+r"(third), "+r"(fourth));
        for (; n >= 4; n -= 4, row += 4) {
            uint32_t pixels;
            memcpy(&pixels, row, sizeof pixels);
            const uint32_t a = pixels & 255, b = pixels >> 8 & 255, c = pixels >> 16 & 255, d = pixels >> 24;
            const uint32_t counts[] = {first[a], second[b], third[c], fourth[d]};
            first[a] = counts[0] + 1;
            second[b] = counts[1] + 1;
            third[c] = counts[2] + 1;
            fourth[d] = counts[3] + 1;
        }
        for (; n; --n)
            ++counts_[0][*row++];
    }

    // Not inlined, so that the loop above has all registers.
    [[gnu::noinline]] void add(Plane<const uint8_t> image, uint32_t width, uint32_t height)
    {
        eachRow(
            width, height, [this](const uint8_t* row, uint32_t n) { add(row, n); }, image);
    }

private:
    alignas(64) uint32_t counts_[4][256] = {};
};

} // namespace nmb
