// How often each value of a byte occurs.
#pragma once

#include "core/rows.h"

namespace nmb {

class Histogram {
public:
    uint32_t operator[](size_t value) const
    {
        return turns_[0][value] + turns_[1][value] + turns_[2][value] + turns_[3][value];
    }

    // A processor waits before it counts the same value again: neighbours, which often have it, are counted
    // apart. One that runs instructions in order waits for all that it reads: four counts are read at once.
    void add(const uint8_t* row, size_t n)
    {
        for (; n >= 4; n -= 4, row += 4) {
            const uint8_t pixels[] = {row[0], row[1], row[2], row[3]};
            for (size_t i = 0; i < 4; ++i)
                ++turns_[i][pixels[i]];
        }
        for (; n; --n)
            ++turns_[0][*row++];
    }

    void add(Plane<const uint8_t> image, uint32_t width, uint32_t height)
    {
        eachRow(
            width, height, [this](const uint8_t* row, uint32_t n) { add(row, n); }, image);
    }

private:
    alignas(64) uint32_t turns_[4][256] = {};
};

} // namespace nmb
