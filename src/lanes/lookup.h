// Values that are looked up one by one, as lanes.
#pragma once

#include "lanes/neon.h"

#include <cstdint>

namespace nmb {

// read(0) to read(3)
template <class Read>
inline uint32x4_t fourLanes(Read&& read)
{
    uint32x4_t lanes = vdupq_n_u32(read(0));
    lanes = vsetq_lane_u32(read(1), lanes, 1);
    lanes = vsetq_lane_u32(read(2), lanes, 2);
    return vsetq_lane_u32(read(3), lanes, 3);
}

} // namespace nmb
