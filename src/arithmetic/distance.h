// Distances of descriptors: what the portable and the vector variant share.
#pragma once

#include <cstddef>
#include <cstdint>

namespace nmb::arithmetic {

constexpr size_t descriptorSize = 36;

// The squared distance of two vectors scaled to unit length: 2 - 2 * dotProduct / (lengthA * lengthB).
// Rounding may take it below 0. To round alike, both variants must multiply the inverse lengths first, and
// their product by the dot product.
template <class Sum>
inline float squaredDistance(float invLenA, float invLenB, Sum dotProduct)
{
    return 2.0f - (invLenA + invLenA) * invLenB * static_cast<float>(dotProduct);
}

// Whether another thread has asked for an early end. It may set *stopFlag at any time; stopFlag may be null.
inline bool stopped(const uint32_t* stopFlag)
{
    return stopFlag && __atomic_load_n(stopFlag, __ATOMIC_RELAXED);
}

} // namespace nmb::arithmetic
