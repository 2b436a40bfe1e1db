// Inverses without a division, which ARM's vectors don't have.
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

// 2 - a * inverse, and 2 where one of them is 0 and the other infinite.
inline float32x2_t inverseStep(float32x2_t a, float32x2_t inverse)
{
    return vrecps_f32(a, inverse);
}
inline float32x4_t inverseStep(float32x4_t a, float32x4_t inverse)
{
    return vrecpsq_f32(a, inverse);
}

// 1 / a by Newton's method. The processor's estimate has 8 right bits; one step makes them 16, a second one
// all but the last or the last two.
template <int steps, class Vector>
inline Vector estimatedInverse(Vector a)
{
    Vector inverse = inverseEstimate(a);
    for (int i = 0; i < steps; ++i)
        inverse = inverse * inverseStep(a, inverse);
    return inverse;
}

} // namespace nmb
