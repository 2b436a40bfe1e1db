// Converts a single RGB pixel to full-range BT.601. The vector variant uses the same weights.
#pragma once

#include "colour/chromaRows.h"
#include "colour/weights.h"

namespace nmb::colour {

// Weights of Y, (B - Y) / 1.772 and (R - Y) / 1.402, with 8 fraction bits.
constexpr Weights lumaWeights = {77, 150, 29};
constexpr Weights cbByteWeights = {-43, -85, 128};
constexpr Weights crByteWeights = {128, -107, -21};

inline uint8_t lumaOf(Colour colour)
{
    return static_cast<uint8_t>((lumaWeights.of(colour) + 128) >> 8);
}

inline ChromaPair chromaOf(Colour colour)
{
    const auto centred = [=](Weights weights) {
        const int value = 128 + ((weights.of(colour) + 128) >> 8);
        return static_cast<uint8_t>(value < 255 ? value : 255);
    };
    return {centred(cbByteWeights), centred(crByteWeights)};
}

} // namespace nmb::colour
