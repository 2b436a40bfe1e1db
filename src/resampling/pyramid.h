// Conditions and loops that all pyramid functions share
#pragma once

#include "nimbro/core.h"

namespace nmb::resampling {

// True if "size" can be halved numLevels - 1 times without a remainder.
constexpr bool halves(uint32_t numLevels, uint32_t size)
{
    const uint32_t times = numLevels - 1;
    return (size & (times < 32 ? (1u << times) - 1 : ~0u)) == 0;
}

// Sets the sizes of all gradient levels and calls gradient(pixels, width, height, dx, dy) for each. All
// levels are packed. Returns -1 at the first level without memory.
template <class T, class Gradient>
int32_t differentiateLevels(const nmbPyramidLevel* imgPyr, nmbPyramidLevel* dxPyr, nmbPyramidLevel* dyPyr,
                            uint32_t numLevels, Gradient gradient)
{
    for (uint32_t i = 0; i < numLevels; ++i) {
        const uint32_t width = i < 32 ? imgPyr->width >> i : 0, height = i < 32 ? imgPyr->height >> i : 0;
        dxPyr[i].width = dyPyr[i].width = width;
        dxPyr[i].height = dyPyr[i].height = height;
        if (!dxPyr[i].data || !dyPyr[i].data)
            return -1;
        gradient(static_cast<const uint8_t*>(imgPyr[i].data), width, height, static_cast<T*>(dxPyr[i].data),
                 static_cast<T*>(dyPyr[i].data));
    }
    return 0;
}

} // namespace nmb::resampling
