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
    // next of the same counter. Four neighbours are therefore counted in four tables. An in-order processor
    // would wait for each load, so other loads stand between that of a counter and its increment, and the
    // next four pixels are loaded meanwhile.
    void add(const uint8_t* row, size_t n)
    {
        uint32_t *first = counts_[0], *second = counts_[1], *third = counts_[2], *fourth = counts_[3];
        // Keeps the address of each table in a register. Compilers would otherwise calculate it for every
        // pixel.
        asm("" : "+r"(first), "+r"(second), "+r"(third), "+r"(fourth));
        uint32_t pixels;
        const auto countFour = [&](auto loadNext) {
            const uint32_t a = pixels & 255, b = pixels >> 8 & 255, c = pixels >> 16 & 255, d = pixels >> 24;
            const uint32_t countA = first[a], countB = second[b], countC = third[c];
            first[a] = countA + 1;
            const uint32_t countD = fourth[d];
            loadNext();
            second[b] = countB + 1;
            third[c] = countC + 1;
            fourth[d] = countD + 1;
        };
        const uint8_t* const end = row + n;
        if (n >= 4) {
            const uint8_t* const last = row + n / 4 * 4 - 4;
            memcpy(&pixels, row, sizeof pixels);
            while (row < last)
                countFour([&] {
                    row += 4;
                    asm("" : "+r"(row)); // else compilers would advance a second pointer, too
                    memcpy(&pixels, row, sizeof pixels);
                });
            countFour([] {});
            row += 4;
        }
        for (; row < end; ++row)
            ++first[*row];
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
