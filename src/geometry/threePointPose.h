// The pose of a camera from three points, by Grunert's method: what the portable and the vector variant share
#pragma once

#include "nimbro/geometry.h"

#include <cmath>

namespace nmb::geometry {

// Turns n squared ratios, one for each solution, into distances from the camera to the first point: sqrt(b2 /
// ratio). b2 is the squared distance between the first and the third point.
using DepthsOf = void(float b2, float* squares, int32_t n);

inline void depthsSingly(float b2, float* squares, int32_t n)
{
    for (int32_t i = 0; i < n; ++i)
        squares[i] = std::sqrt(b2 / squares[i]);
}

// Writes up to four poses of 12 numbers each, and returns how many.
int32_t estimatePoses(const nmbCorrespondences& corrs, float* pose, DepthsOf* depthsOf);

} // namespace nmb::geometry
