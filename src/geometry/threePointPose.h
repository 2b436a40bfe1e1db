// The pose of a camera from three points, by Grunert's method, for both variants.
#pragma once

#include "nimbro/geometry.h"

#include <cmath>

namespace nmb::geometry {

// Replaces each of n numbers by sqrt(b2 / number), which is the distance from the camera to the first point
// for one of the solutions.
using DepthsOf = void(float b2, float* squares, int32_t n);

inline void depthsSingly(float b2, float* squares, int32_t n)
{
    for (int32_t i = 0; i < n; ++i)
        squares[i] = std::sqrt(b2 / squares[i]);
}

// Writes up to four poses. Returns their number.
int32_t estimatePoses(const nmbCorrespondences& corrs, float* pose, DepthsOf* depthsOf);

} // namespace nmb::geometry
