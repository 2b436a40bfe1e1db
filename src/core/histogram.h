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
    // next of the same counter. Four neighbours are therefore counted in four tables.
    void add(const uint8_t* row, size_t n)
    {
        uint32_t *first = counts_[0], *second = counts_[1], *third = counts_[2], *fourth = counts_[3];
        // Keeps the address of each table in a register. Compilers would otherwise calculate it for every
        // pixel.
        asm("" : "+r"(first), "+r"(second), "+r"(third), "+r"(fourth));
        const auto countFour = [=](uint32_t four, auto loadNext) {
            const size_t a = four & 255, b = four >> 8 & 255, c = four >> 16 & 255, d = four >> 24;
#ifdef __ARM_NEON
            // An in-order processor would wait for each load, so other loads stand between that of a counter
            // and its increment.
            const uint32_t countA = first[a], countB = second[b], countC = third[c], countD = fourth[d];
            // Hides that a counter is loaded and stored at the same index. Both instructions multiply it by 4
            // at no cost, but compilers for 64-bit ARM would do that once for both, by another instruction.
            const auto again = [](size_t index) {
                asm("" : "+r"(index));
                return index;
            };
            first[again(a)] = countA + 1;
            loadNext();
            second[again(b)] = countB + 1;
            third[again(c)] = countC + 1;
            fourth[again(d)] = countD + 1;
#else
            loadNext();
            ++first[a];
            ++second[b];
            ++third[c];
            ++fourth[d];
#endif
        };
        size_t pixels; // four or eight: as many as a register holds
        constexpr size_t size = sizeof pixels;
        const auto count = [&](auto loadNext) {
            if constexpr (size == 8) {
                countFour(uint32_t(pixels), [] {});
                pixels >>= 32;
            }
            countFour(uint32_t(pixels), loadNext);
        };
        const uint8_t* const end = row + n;
        if (n >= size) {
            const uint8_t* const last = row + n / size * size - size;
            memcpy(&pixels, row, size);
            while (row < last)
                count([&] {
                    row += size;
                    asm("" : "+r"(row)); // else compilers would advance a second pointer, too
                    memcpy(&pixels, row, size);
                });
            count([] {});
            row += size;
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
