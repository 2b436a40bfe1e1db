// One pixel to full-range BT.601, for both variants.
#pragma once

#include "colour/chromaRows.h"
#include "core/pixels.h"

namespace nmb {

inline uint8_t lumaOf(Pixel pixel)
{
    return static_cast<uint8_t>((77 * pixel.red + 150 * pixel.green + 29 * pixel.blue + 128) >> 8);
}

inline ChromaPair chromaOf(Pixel pixel)
{
    const auto centred = [](int weighted) {
        const int value = 128 + ((weighted + 128) >> 8);
        return static_cast<uint8_t>(value < 255 ? value : 255);
    };
    return {centred(128 * pixel.blue - 85 * pixel.green - 43 * pixel.red),
            centred(128 * pixel.red - 107 * pixel.green - 21 * pixel.blue)};
}

} // namespace nmb
