#pragma once

#include <cstdint>
#include <vector>

// A row of all colours in steps of 15, three bytes each.
inline std::vector<uint8_t> colours()
{
    std::vector<uint8_t> pixels;
    for (int a = 0; a < 256; a += 15)
        for (int b = 0; b < 256; b += 15)
            for (int c = 0; c < 256; c += 15)
                pixels.insert(pixels.end(), {uint8_t(a), uint8_t(b), uint8_t(c)});
    return pixels;
}
