// The poses that see three scene points where they were seen: Grunert's method.
#pragma once

#include "nimbro/geometry.h"

#include <cmath>

namespace nmb::geometry {

// Replaces each of n squares by the root of b2 / square.
using DepthsOf = void(float b2, float* squares, int32_t n);

inline void depthsSingly(float b2, float* squares, int32_t n)
{
    for (int32_t i = 0; i < n; ++i)
        squares[i] = std::sqrt(b2 / squares[i]);
}

// Returns how many there are.
int32_t estimatePoses(const nmbCorrespondences& corrs, float* pose, DepthsOf* depthsOf);

} // namespace nmb::geometry
