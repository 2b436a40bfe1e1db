#pragma once

#include <cmath>

namespace nmb::geometry {

// Rounded to single precision once.
inline float inverseRoot(float x)
{
    return static_cast<float>(1 / std::sqrt(double(x)));
}

} // namespace nmb::geometry
