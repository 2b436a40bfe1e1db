// The magnitude and phase of one pixel, for the portable rows and the ends of the vector ones.
#pragma once

#include "nimbro/core.h"

namespace nmb::arithmetic {

inline int16_t magnitudeOf(int16_t x, int16_t y)
{
    const float square = static_cast<float>(uint32_t(x * x) + uint32_t(y * y));
    const float magnitude = nmbIsqrt(square) * square;
    return magnitude < 32767 ? static_cast<int16_t>(magnitude) : 32767;
}

// A full turn is 0 again.
inline uint8_t phaseOf(int16_t x, int16_t y)
{
    const float angle = nmbAtan2(y, x) * 0.25f * 256.0f;
    return static_cast<uint8_t>(static_cast<int>(angle + 0.5));
}

} // namespace nmb::arithmetic
