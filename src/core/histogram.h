// Counts how often each byte value occurs.
#pragma once

#include "core/rows.h"

namespace nmb {

class Histogram {
public:
    uint32_t operator[](size_t value) const
    {
        return counts_[0][value] + counts_[1][value] + counts_[2][value] + counts_[3][value];
    }

    // Neighbouring pixels are often equal, and a processor must finish one increment before it starts the
    // next of the same counter. Four neighbours therefore count in four tables. All are loaded before the
    // first is counted, because an in-order processor would wait for each load.
    void add(const uint8_t* row, size_t n)
    {
        for (; n >= 4; n -= 4, row += 4) {
            const uint8_t pixels[] = {row[0], row[1], row[2], row[3]};
            for (size_t i = 0; i < 4; ++i)
                ++counts_[i][pixels[i]];
        }
        for (; n; --n)
            ++counts_[0][*row++];
    }

    void add(Plane<const uint8_t> image, uint32_t width, uint32_t height)
    {
        eachRow(
            width, height, [this](const uint8_t* row, uint32_t n) { add(row, n); }, image);
    }

private:
    alignas(64) uint32_t counts_[4][256] = {};
};

} // namespace nmb
