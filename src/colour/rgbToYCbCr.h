// One pixel to full-range BT.601, for both variants.
#pragma once

#include "colour/chromaRows.h"
#include "core/pixels.h"

namespace nmb {

inline uint8_t lumaOf(Colour colour)
{
    return static_cast<uint8_t>((77 * colour.red + 150 * colour.green + 29 * colour.blue + 128) >> 8);
}

inline ChromaPair chromaOf(Colour colour)
{
    const auto centred = [](int weighted) {
        const int value = 128 + ((weighted + 128) >> 8);
        return static_cast<uint8_t>(value < 255 ? value : 255);
    };
    return {centred(128 * colour.blue - 85 * colour.green - 43 * colour.red),
            centred(128 * colour.red - 107 * colour.green - 21 * colour.blue)};
}

} // namespace nmb
