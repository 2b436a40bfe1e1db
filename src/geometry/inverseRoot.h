#pragma once

#include <cmath>

namespace nmb::geometry {

// 1 / sqrt(x) in double precision, rounded once
inline float inverseRoot(float x)
{
    return static_cast<float>(1 / std::sqrt(double(x)));
}

} // namespace nmb::geometry
