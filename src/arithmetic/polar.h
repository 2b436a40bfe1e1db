// Magnitude and phase of a single gradient (x, y). The vector variant uses them too, for the last pixels of
// rows.
#pragma once

#include "nimbro/core.h"

namespace nmb::arithmetic {

inline int16_t magnitudeOf(int16_t x, int16_t y)
{
    const float square = static_cast<float>(uint32_t(x * x) + uint32_t(y * y));
    const float magnitude = nmbIsqrt(square) * square;
    return magnitude < 32767 ? static_cast<int16_t>(magnitude) : 32767;
}

// The angle in 1/256 turns. Angles that round to a full turn become 0, as only the low 8 bits are kept.
inline uint8_t phaseOf(int16_t x, int16_t y)
{
    const float angle = nmbAtan2(y, x) * 64;
    return static_cast<uint8_t>(static_cast<int>(angle + 0.5));
}

} // namespace nmb::arithmetic
