// The sizes of a pyramid's levels.
#pragma once

#include <cstdint>

namespace nmb {

// Whether a size can be halved for every level without a remainder.
constexpr bool halves(uint32_t numLevels, uint32_t size)
{
    const uint32_t times = numLevels - 1;
    return (size & (times < 32 ? (1u << times) - 1 : ~0u)) == 0;
}

} // namespace nmb
