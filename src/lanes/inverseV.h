// Inverses from the processor's estimate.
#pragma once

#include "lanes/neon.h"

namespace nmb {

inline float32x2_t inverseEstimate(float32x2_t a)
{
    return vrecpe_f32(a);
}
inline float32x4_t inverseEstimate(float32x4_t a)
{
    return vrecpeq_f32(a);
}

// Each step doubles the number of right digits: 8 bits, 16, then all but the last.
template <int steps, class Vector>
inline Vector estimatedInverse(Vector a)
{
    Vector inverse = inverseEstimate(a);
    for (int i = 0; i < steps; ++i)
        inverse = inverse * (2 - a * inverse);
    return inverse;
}

} // namespace nmb
