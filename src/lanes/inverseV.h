// Reciprocals in vectors by Newton's method, as NEON has no division.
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

// 2 - a * inverse; 2, not NaN, where one of them is 0 and the other infinite.
inline float32x2_t inverseStep(float32x2_t a, float32x2_t inverse)
{
    return vrecps_f32(a, inverse);
}
inline float32x4_t inverseStep(float32x4_t a, float32x4_t inverse)
{
    return vrecpsq_f32(a, inverse);
}

// 1 / a. Its first 8 bits are right without a step of Newton's method, 16 after one step, and all but the
// last one or two after two.
template <int steps, class Vector>
inline Vector estimatedInverse(Vector a)
{
    Vector inverse = inverseEstimate(a);
    for (int i = 0; i < steps; ++i)
        inverse = inverse * inverseStep(a, inverse);
    return inverse;
}

} // namespace nmb
