// The geometry of the rotated copy: a 17 x 17 patch around the middle of a 25 x 25 region.
#pragma once

#include "nimbro/layout.h"

namespace nmb {

constexpr int regionSize = 25, regionMiddle = 12 * regionSize + 12, patchReach = 8;

// The direction's cosine and sine, 16384 being 1.
inline const int16_t (&phasorOf(uint32_t orientation))[2]
{
    return phasorLUT[((orientation + 2) >> 2) & 255];
}

// The region's value at (u, v) from the middle, turned; all steps round down.
inline uint8_t rotatedPixel(const uint8_t* region, const int16_t (&phasor)[2], int u, int v)
{
    const int x = 4 * (u * phasor[0] - v * phasor[1]), y = 4 * (u * phasor[1] + v * phasor[0]);
    const uint8_t* at = region + regionMiddle + (x >> 16) + (y >> 16) * regionSize;
    const auto mix = [](int a, int b, int part) { return a + (((part & 0xFFFF) * (b - a)) >> 16); };
    return static_cast<uint8_t>(mix(mix(at[0], at[1], x), mix(at[regionSize], at[regionSize + 1], x), y));
}

} // namespace nmb
